// XMDF files written (tools/resultcast/xmdf/xmdf.h tells what they hold and reads them).
//
// Failures are thrown as Hdf5Error.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "tools/resultcast/xmdf/xmdf.h"

namespace vortan::resultcast {

// The name of an output that must be whole before it takes the place of another file comes from
// OutputFile::writeName().
XFTWRAPPER xft_create_file(const std::string& name, bool overwrite,
                           std::string_view fileType = "Xmdf", float version = 2.1F);
void xft_flush_file(Hdf5Id file);
// Reports what couldn't be written, which the handle's end doesn't.
void xft_close_file(XFTWRAPPER& file);
float xft_get_library_version(Hdf5Id file);

XFTWRAPPER xft_create_generic_group(Hdf5Id location, std::string_view path);
// New dataset groups, which replace what has their name. Compression is a level from 1 to 9, or
// less for none.
struct XmdfUnits {
  std::string_view values = "m";
  std::string_view times = "Hours";
};
XFTWRAPPER xft_create_scalar_dataset(Hdf5Id location, std::string_view path, const XmdfUnits& units,
                                     int compression);
XFTWRAPPER xft_create_vector_dataset(Hdf5Id location, std::string_view path, const XmdfUnits& units,
                                     int compression);

// Each appends one time and returns its place. Cells have a series of times of their own. A time
// counts when all of it was written: what an append left behind that failed is written again.
Hdf5Size xft_write_scalar_timestep(Hdf5Id group, double time, std::span<const float> values);
Hdf5Size xft_write_vector_timestep(Hdf5Id group, double time, Hdf5Size components,
                                   std::span<const float> values);
Hdf5Size xft_write_activity_timestep(Hdf5Id group, std::span<const std::uint8_t> active);

// The same for values that come in several runs: room for a time first, then the runs.
struct XmdfExtremes {
  float minimum, maximum;
};
Hdf5Size xft_init_scalar_timestep(Hdf5Id group, double time, Hdf5Size values,
                                  const XmdfExtremes& extremes);
Hdf5Size xft_init_vector_timestep(Hdf5Id group, double time, Hdf5Size values, Hdf5Size components,
                                  const XmdfExtremes& extremes);
Hdf5Size xft_init_activity_timestep(Hdf5Id group, Hdf5Size cells);
void xft_write_scalar_values(Hdf5Id group, Hdf5Size time, Hdf5Size first,
                             std::span<const float> values);
void xft_write_vector_values(Hdf5Id group, Hdf5Size time, Hdf5Size first, Hdf5Size components,
                             std::span<const float> values);
void xft_write_activity_values(Hdf5Id group, Hdf5Size time, Hdf5Size first,
                               std::span<const std::uint8_t> active);

void xft_set_timestep_mins_maxs(Hdf5Id group, Hdf5Size time, float minimum, float maximum);
void xft_write_reftime(Hdf5Id group, double time);

}  // namespace vortan::resultcast
