// Calibration points and long profiles as -cp and -lp write them, for programs that link
// resultcast: outputs lie beside the layers that they were made from, and a name tells one result
// from the other.
//
//   gauges.mif, "_h"    gauges_h_cp.mif     with the result and its difference to what was observed
//   lines.mif, "_h"     lines_h_lp100.mif   a marker every 100 m
//                       lines_h_lp.mif      each vertex with its chainage
//                       lines_<line>_h.csv
#pragma once

#include <string>

#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {

// The layers and distances are those of the options.
void calibration_and_long_profiles_mif(const OutputContext& context, const MESH_RESULT_TYPE& result,
                                       const std::string& suffix);

}  // namespace vortan::resultcast
