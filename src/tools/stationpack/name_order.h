// The order of station names: numbers by their value, everything else by its letters in upper case.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace vortan::stationpack {

// The places of the names in their new order; equal ones stay as they are. Shows how many
// neighbours an exchange sort would swap in each of its passes.
std::vector<std::size_t> sort_names_alphanumeric(const std::vector<std::string>& names);

}  // namespace vortan::stationpack
