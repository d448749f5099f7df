#include "tools/drainlay/usage.h"

namespace vortan::drainlay {

const std::string_view usageText = R"usage(
This development utility converts an EPA swmm file to GIS files.

   Syntax is:
      drainlay -mif SWMM.inp
      drainlay -shp SWMM.inp

)usage";

}  // namespace vortan::drainlay
