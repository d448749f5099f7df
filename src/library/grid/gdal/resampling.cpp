/*
 * Keeps one resampling method for each kind of cell and translates its name into GDAL's code. The
 * setter checks a method against the same names that vrt_resample_algorithm looks up later.
 */
#include "library/grid/gdal/resampling.h"

#include <array>
#include <string>

#include "common/files/run.h"
#include "common/text/text.h"
#include "grid/gdal_options.h"

namespace vortan {
namespace {

std::array<std::string, 2> vrtResample;
const RunSettings ofRun(vrtResample);

}  // namespace

MAP_STRING_INT gdal_resample_names(CellKind kind) {
  // Both return values that the source has; a mean of the codes 2 and 4 would be 3, another code.
  if (kind == CellKind::integer) return {{"nearest", 0}, {"mode", 6}};
  return {{"nearest", 0},        {"bilinear", 1}, {"cubic", 2}, {"cubicspline", 3},
          {"lanczos", 4},        {"average", 5},  {"max", 8},   {"min", 9},
          {"med", 10},           {"q1", 11},      {"q3", 12},   {"rms", 14},
          {"bilinear-vortan", 1}};
}

void gdal_set_vrt_resample(CellKind kind, std::string_view method) {
  const MAP_STRING_INT methods = gdal_resample_names(kind);
  if (!methods.dictGet(method))
    refuseGdalOption(joined("0366 - Invalid GDAL Raster VRT Resample options (",
                            kind == CellKind::real ? "float" : "integer", ")"),
                     method, methods.dictKeys());
  vrtResample[static_cast<std::size_t>(kind)] = method;
}

int vrt_resample_algorithm(CellKind kind) {
  const std::string& method = vrtResample[static_cast<std::size_t>(kind)];
  // Until a method is set no name is found, and real cells get bilinear, integers nearest.
  return gdal_resample_names(kind).dictGet(method).value_or(kind == CellKind::real ? 1 : 0);
}

bool is_own_bilinear(CellKind kind) {
  // Code 1 stands for both bilinear methods, so the name must tell them apart.
  return strEqualNoCase(vrtResample[static_cast<std::size_t>(kind)], "bilinear-vortan");
}

}  // namespace vortan
