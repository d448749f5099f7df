// Tables (.csv) whose names the program makes up. "gauges.csv" may well be the user's own, from
// which the layer gauges.shp was made: so one that another program has written stays.
#pragma once

#include <string_view>
#include <vector>

#include "common/files/open_file.h"

namespace vortan::cellmorph {

struct OutputTable : OutputText {
  // Behind the columns that all runs write stand those of this one. `further` are those of any run
  // (unlessItIsHeaded).
  OutputTable(std::string_view name, std::string_view columns, std::string_view more = {},
              std::vector<std::string_view> further = {});
};

}  // namespace vortan::cellmorph
