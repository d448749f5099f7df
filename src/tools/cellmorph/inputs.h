// The one way in: reads a grid for an operation, with all its lines for the user.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "grid/formats.h"
#include "grid/grid.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

struct ReadSteps {
  // Lines "Allocating <n>Kb memory for <text>...", shown once the grid's size is known.
  std::vector<std::string_view> memoryFor = {};
  // Shown before the grid's values are read, with its name behind a colon: "Reading: ".
  std::string announcement = {};
  // The grid must have the same rows, columns, origin and cell size as this one.
  const GridHeader* matching = nullptr;
  int format = GRID_FORMAT_UNKNOWN;  // as the name says
};

Grid readGrid(const DataName& name, const ReadSteps& steps = {});
// The same in bands (layers.h), for grids that must match another one.
void readInBands(const DataName& name, const GridHeader& matching,
                 const std::function<void(std::size_t first, std::span<const float> cells)>& take);
// For operations along the objects of a layer: the first input. Those that take no further one say
// so with requireOneGrid.
Grid readInputGrid(const Settings& settings);
void requireOneGrid(const Settings& settings);

// For operations on two grids: the third name typed is the output, so a third input came from a
// wildcard. `message` is for more than three.
void refuseThirdInput(const std::vector<DataName>& inputs, std::string_view message);

// Converts them one by one. A missing or broken one doesn't stop the others: the run names it at
// its end and fails. Before that, `conclude` is called.
void forEachInput(
    const Settings& settings, const std::vector<DataName>& inputs,
    const std::function<void(const DataName& input)>& convert,
    const std::function<void()>& conclude = [] {});

// A line such as "   File  2: b.asc".
std::string numberedFile(std::string_view text, std::int64_t number, std::string_view name);
void printMemory(const GridHeader& grid, std::string_view text);

// Ends the run with a line for every difference. Cell sizes may differ by rounding; a WARNING says
// so where that moves the last cells by more than half a cell.
void check_grids_match(const GridHeader& a, const GridHeader& b);

}  // namespace vortan::cellmorph
