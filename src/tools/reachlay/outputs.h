// What becomes of the cross-sections: five layers, and a table for each section. They lie beside
// the .sdf file and are named after it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "tools/reachlay/profile.h"

namespace vortan::reachlay {

// The extension chooses the format of the layers: ".shp" or ".mif".
void writeSections(const std::string& input, std::string_view extension,
                   const std::vector<Profile>& profiles);
// A layer without objects.
void writeStreams(const std::string& input, std::string_view extension);

}  // namespace vortan::reachlay
