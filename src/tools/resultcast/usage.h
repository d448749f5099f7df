// What resultcast prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::resultcast {

extern const std::string_view usageText;

}  // namespace vortan::resultcast
