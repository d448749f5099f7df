// The hydrology models whose results can be read. Each has a reader in the file of its name; a new
// one takes a line in the table of models.cpp.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/text/text.h"
#include "tools/stormseries/input_lines.h"
#include "tools/stormseries/options.h"
#include "tools/stormseries/series.h"

namespace vortan::stormseries {

struct Model;

// An input file on its way through the reader of its model.
struct HydrologyFile {
  const SERIES_OPTIONS& options;
  const Model& model;
  std::string name;
  InputLines lines;                            // not for XP, whose files are no text
  FileUnit* log;                               // null without -log
  std::size_t storm = 0;                       // the one that is read, from 0
  std::vector<std::string> eventNames = {""};  // of each storm; a single one has no name
  std::int64_t version = 0;                    // of the model that wrote it, for WBNM

  template <typename... Parts>
  void logLine(const Parts&... parts) const {
    if (log) log->writeLine(joined(parts...));
  }
};

enum class Peaks {
  fromSummary,  // the reader takes them from the file; they are those of all files in a group
  fromSeries,
  none
};

struct Model {
  InputModel id;
  // Adds the series of one storm to the store. The lines stand where the storm before ended.
  void (*readStorm)(HydrologyFile& file, SERIES_STORE& store);
  // Looks through a file before it is read, for the names of its storms with -mr and -mw. Null: the
  // model's files hold one storm.
  void (*findStorms)(HydrologyFile& file);
  Peaks peaks;
  // What there may be 10000 of, as the message says it. Blank: any number.
  std::string_view seriesLimit;
  std::string_view peakLimit;
  // How a list of runs begins that lies among their results and is passed over.
  std::string_view listStart = {};
};
const Model& modelOf(InputModel id);

// Ends the run when more than 10000 were found.
void checkLimit(std::size_t found, std::string_view what);

void readWbnmStorm(HydrologyFile& file, SERIES_STORE& store);
void findWbnmStorms(HydrologyFile& file);

void readRaftsStorm(HydrologyFile& file, SERIES_STORE& store);
void findRaftsStorms(HydrologyFile& file);

void readRorb(HydrologyFile& file, SERIES_STORE& store);
void readUrbs(HydrologyFile& file, SERIES_STORE& store);
void readXpInterface(HydrologyFile& file, SERIES_STORE& store);
void readKavel(HydrologyFile& file, SERIES_STORE& store);
void readRows(HydrologyFile& file, SERIES_STORE& store);

}  // namespace vortan::stormseries
