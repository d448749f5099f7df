// XMDF files: results on the nodes of a mesh, in HDF5.
//
// A dataset group lies anywhere in the file and has the attribute "Grouptype". It holds "Times",
// "Values" (times × nodes, for vectors × components), "Mins" and "Maxs" of each time, and "Active"
// (times × cells), which tells the wet cells. Times, nodes and cells count from 0.
//
// Failures are thrown as Hdf5Error.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "tools/resultcast/xmdf/hdf5.h"

namespace vortan::resultcast {

inline constexpr std::string_view xmdfScalar = "DATASET SCALAR";
inline constexpr std::string_view xmdfVector = "DATASET VECTOR";

// Properties for opening a file: it closes whatever is still open in it.
XFTWRAPPER xmdfFileAccess();
XFTWRAPPER xft_open_file(const std::string& name, bool readOnly);

// Neighbours along one dimension.
struct XmdfRun {
  Hdf5Size first = 0, count = 1;
};

// A dataset group. Its datasets stay open as long as this.
class XmdfDataset {
 public:
  XmdfDataset(Hdf5Id file, std::string_view path);

  const std::vector<double>& times() const { return times_; }
  std::string timeUnits() const;  // "" when the file doesn't tell
  Hdf5Size valueCount() const { return valueSize_[1]; }
  Hdf5Size componentCount() const { return valueSize_.size() == 3 ? valueSize_[2] : 1; }
  Hdf5Size activeCount() const { return activeSize_.empty() ? 0 : activeSize_[1]; }

  // The components of a value stand together, then come its neighbours, then the next time.
  void readValues(XmdfRun times, XmdfRun values, std::span<float> out) const;
  void readActive(XmdfRun times, XmdfRun cells, std::span<std::uint8_t> out) const;
  // Scalar values at chosen nodes, in their order, time after time.
  void readSelected(std::span<const std::int32_t> nodes, XmdfRun times, std::span<float> out) const;
  // "Mins" or "Maxs".
  std::vector<float> extremes(std::string_view name) const;

 private:
  XFTWRAPPER group_, values_, active_;
  Hdf5Sizes valueSize_, activeSize_;
  std::vector<double> times_;
};

}  // namespace vortan::resultcast
