// The output: a netCDF-4 file of time series at stations, as FEWS reads it.
#pragma once

#include <string>
#include <vector>

#include "tools/stationpack/results_file.h"
#include "tools/stationpack/stations.h"

namespace vortan::stationpack {

struct StationVariable {
  const char* name;
  int source;                 // the variable of the results that it was
  UnsetVector<float> values;  // by time and station
};

// Still open.
NetcdfFile writeStationFile(const std::string& name, const ResultsFile& results,
                            const Names& stations, const std::vector<StationVariable>& variables);

}  // namespace vortan::stationpack
