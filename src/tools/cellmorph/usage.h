// What cellmorph says about itself when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::cellmorph {

extern const std::string_view usageText;

}  // namespace vortan::cellmorph
