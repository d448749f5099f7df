// SMS .dat files: cards of 4 bytes, most of them followed by a value, all with the low byte first.
//
//   100, 150, 160             a number that isn't needed
//   110, 120                  how many bytes a real number and a flag have: 4 and 1
//   130, 140                  scalar values, vectors
//   170, 180                  how many values and cells there are
//   190                       the dataset's name, 40 characters
//   200                       a time: whether flags follow (1 byte), the time (4-byte real), a flag
//                             for each cell if so, the values (4-byte reals; x and y of vectors)
//   210                       the end
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "common/files/open_file.h"
#include "tools/resultcast/results.h"

namespace vortan::resultcast {

class DatFile {
 public:
  struct Step {
    ResultTime time;
    std::int64_t flags = 0;  // where they stand in the file; 0: there are none yet
    std::int64_t values = 0;
  };

  // Reads the header and finds all times, which are hours until they are multiplied by `unit`.
  // Counts that the file doesn't tell are those of the mesh.
  DatFile(const std::string& name, const MESH_2DM_TYPE& mesh, double unit = 1);

  const std::string& datasetName() const { return datasetName_; }
  bool isVector() const { return isVector_; }
  std::size_t valueCount() const { return valueCount_; }
  std::size_t cellCount() const { return cellCount_; }
  const std::vector<Step>& steps() const { return steps_; }

  // A time without flags has those of the last one before it; until then all cells are wet.
  void dat_read_timestep(const Step& step, MESH_RESULT_TYPE& result);

 private:
  void dat_read_header();
  void checkSize(std::string_view what, std::int32_t expected);
  void dat_scan_times(double unit);
  template <typename T>
  void read(std::vector<T>& values, std::size_t count);
  template <typename T>
  T readOne();
  std::size_t readCount();
  std::int64_t valueBytes() const {  // of one time
    return static_cast<std::int64_t>(valueCount_ * (isVector_ ? 8 : 4));
  }
  [[noreturn]] void endForShortFile();

  OpenFile file_;  // to the end of the run
  std::string datasetName_;
  bool isVector_ = false;
  std::size_t valueCount_, cellCount_;
  std::vector<Step> steps_;
  std::vector<float> pairs_;
};

}  // namespace vortan::resultcast
