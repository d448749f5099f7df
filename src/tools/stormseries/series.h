// What a reader finds in an input file: the series of a storm, and the peaks of the whole file.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vortan::stormseries {

using Times = std::vector<double>;  // minutes; point numbers in row data

// One hydrograph: a name with its own times and values. Series of one table share their times.
struct Series {
  std::string name;
  std::shared_ptr<Times> times;
  std::vector<float> values;
  std::vector<float> localValues;  // WBNM only: the flow of the subarea alone
};

// Collects a table row by row and gives its columns.
class TableColumns {
 public:
  explicit TableColumns(std::size_t count) : columns_(count) {}
  void reserve(std::size_t rows);
  void addRows(std::span<const float> rows);  // one after the other
  std::vector<float> take(std::size_t column) { return std::move(columns_[column]); }

 private:
  std::vector<std::vector<float>> columns_;
};

// The largest value of each name, for each storm of a file. Names differ in more than letter case.
class PeakTable {
 public:
  struct Peak {
    float value = -99999;  // none yet
    std::string file;      // base name of the file that gave it
  };
  struct Record {
    std::string name;
    std::vector<Peak> storms;
    int file = 0;  // number of the last file that held the name
  };

  // Forgets everything.
  void clear();
  // A new file, whose records are listed afresh. Peaks of earlier files stay.
  void startFile(std::string_view baseName, std::size_t storms);
  void raise(std::string_view name, std::size_t storm, float value);

  // The current file's records, in the order in which they were first met.
  const std::vector<const Record*>& records() const { return listed_; }

 private:
  std::unordered_map<std::string, Record> all_;
  std::vector<const Record*> listed_;
  std::string baseName_;
  std::size_t storms_ = 1;
  int fileNumber_ = 0;
};

struct SERIES_STORE {
  std::vector<Series> series;
  double timeStep = 0;  // minutes; 0: the first series sets it
  PeakTable peaks;
};

}  // namespace vortan::stormseries
