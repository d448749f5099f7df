// SWMM's ARCH sections: pipes given by their height and width or by the number of a standard size.
#pragma once

#include <vector>

#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {

// The number of a standard size stands behind the height and width or, without a width, in place of
// the height. 0: it has none.
double archSizeCode(const SWMM_XSECTION_TYPE& section);
std::vector<SectionRow> archHeightWidthTable(const SWMM_XSECTION_TYPE& section, bool isMetric);

}  // namespace vortan::drainlay
