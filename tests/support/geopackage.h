// Whether a GeoPackage is as the standard wants it.
#pragma once

#include <string>

namespace vortan::test {

// What the public checks of the format say: nothing when all is well.
std::string complaints(const std::string& file);

}  // namespace vortan::test
