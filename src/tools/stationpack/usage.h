// What stationpack prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::stationpack {

extern const std::string_view usageText;

}  // namespace vortan::stationpack
