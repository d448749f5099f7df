// The stations of a results file: every name that a location has, once.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "tools/stationpack/results_file.h"

namespace vortan::stationpack {

using Names = std::vector<std::string>;

// In their order. Names that differ only in letter case, quotes and tabs are one station.
class Stations {
 public:
  explicit Stations(const std::vector<Names>& locations);
  const Names& names() const { return names_; }
  std::size_t find(const std::string& name) const;

 private:
  Names names_;
  std::unordered_map<std::string, std::size_t> places_;
};

// Turns values by location and time into values by time and station. `missing` stands where a
// station has none.
UnsetVector<float> valuesOfStations(const Stations& stations, const Names& locations,
                                    const UnsetVector<float>& values, std::string_view word);

}  // namespace vortan::stationpack
