#include "tools/resultcast/xmdf/xmdf.h"

#include <hdf5.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

constexpr Hdf5Size fewValues = 256;  // aren't worth compressing
constexpr Hdf5Size mostInChunk = 1024;

// Files close whatever is still open in them.
XFTWRAPPER fileAccess() {
  XFTWRAPPER access(H5Pcreate(H5P_FILE_ACCESS), "Access properties");
  xft_hdf5_result(H5Pset_fclose_degree(access, H5F_CLOSE_STRONG), "Access properties");
  return access;
}

XFTWRAPPER createDatasetGroup(Hdf5Id location, std::string_view path, std::string_view groupType,
                              const XmdfUnits& units, int compression) {
  if (xft_link_exists(location, path)) H5Ldelete(location, std::string(path).c_str(), H5P_DEFAULT);
  XFTWRAPPER group = xft_create_or_open_group(location, path, groupType);
  xft_write_string_attribute(group, "TimeUnits", units.times);
  xft_write_string_attribute(group, "DatasetUnits", units.values);
  xft_write_int_attribute(group, "DatasetCompression", compression);
  return group;
}

bool isWithin(const XmdfRun& run, Hdf5Size count) {
  return run.first <= count && run.count <= count - run.first;
}

// How many entries the dataset has along its first dimension; 0 when it isn't there.
Hdf5Size lengthOf(Hdf5Id group, std::string_view name) {
  if (!xft_link_exists(group, name)) return 0;
  return xft_dataset_size(xft_open_dataset(group, name)).front();
}

// Opens the dataset, or creates it, with an entry at this place of the first dimension.
XFTWRAPPER withRoom(Hdf5Id group, std::string_view name, Hdf5Id fileType, Hdf5Size place,
                    const Hdf5Sizes& others, const Hdf5Storage& storage) {
  if (!xft_link_exists(group, name)) {
    Hdf5Sizes size{place + 1};
    size.insert(size.end(), others.begin(), others.end());
    return xft_create_dataset(group, name, fileType, size, true, storage);
  }
  XFTWRAPPER dataset = xft_open_dataset(group, name);
  const Hdf5Size length = xft_dataset_size(dataset).front();
  xft_extend_dataset(dataset, others, length > place ? 0 : place + 1 - length);
  return dataset;
}

int compressionOf(Hdf5Id group, Hdf5Size values) {
  const int level = xft_read_int_attribute(group, "DatasetCompression");
  return values < fewValues ? 0 : level;
}

// NaN doesn't count. Without any value the range is empty, the wrong way round.
template <typename ValueAt>
XmdfExtremes extremesOf(std::size_t count, ValueAt valueAt) {
  constexpr float largest = std::numeric_limits<float>::max();
  constexpr float infinite = std::numeric_limits<float>::infinity();
  if (count == 0) return {largest, -largest};
  XmdfExtremes found{infinite, -infinite};
  for (std::size_t i = 0; i < count; ++i) {
    const float value = valueAt(i);
    if (value < found.minimum) found.minimum = value;
    if (value > found.maximum) found.maximum = value;
  }
  return found;
}

// Returns the place of the next time, where "Values" then has room.
Hdf5Size makeRoom(Hdf5Id group, const Hdf5Sizes& valueSize, const Hdf5Storage& storage) {
  if (xft_link_exists(group, "Mins") != xft_link_exists(group, "Maxs"))
    throw Hdf5Error{
        "HDF5 invalid for initialize scalar timestep. mins and maxs datasets inconsistent."};
  const Hdf5Size place = lengthOf(group, "Times");
  withRoom(group, "Values", H5T_NATIVE_FLOAT, place, valueSize, storage);
  return place;
}

// From then on the time counts.
Hdf5Size addTime(Hdf5Id group, Hdf5Size place, double time, const XmdfExtremes& extremes) {
  const auto write = [&](std::string_view name, Hdf5Id fileType, const auto& value) {
    xft_write_portion(withRoom(group, name, fileType, place, {}, {.chunk = {10}}), {{place}, {1}},
                      &value);
  };
  write("Mins", H5T_NATIVE_FLOAT, extremes.minimum);
  write("Maxs", H5T_NATIVE_FLOAT, extremes.maximum);
  write("Times", H5T_NATIVE_DOUBLE, time);
  xft_write_num_times(group, static_cast<std::int64_t>(place) + 1);
  return place;
}

Hdf5Size makeScalarRoom(Hdf5Id group, Hdf5Size count) {
  return makeRoom(
      group, {count},
      {.chunk = {1, std::max<Hdf5Size>(count, 1)}, .compression = compressionOf(group, count)});
}

Hdf5Size makeVectorRoom(Hdf5Id group, Hdf5Size count, Hdf5Size components) {
  return makeRoom(group, {count, components},
                  {.chunk = {components, std::clamp(count, Hdf5Size{1}, mostInChunk), 1},
                   .compression = compressionOf(group, count)});
}

}  // namespace

XFTWRAPPER xft_create_file(const std::string& name, bool overwrite, std::string_view fileType,
                           float version) {
  const unsigned mode = overwrite ? H5F_ACC_TRUNC : H5F_ACC_EXCL;
  XFTWRAPPER file(H5Fcreate(name.c_str(), mode, H5P_DEFAULT, fileAccess()),
                  joined("Creating XMDF File: ", name));
  xft_write_string_dataset(file, "File Type", fileType);
  const XFTWRAPPER dataset =
      xft_create_dataset(file, "File Version", H5T_NATIVE_FLOAT, {1}, false, {});
  xft_write_portion(dataset, {{0}, {1}}, &version);
  return file;
}

XFTWRAPPER xft_open_file(const std::string& name, bool readOnly) {
  return {H5Fopen(name.c_str(), readOnly ? H5F_ACC_RDONLY : H5F_ACC_RDWR, fileAccess()),
          joined("Opening XMDF File: ", name)};
}

void xft_flush_file(Hdf5Id file) {
  xft_hdf5_result(H5Fflush(file, H5F_SCOPE_GLOBAL), "Flushing XMDF file");
}

void xft_close_file(XFTWRAPPER& file) { xft_hdf5_result(file.release(), "Closing XMDF file"); }

float xft_get_library_version(Hdf5Id file) {
  const std::vector<float> version = xft_read_dataset<float>(file, "File Version");
  if (version.size() != 1) throw Hdf5Error{"Version dataset has invalid size"};
  return version.front();
}

XMDF_DATASET::XMDF_DATASET(Hdf5Id file, std::string_view path)
    : group_(xft_open_group(file, path)),
      values_(xft_open_dataset_for_steps(group_, "Values")),
      valueSize_(xft_dataset_size(values_)),
      times_(xft_read_dataset<double>(group_, "Times")) {
  if (valueSize_.size() != 2 && valueSize_.size() != 3)
    throw Hdf5Error{"Unable to determine number of values for dataset"};
  if (valueSize_[0] < times_.size()) throw Hdf5Error{"Times array size mismatch"};
  if (!xft_link_exists(group_, "Active")) return;
  active_ = xft_open_dataset_for_steps(group_, "Active");
  activeSize_ = xft_dataset_size(active_);
  if (activeSize_.size() != 2)
    throw Hdf5Error{"Error trying to read a non 2D dataset as a 2D dataset"};
}

std::string XMDF_DATASET::timeUnits() const {
  if (!xft_attribute_exists(group_, "TimeUnits")) return "";
  return xft_read_string_attribute(group_, "TimeUnits");
}

void XMDF_DATASET::readValues(XmdfRun times, XmdfRun values, std::span<float> out) const {
  const std::string_view kind = valueSize_.size() == 3 ? "Vector" : "Scalar";
  if (out.size() != times.count * values.count * componentCount())
    throw Hdf5Error{joined(kind, " values array size mismatch")};
  if (!isWithin(times, valueSize_[0]))
    throw Hdf5Error{joined(kind, " timestep index out of range")};
  if (!isWithin(values, valueSize_[1]))
    throw Hdf5Error{joined(kind, " values portion request out of range")};
  Hdf5Block block{{times.first, values.first}, {times.count, values.count}};
  if (valueSize_.size() == 3) {
    block.offset.push_back(0);
    block.count.push_back(valueSize_[2]);
  }
  xft_read_portion(values_, block, out.data());
}

void XMDF_DATASET::readActive(XmdfRun times, XmdfRun cells, std::span<std::uint8_t> out) const {
  if (out.size() != times.count * cells.count) throw Hdf5Error{"Activity array size mismatch"};
  if (activeSize_.empty() || !isWithin(times, activeSize_[0]) || !isWithin(cells, activeSize_[1]))
    throw Hdf5Error{"Activity timestep request out of range"};
  xft_read_portion(active_, {{times.first, cells.first}, {times.count, cells.count}}, out.data());
}

void XMDF_DATASET::readSelected(std::span<const std::int32_t> nodes, XmdfRun times,
                                std::span<float> out) const {
  if (out.size() != nodes.size() * times.count)
    throw Hdf5Error{"Invalid selected scalar array dimensions or timestep range"};
  // Neighbours in the file, each read once, and then put into the order that was asked for.
  std::vector<std::int32_t> sorted(nodes.begin(), nodes.end());
  std::ranges::sort(sorted);
  sorted.erase(std::ranges::unique(sorted).begin(), sorted.end());
  if (sorted.empty() || times.count == 0) return;
  if (valueSize_.size() != 2 || sorted.front() < 0 ||
      static_cast<Hdf5Size>(sorted.back()) >= valueCount() || !isWithin(times, valueSize_[0]))
    throw Hdf5Error{"Selected scalar face indices or times are out of range"};

  Hdf5Sizes points;
  for (Hdf5Size time = times.first; time < times.first + times.count; ++time)
    for (const std::int32_t node : sorted) {
      points.push_back(time);
      points.push_back(static_cast<Hdf5Size>(node));
    }
  const Hdf5Size count = points.size() / 2;
  const XFTWRAPPER inFile(H5Dget_space(values_), "Get selected scalar dataspace");
  xft_hdf5_result(H5Sselect_elements(inFile, H5S_SELECT_SET, count, points.data()),
                  "Select contributing scalar faces and times");
  const XFTWRAPPER inMemory(H5Screate_simple(1, &count, nullptr),
                            "Create selected scalar memory dataspace");
  std::vector<float> read(count);
  xft_hdf5_result(H5Dread(values_, H5T_NATIVE_FLOAT, inMemory, inFile, H5P_DEFAULT, read.data()),
                  "Read contributing scalar faces and times");
  for (std::size_t i = 0; i < out.size(); ++i) {
    const auto place = std::ranges::lower_bound(sorted, nodes[i % nodes.size()]) - sorted.begin();
    out[i] = read[i / nodes.size() * sorted.size() + static_cast<std::size_t>(place)];
  }
}

std::vector<float> XMDF_DATASET::extremes(std::string_view name) const {
  return xft_read_dataset<float>(group_, name);
}

XFTWRAPPER xft_create_generic_group(Hdf5Id location, std::string_view path) {
  return xft_create_or_open_group(location, path, "Generic");
}

XFTWRAPPER xft_create_scalar_dataset(Hdf5Id location, std::string_view path, const XmdfUnits& units,
                                     int compression) {
  return createDatasetGroup(location, path, xmdfScalar, units, compression);
}

XFTWRAPPER xft_create_vector_dataset(Hdf5Id location, std::string_view path, const XmdfUnits& units,
                                     int compression) {
  return createDatasetGroup(location, path, xmdfVector, units, compression);
}

Hdf5Size xft_write_scalar_timestep(Hdf5Id group, double time, std::span<const float> values) {
  const Hdf5Size place = makeScalarRoom(group, values.size());
  xft_write_scalar_values(group, place, 0, values);
  return addTime(group, place, time,
                 extremesOf(values.size(), [&](std::size_t i) { return values[i]; }));
}

Hdf5Size xft_write_vector_timestep(Hdf5Id group, double time, Hdf5Size components,
                                   std::span<const float> values) {
  if (components == 0 || values.size() % components != 0)
    throw Hdf5Error{"Vector component count mismatch"};
  const Hdf5Size count = values.size() / components;
  const Hdf5Size place = makeVectorRoom(group, count, components);
  xft_write_vector_values(group, place, 0, components, values);
  const auto magnitude = [&](std::size_t i) {
    float sum = 0;
    for (const float value : values.subspan(i * components, components)) sum += value * value;
    return std::sqrt(sum);
  };
  return addTime(group, place, time, extremesOf(count, magnitude));
}

Hdf5Size xft_write_activity_timestep(Hdf5Id group, std::span<const std::uint8_t> active) {
  const Hdf5Size place = xft_init_activity_timestep(group, active.size());
  xft_write_activity_values(group, place, 0, active);
  return place;
}

Hdf5Size xft_init_scalar_timestep(Hdf5Id group, double time, Hdf5Size values,
                                  const XmdfExtremes& extremes) {
  return addTime(group, makeScalarRoom(group, values), time, extremes);
}

Hdf5Size xft_init_vector_timestep(Hdf5Id group, double time, Hdf5Size values, Hdf5Size components,
                                  const XmdfExtremes& extremes) {
  return addTime(group, makeVectorRoom(group, values, components), time, extremes);
}

Hdf5Size xft_init_activity_timestep(Hdf5Id group, Hdf5Size cells) {
  const Hdf5Size place = lengthOf(group, "Active");
  withRoom(group, "Active", H5T_STD_U8LE, place, {cells},
           {.chunk = {1, std::clamp(cells, Hdf5Size{1}, mostInChunk)},
            .compression = compressionOf(group, cells),
            .fewBitsForInts = true});
  return place;
}

void xft_write_scalar_values(Hdf5Id group, Hdf5Size time, Hdf5Size first,
                             std::span<const float> values) {
  xft_write_portion(xft_open_dataset(group, "Values"), {{time, first}, {1, values.size()}},
                    values.data());
}

void xft_write_vector_values(Hdf5Id group, Hdf5Size time, Hdf5Size first, Hdf5Size components,
                             std::span<const float> values) {
  xft_write_portion(xft_open_dataset(group, "Values"),
                    {{time, first, 0}, {1, values.size() / components, components}}, values.data());
}

void xft_write_activity_values(Hdf5Id group, Hdf5Size time, Hdf5Size first,
                               std::span<const std::uint8_t> active) {
  xft_write_portion(xft_open_dataset(group, "Active"), {{time, first}, {1, active.size()}},
                    active.data());
}

void xft_set_timestep_mins_maxs(Hdf5Id group, Hdf5Size time, float minimum, float maximum) {
  xft_write_portion(xft_open_dataset(group, "Mins"), {{time}, {1}}, &minimum);
  xft_write_portion(xft_open_dataset(group, "Maxs"), {{time}, {1}}, &maximum);
}

void xft_write_reftime(Hdf5Id group, double time) {
  xft_write_real8_attribute(group, "Reftime", time);
}

}  // namespace vortan::resultcast
