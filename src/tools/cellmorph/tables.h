// Tables (.csv) whose names the program makes up. "gauges.csv" may well be the user's own, from
// which the layer gauges.shp was made: so one that another program has written stays.
#pragma once

#include <string_view>

#include "common/files/open_file.h"

namespace vortan::cellmorph {

struct OutputTable : OutputText {
  // Earlier runs may have added other columns behind these.
  OutputTable(std::string_view name, std::string_view columns, std::string_view more = {});
};

}  // namespace vortan::cellmorph
