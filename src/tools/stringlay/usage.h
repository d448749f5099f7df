// What stringlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::stringlay {

extern const std::string_view usageText;

}  // namespace vortan::stringlay
