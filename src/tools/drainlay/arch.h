// SWMM's ARCH sections: pipes given by their height and width or by the number of a standard size.
#pragma once

#include <string_view>
#include <vector>

#include "tools/drainlay/model.h"

namespace vortan::drainlay {

struct HeightWidthRow {
  double height, width, area;
};
std::vector<HeightWidthRow> archHeightWidthTable(const SWMM_XSECTION_TYPE& section, bool isMetric);

}  // namespace vortan::drainlay
