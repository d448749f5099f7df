// How GDAL resamples turned grids. What is set here holds for all of them from then on.
#pragma once

#include <string_view>

#include "common/text/dictionary.h"

namespace vortan {

enum class CellKind { real, integer };
MAP_STRING_INT gdal_resample_names(CellKind kind);  // with GDAL's codes
void gdal_set_vrt_resample(CellKind kind, std::string_view method);
int vrt_resample_algorithm(CellKind kind);
bool is_own_bilinear(CellKind kind);  // "bilinear-vortan"

}  // namespace vortan
