// Cells of a grid replaced by others.
#pragma once

#include <cstdint>
#include <span>

#include "grid/cell_values.h"
#include "grid/grid.h"

namespace vortan {

// Cells of the window that lie less than 0.0001 from the value take the replacement.
void gridReplaceValue(Grid& grid, const GridWindow& window, float value, float replacement);

// Fills the cells whose mask is 1 from a grid that is turned about its lower-left corner, by
// degrees counter-clockwise. Values between cell centres are bilinear; beside a cell without data
// and along the border the nearest cell counts alone. Outside the source there is no data.
void gridSampleRotated(Grid& target, std::span<const std::uint8_t> mask, const Grid& source,
                       double angle);

}  // namespace vortan
