// The shapes of SWMM's cross-sections, and the channels that conduits of each become.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "tools/drainlay/model.h"

namespace vortan::drainlay {

// How the model knows the channel's section.
enum class SectionForm {
  sizes,     // from the network layer
  transect,  // from the table of a transect
  open,      // from a table of heights and widths, which is made here
  closed,    // the same of a closed conduit
  none
};

using SectionRow = std::array<double, 3>;  // of a table: height, width, and area where it is known

struct Shape {
  using Size = double SWMM_XSECTION_TYPE::*;
  using MakeTable = std::vector<SectionRow> (*)(const SWMM_XSECTION_TYPE& section, bool isMetric);

  std::string_view name;
  int sizes;              // how many of geom1 to geom4 are its numbers
  int neededSizes;        // how many of these are above 0, from the first on
  std::string_view type;  // of the channel
  SectionForm form;
  MakeTable table = nullptr;
  Size width = nullptr, height = nullptr;  // as the network layer has them

  bool isIrregular() const { return form == SectionForm::transect; }
  bool isRound() const { return type == "C"; }
};

// In any letter case. A shape that isn't converted has the type "?".
const Shape& shapeNamed(std::string_view name);
bool hasSize(const SWMM_XSECTION_TYPE& section);

}  // namespace vortan::drainlay
