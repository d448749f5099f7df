// Datasets of XMDF files chosen by their folder, for programs that link resultcast: one of
// "Maximums", "Minimums", "Temporal" (all output times) and "Times" (when something happened).
//
//   const XMDF_FILE_TYPE file("run.xmdf");
//   const XmdfFolders depth = xmdf_find_type_datasets(file, "Depth").scalars;
//   const MESH_RESULT_TYPE deepest = xmdf_get_data(file, {depth.maximums});
//
// What can't be read or found ends the run.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "tools/resultcast/options.h"
#include "tools/resultcast/results.h"
#include "tools/resultcast/xmdf_catalogue.h"

namespace vortan::resultcast {

// Of each folder the last dataset that fits; null: none does.
struct XmdfFolders {
  const XMDF_DATASET_TYPE* maximums = nullptr;
  const XMDF_DATASET_TYPE* minimums = nullptr;
  const XMDF_DATASET_TYPE* temporal = nullptr;
  const XMDF_DATASET_TYPE* times = nullptr;
};

struct XmdfTypeDatasets {
  XmdfFolders scalars, vectors;
};
// Those whose path holds the text. With `byPath` it may lie in any folder and counts as temporal.
XmdfTypeDatasets xmdf_find_type_datasets(const XMDF_FILE_TYPE& file, std::string_view text,
                                         bool byPath = false);
// The water levels among the maximums and the temporal ones.
XmdfFolders xmdf_find_water_level(const XMDF_FILE_TYPE& file);

// A dataset and the place of a time in it.
struct XmdfTime {
  const XMDF_DATASET_TYPE* dataset = nullptr;
  std::size_t timestep = 0;
};
// What options.outputTime stands for: the code of the maximum, of the minimum, or an output time,
// within the tolerance of the options.
XmdfTime xmdf_find_time(const XMDF_FILE_TYPE& file, const XmdfFolders& datasets,
                        const CAST_OPTIONS& options);

MESH_RESULT_TYPE xmdf_get_data(const XMDF_FILE_TYPE& file, const XmdfTime& time);
// The greatest value of each node over all times; a cell that was wet once is wet.
MESH_RESULT_TYPE xmdf_get_temporal_maximum(const XMDF_FILE_TYPE& file,
                                           const XMDF_DATASET_TYPE& dataset);
// Water levels for a difference, which minimums and times of events don't have.
MESH_RESULT_TYPE xmdf_get_difference_data(const XMDF_FILE_TYPE& file, const XmdfFolders& levels,
                                          const CAST_OPTIONS& options);

// The number of an output among these, from 1. A new one is added to them.
std::size_t xmdf_number_output_file(std::vector<std::string>& outputs, const std::string& name);

// Lists all datasets with their times in "run.xmdf_xmdf_info.txt".
void xmdf_write_info_file(const XMDF_FILE_TYPE& file);

}  // namespace vortan::resultcast
