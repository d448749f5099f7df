// Writes what the readers found: the series of a storm as a table in time, the peaks of a file.
#pragma once

#include "tools/stormseries/models.h"
#include "tools/stormseries/output_names.h"

namespace vortan::stormseries {

// Changes the series in the store: adds the zeros of -s0 and -e0, and moves values to the rows of
// the table where a series has times of its own.
void writeStorm(const HydrologyFile& file, const StormOutputs& outputs, SERIES_STORE& store);

void writePeaks(const HydrologyFile& file, const PeakTable& peaks);

}  // namespace vortan::stormseries
