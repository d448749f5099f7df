// What facetmill prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::facetmill {

extern const std::string_view usageText;

}  // namespace vortan::facetmill
