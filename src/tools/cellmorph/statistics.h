// What the statistics share. Each writes its values and, beside them, the number of the grid that
// they come from.
#pragma once

#include <string>
#include <string_view>

#include "grid/grid.h"
#include "tools/cellmorph/grid_stack.h"
#include "tools/cellmorph/outputs.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

struct Statistic {
  Grid values;
  GridCells sources;

  explicit Statistic(const GridHeader& header) : values(header, noValue), sources(values.values) {}
};

// How a statistic is called in the names of its files and in the lines about them.
struct StatisticWords {
  std::string_view suffix;  // "_Min": "_Min_Val" and "_Min_Src"
  std::string_view values;  // "minimum": "minimum values"
  std::string_view source;  // "minimum": "minimum source file"
};

void writeStatistic(const Settings& settings, Statistic statistic, const StatisticWords& words);

// Ends the run when the options of the mean can't go together.
void checkMeanOptions(const Settings& settings);
Statistic meanOf(const Settings& settings, const GridStack& stack);

}  // namespace vortan::cellmorph
