// What a reader finds in an input file.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "tools/stormseries/peaks.h"

namespace vortan::stormseries {

using Times = std::vector<double>;  // minutes; point numbers in row data

// One hydrograph: a name with its own times and values. Series of one table share their times.
struct Series {
  std::string name;
  std::shared_ptr<Times> times;
  std::vector<float> values;
  std::vector<float> localValues;  // WBNM only: the flow of the subarea alone
};

struct SERIES_STORE {
  std::vector<Series> series;  // of one storm
  double timeStep = 0;         // minutes; 0: the times show it
  std::string shortcoming;     // what the file lacks, though its series are sound
  PeakTable peaks;

  void startStorm() {
    series.clear();
    timeStep = 0;
    shortcoming.clear();
  }
};

}  // namespace vortan::stormseries
