// The one way out: writes the grids of an operation.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "grid/grid.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Writes one grid without a word about it. A file of layers stays open for more, until the run
// ends.
void writeGrid(const Settings& settings, const DataName& name, GridHeader header,
               std::span<float> values, const GridLayer& layer = {});

struct GridOutput {
  std::string_view text;    // of the line "Writing <text> to: <name>"
  std::string_view suffix;  // behind the common name: "", "_src", "_Min_Val"
  std::span<float> values;
};
// Grids that go together, into the place that was settled for the run's output: all replace older
// ones, or none does.
void writeGrids(const Settings& settings, const GridHeader& header,
                std::initializer_list<GridOutput> grids);

// The table that tells which input a number in a source grid stands for.
void writeSourceLegend(const std::string& name, const std::vector<DataName>& inputs);

}  // namespace vortan::cellmorph
