// A netCDF file of results at reporting locations: water levels at points, flows across lines and
// volumes within regions, each with the names of its locations.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/netcdf/file.h"
#include "host/memory.h"

namespace vortan::stationpack {

struct ResultKind {
  std::string_view count;          // the dimension whose length is the number of locations
  std::string_view names, values;  // variables, with a row for each location
  std::string_view word;           // "level"
  const char* output;              // the variable that the values become
};
inline constexpr ResultKind resultKinds[] = {
    {"nRLP", "name_water_levels_rl", "water_levels_rl", "level", "H"},
    {"nRLL", "name_flows_rl", "flows_rl", "flow", "Q"},
    {"nRLR", "name_volumes_rl", "volumes_rl", "volume", "VOL"},
};

struct ResultsFile {
  NetcdfFile file;
  std::vector<NetcdfDimension> dimensions{};
  std::vector<NetcdfVariable> variables{};
  int timeVariable = -1;
  std::vector<double> times{};
};

// Ends the run when the file is too small for a table of that size: it may declare any.
void requireRoom(const ResultsFile& results, std::size_t rows, std::size_t bytesOfRow);

// Opens the file and shows what is in it. Ends the run when there are no times.
ResultsFile openResults(const std::string& name);

std::size_t locationCount(const ResultsFile& results, const ResultKind& kind);
// Without the blanks and NULs that fill them up.
std::vector<std::string> readNames(const ResultsFile& results, const ResultKind& kind);
int valuesVariable(const ResultsFile& results, const ResultKind& kind);  // its ID; -1: not there
// All times of the first location, all times of the second and so on. `missing` stands for what the
// file marks so or never got.
inline constexpr float missing = -99999;
UnsetVector<float> readValues(const ResultsFile& results, const ResultKind& kind);

}  // namespace vortan::stationpack
