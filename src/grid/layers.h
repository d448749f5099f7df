// Open grids by number: the one door to grid files of every format.
//
// Input: gridOpenLayer, gridReadHeader, gridReadAsArray, gridCloseLayer. Output: gridOpenLayer,
// gridWriteHeader, gridWriteFromArray_real4, gridCloseLayer. At most 100 are open at once. Whatever
// goes wrong is reported here and ends the run.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "grid/formats.h"
#include "grid/grid.h"

namespace vortan {

void gridInitialise(int logUnit, std::string_view baseName, int threads);

// The format that a name stands for, by its extension or as a layer reference. 0 with a text for
// the user when there is none.
int gridFormatFromName(std::string_view name, std::string* message = nullptr);

// For output: the name takes the extension of `format` where it doesn't end in it already; a name
// that is open for output gives its number again.
int gridOpenLayer(std::string_view name, GridMode mode, int format = GRID_FORMAT_UNKNOWN);
void gridCloseLayer(int& id);
void gridCloseAll(int format = -1);  // -1: of every format
int gridGetFormat(int id);
const std::string& gridGetName(int id);  // with the extension that was added

GridHeader gridReadHeader(int id, int band = 1);
void gridReadAsArray(int id, std::span<float> values);
// Options are texts of the form "KEY=value;value" (parameters.h).
void gridWriteHeader(int id, const GridHeader& header, int count = 1,
                     std::span<const std::string> options = {});
void gridWriteFromArray_real4(int id, std::int64_t rows, std::int64_t columns,
                              std::span<const float> values,
                              std::span<const std::string> options = {});

int gridGetNumberOfBands(int id);
void gridSync(int id);
void gridBeginTransaction(int id);
void gridCommitTransaction(int id);

}  // namespace vortan
