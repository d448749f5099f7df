// The names of what a run writes: its log, and the tables of each storm.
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

inline constexpr std::string_view logName = "stormseries.log";  // of the run

// Names the outputs of the file's current storm and prints them.
StormOutputs nameOutputs(const HydrologyFile& file);

// A KeepRule: the program replaces its own tables, and its log.
std::string whyTableStays(const std::string& name);
// Whether a file with that first line is such a table, perhaps without its quotes. It is no input:
// as rows of numbers, its times would become flows.
bool beginsOwnTable(std::string_view firstLine);
std::string peakTableName(const std::string& input);

std::string_view outputExtension(const SERIES_OPTIONS& options);  // ".ts1"

}  // namespace vortan::stormseries
