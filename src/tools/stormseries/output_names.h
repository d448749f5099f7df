// The names of the tables that a storm is written to.
#pragma once

#include <string>
#include <string_view>

#include "tools/stormseries/models.h"

namespace vortan::stormseries {

// The local flows go to a table of their own, for WBNM only.
struct StormOutputs {
  std::string total;
  std::string local;
};

// Names the outputs of the file's current storm and prints them.
StormOutputs nameOutputs(const HydrologyFile& file);

std::string_view outputExtension(const SERIES_OPTIONS& options);  // ".ts1"

}  // namespace vortan::stormseries
