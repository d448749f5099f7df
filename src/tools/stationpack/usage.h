// What stationpack prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::stationpack {

inline constexpr std::string_view usageText = R"usage(
ERROR - Too few input arguments, expecting one input arguments.

This utility converts data from a VORTAN Time-series NetCDF file in to a NetCDF compatible with FEWS.
Usage is stationpack input_results_TS.nc
Output file will be input_results_TS_FEWS.nc
)usage";

}  // namespace vortan::stationpack
