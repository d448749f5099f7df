// The names of what a run writes: its log, and the tables of each storm.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/stormseries/models.h"

namespace vortan::stormseries {

// The local flows go to a table of their own, for WBNM only.
struct StormOutputs {
  std::string total;
  std::string local;
};

inline constexpr std::string_view logName = "stormseries.log";  // of the run

// Names the outputs of the file's current storm and prints them.
StormOutputs nameOutputs(const HydrologyFile& file);

// What the run makes of an input. "*" stands for the storms that are named in the file.
std::vector<std::string> outputNamesOf(const SERIES_OPTIONS& options, const std::string& input);
// A KeepRule: the program replaces its own tables, and its log.
std::string whyTableStays(const std::string& name);
std::string peakTableName(const std::string& input);

std::string_view outputExtension(const SERIES_OPTIONS& options);  // ".ts1"

}  // namespace vortan::stormseries
