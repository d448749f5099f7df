/*
 * Creates XMDF files and dataset groups and appends timesteps to them. A timestep first gets room
 * in "Values", then its values, and last a row in "Mins", "Maxs" and "Times". The length of
 * "Times" decides where the next one goes, so values whose row was never added are overwritten by
 * the next timestep. The init functions add that row at once instead and leave the values to be
 * written in portions afterwards. "Active" has no times and counts its own rows.
 */
#include "library/resultcast/xmdf_writer.h"

#include <hdf5.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

constexpr Hdf5Size fewValues = 256;  // aren't worth compressing
// Limits the chunks of vectors and activity. A scalar timestep is one chunk, however long.
constexpr Hdf5Size mostInChunk = 1024;

XFTWRAPPER createDatasetGroup(Hdf5Id location, std::string_view path, std::string_view groupType,
                              const XmdfUnits& units, int compression) {
  // Without this an existing group would be opened again and new timesteps would follow its old
  // ones.
  if (xft_link_exists(location, path)) H5Ldelete(location, std::string(path).c_str(), H5P_DEFAULT);
  XFTWRAPPER group = xft_create_or_open_group(location, path, groupType);
  xft_write_string_attribute(group, "TimeUnits", units.times);
  xft_write_string_attribute(group, "DatasetUnits", units.values);
  xft_write_int_attribute(group, "DatasetCompression", compression);
  return group;
}

// Opens the dataset, or creates it, with so many entries along its first dimension.
XFTWRAPPER withSize(Hdf5Id group, std::string_view name, Hdf5Id fileType, const Hdf5Sizes& size,
                    const Hdf5Storage& storage) {
  // Type, chunks and compression are settled when the dataset is created. Later timesteps only
  // extend it, and their `storage` has no effect.
  if (!xft_link_exists(group, name))
    return xft_create_dataset(group, name, fileType, size, true, storage);
  XFTWRAPPER dataset = xft_open_dataset(group, name);
  xft_extend_dataset(dataset, size);
  return dataset;
}

// Counts nodes or cells, not the components of vectors: 255 are stored plain, 256 with the level
// in the attribute of the group.
int compressionOf(Hdf5Id group, Hdf5Size values) {
  const int level = xft_read_int_attribute(group, "DatasetCompression");
  return values < fewValues ? 0 : level;
}

// NaN doesn't count. Without any value the range is empty, the wrong way round.
template <typename ValueAt>
XmdfExtremes extremesOf(std::size_t count, ValueAt valueAt) {
  constexpr float largest = std::numeric_limits<float>::max();
  constexpr float infinite = std::numeric_limits<float>::infinity();
  // No entries at all give the greatest finite floats, but entries that are all NaN leave the
  // infinities below. Both have a minimum above the maximum.
  if (count == 0) return {largest, -largest};
  XmdfExtremes found{infinite, -infinite};
  for (std::size_t i = 0; i < count; ++i) {
    const float value = valueAt(i);
    // A comparison with NaN is false, so NaN replaces neither: NaN, 2 and -1 give -1 to 2.
    if (value < found.minimum) found.minimum = value;
    if (value > found.maximum) found.maximum = value;
  }
  return found;
}

// Returns the place of the next time, where "Values" then has room.
Hdf5Size makeRoom(Hdf5Id group, Hdf5Sizes size, const Hdf5Storage& storage) {
  if (xft_link_exists(group, "Mins") != xft_link_exists(group, "Maxs"))
    throw Hdf5Error{
        "HDF5 invalid for initialize scalar timestep. mins and maxs datasets inconsistent."};
  // Counts "Times" and not the rows of "Values", which may have one more from a timestep that
  // wasn't finished. With 4 times the place is 4 and "Values" gets 5 rows.
  const Hdf5Size place = xftEntryCount(group, "Times");
  size.insert(size.begin(), place + 1);
  withSize(group, "Values", H5T_NATIVE_FLOAT, size, storage);
  return place;
}

// From then on the time counts.
Hdf5Size addTime(Hdf5Id group, double time, const XmdfExtremes& extremes) {
  // The three series grow together, so that the same place in each belongs to one time. Call it
  // after makeRoom, which counts "Times" to find the place.
  const Hdf5Size place =
      xftAppendRows(group, {xftColumn("Mins", &extremes.minimum),
                            xftColumn("Maxs", &extremes.maximum), xftColumn("Times", &time)});
  xft_write_num_times(group, static_cast<std::int64_t>(place) + 1);
  return place;
}

// A chunk holds one whole timestep, so reading a time touches one chunk. HDF5 refuses a chunk
// dimension of 0, hence at least 1.
Hdf5Size makeScalarRoom(Hdf5Id group, Hdf5Size count) {
  return makeRoom(
      group, {count},
      {.chunk = {1, std::max<Hdf5Size>(count, 1)}, .compression = compressionOf(group, count)});
}

// The chunks span several times and a single component. 3000 nodes with 2 components give chunks
// of 2 times, 1024 nodes and 1 component, so each component is compressed by itself.
Hdf5Size makeVectorRoom(Hdf5Id group, Hdf5Size count, Hdf5Size components) {
  return makeRoom(group, {count, components},
                  {.chunk = {components, std::clamp(count, Hdf5Size{1}, mostInChunk), 1},
                   .compression = compressionOf(group, count)});
}

}  // namespace

XFTWRAPPER xft_create_file(const std::string& name, bool overwrite, std::string_view fileType,
                           float version) {
  // Without `overwrite` an existing file makes H5Fcreate fail, and that is thrown; with it the old
  // content is lost.
  const unsigned mode = overwrite ? H5F_ACC_TRUNC : H5F_ACC_EXCL;
  XFTWRAPPER file(H5Fcreate(name.c_str(), mode, H5P_DEFAULT, xmdfFileAccess()),
                  joined("Creating XMDF File: ", name));
  xft_write_string_dataset(file, "File Type", fileType);
  const XFTWRAPPER dataset =
      xft_create_dataset(file, "File Version", H5T_NATIVE_FLOAT, {1}, false, {});
  xft_write_portion(dataset, {{0}, {1}}, &version);
  return file;
}

void xft_flush_file(Hdf5Id file) {
  xft_hdf5_result(H5Fflush(file, H5F_SCOPE_GLOBAL), "Flushing XMDF file");
}

// Closing through release() hands its status on to be checked, so an error while closing is thrown
// here.
void xft_close_file(XFTWRAPPER& file) { xft_hdf5_result(file.release(), "Closing XMDF file"); }

// Returns the number that xft_create_file has put into the file, not the version of the HDF5
// library.
float xft_get_library_version(Hdf5Id file) {
  const std::vector<float> version = xft_read_dataset<float>(file, "File Version");
  if (version.size() != 1) throw Hdf5Error{"Version dataset has invalid size"};
  return version.front();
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
  // Written before addTime, so that the time counts only once its values are there.
  xft_write_scalar_values(group, place, 0, values);
  return addTime(group, time, extremesOf(values.size(), [&](std::size_t i) { return values[i]; }));
}

Hdf5Size xft_write_vector_timestep(Hdf5Id group, double time, Hdf5Size components,
                                   std::span<const float> values) {
  // Zero is tested first, as the remainder by zero is undefined.
  if (components == 0 || values.size() % components != 0)
    throw Hdf5Error{"Vector component count mismatch"};
  const Hdf5Size count = values.size() / components;
  const Hdf5Size place = makeVectorRoom(group, count, components);
  xft_write_vector_values(group, place, 0, components, values);
  // The range of a vector dataset is that of the lengths: (3, 4) counts as 5. The components of a
  // node lie side by side, so with 2 of them node 1 has the floats 2 and 3.
  const auto magnitude = [&](std::size_t i) {
    float sum = 0;
    for (const float value : values.subspan(i * components, components)) sum += value * value;
    return std::sqrt(sum);
  };
  return addTime(group, time, extremesOf(count, magnitude));
}

// Neither takes a time nor looks at "Times". Call it once for each timestep, in the same order, to
// keep the rows of both in step.
Hdf5Size xft_write_activity_timestep(Hdf5Id group, std::span<const std::uint8_t> active) {
  const Hdf5Size place = xft_init_activity_timestep(group, active.size());
  xft_write_activity_values(group, place, 0, active);
  return place;
}

// The time counts before any value is written. The caller gives the range, or sets it later with
// xft_set_timestep_mins_maxs, and passes the returned place to xft_write_scalar_values.
Hdf5Size xft_init_scalar_timestep(Hdf5Id group, double time, Hdf5Size values,
                                  const XmdfExtremes& extremes) {
  makeScalarRoom(group, values);
  return addTime(group, time, extremes);
}

Hdf5Size xft_init_vector_timestep(Hdf5Id group, double time, Hdf5Size values, Hdf5Size components,
                                  const XmdfExtremes& extremes) {
  makeVectorRoom(group, values, components);
  return addTime(group, time, extremes);
}

Hdf5Size xft_init_activity_timestep(Hdf5Id group, Hdf5Size cells) {
  // The new row counts as soon as there is room for it, so a second call adds another row, even if
  // the first was never filled.
  const Hdf5Size place = xftEntryCount(group, "Active");
  withSize(group, "Active", H5T_STD_U8LE, {place + 1, cells},
           {.chunk = {1, std::clamp(cells, Hdf5Size{1}, mostInChunk)},
            .compression = compressionOf(group, cells),
            .fewBitsForInts = true});
  return place;
}

// Writes a part of a time that has room already; `time` and `first` count from 0. 5000 values can
// come as 3000 with `first` 0, then 2000 with `first` 3000.
void xft_write_scalar_values(Hdf5Id group, Hdf5Size time, Hdf5Size first,
                             std::span<const float> values) {
  xft_write_portion(xft_open_dataset(group, "Values"), {{time, first}, {1, values.size()}},
                    values.data());
}

// `first` counts nodes, not floats, and the values must be whole nodes: 6 floats with 2 components
// fill 3 nodes. `components` must not be 0.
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

// Replaces the range of a time that has been added, for callers who know it only after the last
// portion. "Values" isn't read to check it.
void xft_set_timestep_mins_maxs(Hdf5Id group, Hdf5Size time, float minimum, float maximum) {
  xft_write_portion(xft_open_dataset(group, "Mins"), {{time}, {1}}, &minimum);
  xft_write_portion(xft_open_dataset(group, "Maxs"), {{time}, {1}}, &maximum);
}

void xft_write_reftime(Hdf5Id group, double time) {
  xft_write_real8_attribute(group, "Reftime", time);
}

}  // namespace vortan::resultcast
