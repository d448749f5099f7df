/*
 * Creates, extends and reads groups that store a sparse dataset as nine series of one dimension.
 * Creating one checks the description and its default before an older group is deleted, then
 * writes the attributes and the empty series. Nothing is kept in memory between calls: each one
 * goes to the group again for the attributes and lengths it needs. appendRows and readSeries
 * translate between numbers from 1 and the places from 0 that HDF5 uses. Values pass through as
 * double, whatever type the group stores.
 */
#include "library/resultcast/xmdf_sparse.h"

#include <hdf5.h>

#include <cmath>
#include <initializer_list>
#include <limits>

#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

constexpr std::string_view sparseGroup = "DATASET SPARSE";
// Bounds whole-number values and also the number of values of a timestep, which is stored as an
// int attribute.
constexpr auto largestInt = std::numeric_limits<std::int32_t>::max();

template <typename... Parts>
[[noreturn]] void fail(const Parts&... parts) {
  throw Hdf5Error{joined(parts...)};
}

// The range is the same on both sides of zero: -2147483647 passes, -2147483648 doesn't. Infinity
// fails the first test. NaN gets through that one, as comparisons with it are false, and fails the
// second.
void checkWholeNumber(double value, std::string_view what) {
  if (std::abs(value) > largestInt) fail("Sparse dataset integer ", what, " is out of range");
  if (value != std::round(value))  // NaN, too
    fail("Sparse dataset integer ", what, " must be a whole number");
}

Hdf5Id fileType(SparseValues type) {
  if (type == SparseValues::float32) return xftMemoryType<float>();
  if (type == SparseValues::float64) return xftMemoryType<double>();
  return xftMemoryType<std::int32_t>();
}

// H5Oopen takes groups and datasets alike, which the checks of a default need: they learn only
// afterwards which of the two they have. The copy gives the C function a terminated string.
XFTWRAPPER openObject(Hdf5Id location, std::string_view path) {
  return {H5Oopen(location, std::string(path).c_str(), H5P_DEFAULT), joined("Opening ", path)};
}

std::string pathFromRoot(Hdf5Id object) {
  constexpr std::string_view action = "Reading the path of an object";
  // The first call has no buffer and returns only the length, without the terminator. The second
  // gets one byte more for the terminator, which lands on the one the string has anyway.
  std::string path(
      static_cast<std::size_t>(xft_hdf5_result(H5Iget_name(object, nullptr, 0), action)), '\0');
  xft_hdf5_result(H5Iget_name(object, path.data(), path.size() + 1), action);
  return path;
}

// ---- Defaults

void xft_check_sparse_default(Hdf5Id location, const XFT_SPARSE_INFO& info) {
  const std::string& path = info.default_path;
  // The rank is compared first, so `back()` isn't reached with a wrong one. The last dimension
  // must be N: with N = 500 a static default has the size {500}, one with 12 timesteps {12, 500}.
  const auto checkCount = [&](const Hdf5Sizes& size, std::size_t rank, std::string_view kind) {
    if (size.size() != rank || size.back() != static_cast<Hdf5Size>(info.num_values))
      fail("Sparse dataset ", kind, " default has a different number of values: ", path);
  };
  if (strIsBlank(path)) fail("Sparse dataset default path is empty");
  // HDF5 looks up an absolute path from the root of the file, so it means the same object whatever
  // location a later reader passes.
  if (!path.starts_with('/')) fail("Sparse dataset default path must be an absolute path: ", path);
  if (!xft_link_exists(location, path)) fail("Sparse dataset default does not exist: ", path);
  const XFTWRAPPER object = openObject(location, path);
  // The attribute tells a dataset group from a plain HDF5 dataset: a static default must not have
  // it, a timestep default must.
  const bool isGroup = xftAttributeExists(object, "Grouptype");
  if (info.default_kind == SparseDefault::dataset) {
    if (isGroup)
      fail(
          "Sparse dataset static default is not a dataset (a sparse dataset cannot be a default): ",
          path);
    return checkCount(xft_dataset_size(object), 1, "static");
  }
  if (!isGroup) fail("Sparse dataset timestep default is not a scalar dataset group: ", path);
  if (!strEqualNoCase(xft_read_string_attribute(object, "Grouptype"), xmdfScalar))
    fail(
        "Sparse dataset timestep default must be a scalar dataset (a sparse dataset cannot be a "
        "default): ",
        path);
  // Looks only at the values per timestep. Whether the default has a given timestep is left to
  // xft_check_sparse_default_timestep, as more of them may be added later.
  checkCount(xft_dataset_size(xft_open_dataset(object, "Values")), 2, "timestep");
}

void checkInfo(Hdf5Id location, const XFT_SPARSE_INFO& info) {
  if (info.num_values < 1 || info.num_values > largestInt)
    fail("Sparse dataset number of values out of range");
  // Checked for every kind of default, since the attribute with the constant is written in any
  // case.
  if (info.data_type == SparseValues::int32) checkWholeNumber(info.default_value, "default");
  if (info.default_kind != SparseDefault::constant) xft_check_sparse_default(location, info);
}

// Removes what has the path of a new group, unless its default lies in there.
void removeOlder(Hdf5Id location, std::string_view path, const XFT_SPARSE_INFO& info) {
  if (!xft_link_exists(location, path)) return;
  if (info.default_kind != SparseDefault::constant) {
    // Both paths get a slash at the end before they are compared. So "/run/Depth2" doesn't count
    // as part of "/run/Depth", while the group itself and all below it do. Reading the paths back
    // from the open objects makes a relative path comparable with the absolute one of the default.
    const std::string older = pathFromRoot(openObject(location, path)) + "/";
    if ((pathFromRoot(openObject(location, info.default_path)) + "/").starts_with(older))
      fail("Sparse dataset default lies in the group that is to be replaced: ", info.default_path);
  }
  xft_hdf5_result(H5Ldelete(location, std::string(path).c_str(), H5P_DEFAULT),
                  joined("Replacing ", path));
}

// ---- Series of one dimension

std::int64_t lengthOf(Hdf5Id location, std::string_view name) {
  const Hdf5Sizes size = xft_dataset_size(xft_open_dataset(location, name));
  if (size.size() != 1) fail("Error trying to read a non 1D dataset as a 1D dataset");
  return static_cast<std::int64_t>(size.front());
}

// Numbers count from 1.
std::int64_t appendRows(Hdf5Id group, std::initializer_list<Hdf5Column> columns,
                        std::size_t count = 1) {
  // The place of the first new row counts from 0: rows added to a series of 5 start at place 5,
  // which is number 6.
  return static_cast<std::int64_t>(xftAppendRows(group, columns, count)) + 1;
}

// Reads as many entries as the span holds, from `first`, which must be at least 1; 1 becomes place
// 0. HDF5 converts from the stored type to T. An empty span returns before the dataset is opened,
// so a wrong name goes unnoticed then.
template <Hdf5Value T>
void readSeries(Hdf5Id location, std::string_view name, std::int64_t first, std::span<T> values) {
  if (values.empty()) return;
  xft_read_portion(xft_open_dataset(location, name),
                   {{static_cast<Hdf5Size>(first - 1)}, {values.size()}}, values.data());
}
template <Hdf5Value T>
void readEntry(Hdf5Id group, std::string_view name, std::int64_t number, T& value) {
  readSeries(group, name, number, std::span(&value, 1));
}

}  // namespace

XFTWRAPPER xft_create_sparse_dataset(Hdf5Id location, std::string_view path,
                                     const XFT_SPARSE_INFO& info, const XmdfUnits& units,
                                     int compression) {
  // Everything that can be refused is refused before removeOlder deletes, so that a bad
  // description leaves the older group as it was.
  if (compression < 0 || compression > 9)
    fail("Sparse dataset compression must be between 0 and 9");
  checkInfo(location, info);
  removeOlder(location, path, info);

  // Rounds the default as a stored float32 would be, so that default and stored values compare
  // equal: 0.1 becomes 0.10000000149.
  const double defaultValue = info.data_type == SparseValues::float32
                                  ? static_cast<double>(static_cast<float>(info.default_value))
                                  : info.default_value;
  XFTWRAPPER group = xft_create_or_open_group(location, path, sparseGroup);
  xft_write_string_attribute(group, "TimeUnits", units.times);
  xft_write_string_attribute(group, "DatasetUnits", units.values);
  xft_write_int_attribute(group, "DatasetCompression", compression);
  // The numbers of the enumerators go into the file. Changing their order would change the meaning
  // of existing files.
  xft_write_int_attribute(group, "SparseDataType", static_cast<int>(info.data_type));
  xft_write_int_attribute(group, "SparseNumValues", info.num_values);
  xft_write_int_attribute(group, "SparseDefaultKind", static_cast<int>(info.default_kind));
  xft_write_real8_attribute(group, "SparseDefaultValue", defaultValue);
  // xft_read_sparse_info reads this attribute under the same condition, so the two must change
  // together.
  if (info.default_kind != SparseDefault::constant)
    xft_write_string_attribute(group, "SparseDefaultPath", info.default_path);

  // Every series starts with no entries and can grow, for which HDF5 needs chunks.
  const auto create = [&](std::string_view name, Hdf5Id type, Hdf5Size chunk, int level = 0) {
    xft_create_dataset(group, name, type, {0}, true, {.chunk = {chunk}, .compression = level});
  };
  const Hdf5Id wholeNumber = xftMemoryType<std::int64_t>(), real = xftMemoryType<double>();
  // Values and runs can be many, so they get large chunks and the compression asked for. 8192
  // values are 32 KiB as float32 or int32 and 64 KiB as float64. The series below gain one entry
  // per timestep: small chunks of 128, or 1 KiB, without compression.
  create("Values", fileType(info.data_type), 8192, compression);
  for (const char* name : {"ChunkStart", "ChunkCount"})
    create(name, wholeNumber, 4096, compression);
  for (const char* name : {"FirstChunk", "NumChunks", "FirstValue"}) create(name, wholeNumber, 128);
  for (const char* name : {"Times", "Mins", "Maxs"}) create(name, real, 128);
  return group;
}

XFTWRAPPER xft_open_sparse_dataset(Hdf5Id location, std::string_view path) {
  if (!xft_link_exists(location, path)) fail("Sparse dataset does not exist: ", path);
  XFTWRAPPER group = xft_open_group(location, path);
  if (!xftAttributeExists(group, "Grouptype")) fail("Not a sparse dataset: ", path);
  // Called only for its checks: it throws when the group is of another type, has an unknown code
  // or lacks a series. The result isn't needed.
  xft_read_sparse_info(group);
  return group;
}

XFT_SPARSE_INFO xft_read_sparse_info(Hdf5Id group) {
  if (!strEqualNoCase(xft_read_string_attribute(group, "Grouptype"), sparseGroup))
    fail("Group is not a sparse dataset");
  const auto code = [&](std::string_view attribute, std::string_view what) {
    const int value = xft_read_int_attribute(group, attribute);
    // One range serves both attributes because both enums have three enumerators, 0 to 2. A fourth
    // in either needs a limit of its own here.
    if (value < 0 || value > 2) fail("Unknown sparse dataset ", what);
    return value;
  };
  XFT_SPARSE_INFO info;
  info.num_values = xft_read_int_attribute(group, "SparseNumValues");
  info.data_type = static_cast<SparseValues>(code("SparseDataType", "data type"));
  info.default_kind = static_cast<SparseDefault>(code("SparseDefaultKind", "default kind"));
  info.default_value = xft_read_real8_attribute(group, "SparseDefaultValue");
  if (info.default_kind != SparseDefault::constant)
    info.default_path = xft_read_string_attribute(group, "SparseDefaultPath");
  // The counts are the present lengths of the series, so an info read earlier doesn't follow later
  // appends.
  info.num_times = lengthOf(group, "Times");
  info.num_chunks = lengthOf(group, "ChunkCount");
  info.num_stored_values = lengthOf(group, "Values");
  return info;
}

std::int64_t xft_append_sparse_values(Hdf5Id group, std::span<const double> values) {
  // Tests all values before the first is appended, so a bad one leaves the series untouched. HDF5
  // itself would turn 2.5 into 2 without an error.
  if (xft_read_int_attribute(group, "SparseDataType") == static_cast<int>(SparseValues::int32))
    for (const double value : values) checkWholeNumber(value, "value");
  return appendRows(group, {xftColumn("Values", values.data())}, values.size());
}

std::int64_t xft_append_sparse_chunks(Hdf5Id group, std::span<const std::int64_t> starts,
                                      std::span<const std::int64_t> counts) {
  // The number of rows is taken from `starts` for both columns, so shorter `counts` would be read
  // beyond their end. Appending both in one call keeps start and length of a run at the same
  // number.
  if (starts.size() != counts.size()) fail("Sparse dataset runs need a start and a length each");
  return appendRows(
      group, {xftColumn("ChunkStart", starts.data()), xftColumn("ChunkCount", counts.data())},
      starts.size());
}

std::int64_t xft_append_sparse_timestep(Hdf5Id group, const SparseTimestep& timestep) {
  const std::int64_t number = appendRows(
      group,
      {xftColumn("FirstChunk", &timestep.firstChunk), xftColumn("NumChunks", &timestep.chunkCount),
       xftColumn("FirstValue", &timestep.firstValue), xftColumn("Mins", &timestep.minimum),
       xftColumn("Maxs", &timestep.maximum), xftColumn("Times", &timestep.time)});
  // One row was added, so its number is also how many timesteps there are now: the third gets 3
  // and makes the count 3.
  xft_write_num_times(group, number);
  return number;
}

void xft_read_sparse_values(Hdf5Id group, std::int64_t first, std::span<double> values) {
  readSeries(group, "Values", first, values);
}

void xft_read_sparse_chunks(Hdf5Id group, std::int64_t first, std::span<std::int64_t> starts,
                            std::span<std::int64_t> counts) {
  // Each span is filled to its own length, so give both the same size to get whole runs.
  readSeries(group, "ChunkStart", first, starts);
  readSeries(group, "ChunkCount", first, counts);
}

// Opens six series for one entry each. To go through one quantity over many timesteps,
// xft_read_sparse_series takes a single read.
SparseTimestep xft_read_sparse_timestep(Hdf5Id group, std::int64_t timestep) {
  SparseTimestep found;
  readEntry(group, "FirstChunk", timestep, found.firstChunk);
  readEntry(group, "NumChunks", timestep, found.chunkCount);
  readEntry(group, "FirstValue", timestep, found.firstValue);
  readEntry(group, "Mins", timestep, found.minimum);
  readEntry(group, "Maxs", timestep, found.maximum);
  readEntry(group, "Times", timestep, found.time);
  return found;
}

void xft_read_sparse_series(Hdf5Id location, std::string_view name, std::int64_t first,
                            std::span<double> values) {
  readSeries(location, name, first, values);
}

void xft_check_sparse_default_timestep(Hdf5Id location, const XFT_SPARSE_INFO& info,
                                       std::int64_t timestep, double time) {
  if (info.default_kind != SparseDefault::timesteps) return;
  const std::string times = info.default_path + "/Times";
  // Checked before reading, so that a default with too few timesteps gives this message and not an
  // HDF5 error.
  if (lengthOf(location, times) < timestep)
    fail("Sparse dataset default has no timestep matching the timestep being written");
  double found = 0;
  readEntry(location, times, timestep, found);
  // Compares exactly, without a tolerance. A time computed as 0.1 + 0.2 doesn't match a stored
  // 0.3, so both datasets must be given the same double.
  if (found != time)
    fail("Sparse dataset default timestep time does not match the timestep being written");
}

void xft_read_sparse_default_values(Hdf5Id location, const XFT_SPARSE_INFO& info,
                                    std::int64_t timestep, std::int64_t offset,
                                    std::span<double> values) {
  // Stands before the test for a constant, so asking for no values is fine with any kind of
  // default.
  if (values.empty()) return;
  if (info.default_kind == SparseDefault::constant)
    fail("Sparse dataset default is not stored in a dataset");
  // A static default is the same at all times, so the timestep isn't used. `offset` counts from 0
  // and readSeries from 1.
  if (info.default_kind == SparseDefault::dataset)
    return readSeries(location, info.default_path, offset + 1, values);
  // The rows are timesteps, the columns places. Timestep 3 with offset 10 and room for 5 values
  // reads row 2, columns 10 to 14.
  xft_read_portion(
      xft_open_dataset(location, info.default_path + "/Values"),
      {{static_cast<Hdf5Size>(timestep - 1), static_cast<Hdf5Size>(offset)}, {1, values.size()}},
      values.data());
}

}  // namespace vortan::resultcast
