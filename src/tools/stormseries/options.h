// The command line of stormseries: its whole configuration.
#pragma once

#include <string>
#include <vector>

#include "common/files/run.h"

namespace vortan::stormseries {

enum class InputModel { wbnm, rafts, rorb, urbs, xp, kavel, rows };
enum class OutputFormat { ts1, ts2, csv };

struct SERIES_OPTIONS {
  InputModel inputModel = InputModel::wbnm;
  OutputFormat output = OutputFormat::ts1;
  bool zeroAtStart = false;
  bool zeroAtEnd = false;
  bool multiRafts = false;  // several storms in a file, named by eventFile
  bool multiWbnm = false;   // several storms in a file, named in the file itself
  std::string eventFile;
  bool batch = false;
  double dtMinutes = 0;  // RORB's time step; 0 or less: the reader works it out
  int maxColumns = 0;    // of a block in a .csv file; 0 or less: all
  bool dateTimes = false;
  bool logDetail = false;
  std::vector<std::string> inputs;  // names and patterns

  bool multiEvent() const { return multiRafts || multiWbnm; }
};

// Reads the arguments. Without any, and for combinations that can't work, it shows the usage text
// and ends the run.
SERIES_OPTIONS readOptions(const Arguments& arguments);

}  // namespace vortan::stormseries
