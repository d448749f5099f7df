// Loops over the cells of grids. They run in parallel; a rule sees one cell and changes nothing
// else, so the result is the same for any number of threads.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "grid/grid.h"

namespace vortan::cellmorph {

// rule(value) or rule(value, value of the second grid) for every cell, without data or not.
template <typename Rule>
std::vector<float> everyCell(const Grid& grid, Rule rule) {
  std::vector<float> result(grid.values.size());
  const std::int64_t count = grid.cellCount();
#pragma omp parallel for schedule(static)
  for (std::int64_t i = 0; i < count; ++i) {
    const auto cell = static_cast<std::size_t>(i);
    result[cell] = rule(grid.values[cell]);
  }
  return result;
}

template <typename Rule>
std::vector<float> everyCell(const Grid& grid, const Grid& second, Rule rule) {
  std::vector<float> result(grid.values.size());
  const std::int64_t count = grid.cellCount();
#pragma omp parallel for schedule(static)
  for (std::int64_t i = 0; i < count; ++i) {
    const auto cell = static_cast<std::size_t>(i);
    result[cell] = rule(grid.values[cell], second.values[cell]);
  }
  return result;
}

// The same where every grid holds data; the other cells have none in the result. The second grid
// was read as one that matches the first, so both have one no-data value.
template <typename Rule>
std::vector<float> cellwise(const Grid& grid, Rule rule) {
  const float none = grid.noDataValue();
  return everyCell(grid, [=](float value) { return value == none ? none : rule(value); });
}

template <typename Rule>
std::vector<float> cellwise(const Grid& grid, const Grid& second, Rule rule) {
  const float none = grid.noDataValue();
  return everyCell(grid, second,
                   [=](float a, float b) { return a == none || b == none ? none : rule(a, b); });
}

// The heading of a loop over rows and, on the line below, every hundredth row. That line is ended
// by the empty line with which the next message begins, or by endRows.
void printRows(std::string_view heading, std::int64_t rows);
void endRows(std::int64_t rows);

}  // namespace vortan::cellmorph
