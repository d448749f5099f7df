// What drainlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::drainlay {

extern const std::string_view usageText;

}  // namespace vortan::drainlay
