// What reachlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::reachlay {

extern const std::string_view usageText;

}  // namespace vortan::reachlay
