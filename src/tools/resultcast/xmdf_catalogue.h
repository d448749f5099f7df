// An open XMDF file and its datasets. What can't be read ends the run, in words that tell where.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/run.h"
#include "common/text/text.h"
#include "tools/resultcast/results.h"
#include "tools/resultcast/xmdf/xmdf.h"

namespace vortan::resultcast {

struct XMDF_DATASET_TYPE {
  std::string path;    // "run/Maximums/Depth"
  std::string folder;  // between its first and its last "/"
  std::string name;
  bool isVector = false;

  bool isIn(std::string_view which) const { return strEqualNoCase(folder, which); }
};

struct XMDF_FILE_TYPE {
  explicit XMDF_FILE_TYPE(const std::string& fileName);  // shows the datasets

  std::string name;
  XFTWRAPPER id;
  std::vector<XMDF_DATASET_TYPE> datasets;  // scalar ones first
};

template <typename Action>
auto orFail(const std::string& message, Action action) {
  try {
    return action();
  } catch (const Hdf5Error& error) {
    failRun(message, joined("        ", error.text));
  }
}

// The values at the nodes and the active ones of so many cells: all of them, when the dataset
// doesn't tell. Throws Hdf5Error, so that threads can call it.
MESH_RESULT_TYPE xmdf_get_data_time(const XmdfDataset& data, std::size_t time, std::size_t cells);

// The folder tells what a dataset's only time is. Several ones are moments, and so is that of an
// output time, in "Temporal".
std::vector<ResultTime> xmdf_get_times(const XMDF_DATASET_TYPE& dataset, const XmdfDataset& data,
                                       bool inSeconds = false);
// The place of the time that is asked for among these; the run ends when none is near enough.
std::size_t xmdf_find_closest_time(const std::vector<ResultTime>& times, double wanted,
                                   const CAST_OPTIONS& options);

}  // namespace vortan::resultcast
