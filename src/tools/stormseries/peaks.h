// The largest value of each name, for each storm of a file.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vortan::stormseries {

// Names differ in more than letter case.
class PeakTable {
 public:
  struct Record {
    std::string name;
    std::vector<float> storms;  // -99999: no value yet
    int file = 0;               // number of the last file that held the name
  };

  // Forgets everything.
  void clear();
  // A new file, whose records are listed afresh. Peaks of earlier files stay.
  void startFile(std::size_t storms);
  void raise(std::string_view name, std::size_t storm, float value);

  // The current file's records, in the order in which they were first met.
  const std::vector<const Record*>& records() const { return listed_; }

 private:
  std::unordered_map<std::string, Record> all_;
  std::vector<const Record*> listed_;
  std::size_t storms_ = 1;
  int fileNumber_ = 0;
};

}  // namespace vortan::stormseries
