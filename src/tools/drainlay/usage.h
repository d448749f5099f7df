// What drainlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::drainlay {

inline constexpr std::string_view usageText = R"usage(
This development utility converts an EPA swmm file to GIS files.

   Syntax is:
      drainlay -mif SWMM.inp
      drainlay -shp SWMM.inp

)usage";

}  // namespace vortan::drainlay
