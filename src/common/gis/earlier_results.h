// Layers that stand where an output goes: which of them come from an earlier run.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"

namespace vortan {

// Of a .mif or .shp file; none when it isn't understood.
std::vector<std::string> columnsOf(const std::string& file);
// Whether it has columns of these names and no others.
bool hasColumns(const std::string& file, const std::vector<GisField>& fields);

// What a column of texts holds in a .mif or .shp file; nothing where there is no such column. The
// file doesn't become an input of the run.
std::vector<std::string> textsInColumn(const std::string& file, std::string_view column);

// A KeepRule for layers: where the run's settings tell how its layers look, others stay.
std::string whyLayerStays(const std::string& file);

}  // namespace vortan
