// The shapes of SWMM's cross-sections, and the channels that conduits of each become.
#pragma once

#include <string_view>

#include "tools/drainlay/model.h"

namespace vortan::drainlay {

// How the model knows the channel's section.
enum class SectionForm {
  sizes,      // from the network layer
  transect,   // from the table of a transect
  openTable,  // from a table of two widths, which is made here
  arch,       // from tables of heights and widths, which are made here
  rectTriangular,
  none
};

struct Shape {
  using Size = double SWMM_XSECTION_TYPE::*;

  std::string_view name;
  int sizes;              // how many of geom1 to geom4 are its numbers
  std::string_view type;  // of the channel
  SectionForm form;
  Size width = nullptr, height = nullptr;  // as the network layer has them

  bool isIrregular() const { return form == SectionForm::transect; }
};

// In any letter case. A shape that isn't converted has the type "?".
const Shape& shapeNamed(std::string_view name);

}  // namespace vortan::drainlay
