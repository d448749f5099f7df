// Files in netCDF's classic formats. The library trusts their headers: a long name overwrites its
// caller's memory, a wrong count takes all memory, and where a file was cut off it reads zeros.
#pragma once

#include <string>

namespace vortan {

// Throws a NetcdfError when the library mustn't get the file. Other formats are sound to it.
void checkClassicFile(const std::string& name);

}  // namespace vortan
