// The cells of a grid that a polygon covers: marks them and sets, adds or interpolates a value in
// each.
//
// Rows and columns count from 0 at the lower left, and arrays hold one row after the other. A cell
// stands for its upper right corner, ((column + 1) * dx, (row + 1) * dy) in the frame of the
// polygon; a caller that means cell centres gives the polygon relative to a point half a cell
// outside the grid's corner.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "common/geometry/polygon.h"

namespace vortan {

template <typename Real>
struct CellFrame {
  std::int64_t rows, columns;
  Real dx, dy;
  std::int64_t rowMargin = 0, columnMargin = 0;  // cells at the border that stay out

  std::size_t index(std::int64_t row, std::int64_t column) const {
    return static_cast<std::size_t>(row * columns + column);
  }
};

struct CellOperation {
  enum class Kind {
    none,
    integer,     // the value, rounded, into `ig`
    constant,    // the value into `rg`
    interpolate  // into `rg`, when the polygon is a triangle, from the values at its corners
  };
  Kind kind = Kind::none;
  float value = 0;
  bool add = false;  // to what the cell holds
  std::span<std::int32_t> ig{};
  std::span<float> rg{};
  std::span<const float> z{};
};

// The cells that a call looked at, ends included, and how many of them it found.
struct CellBox {
  std::int64_t firstRow = 0, lastRow = -1, firstColumn = 0, lastColumn = -1;
  std::int64_t count = 0;

  bool empty() const { return firstRow > lastRow || firstColumn > lastColumn; }
};

template <typename Real>
struct RowCrossing {
  std::int64_t row;
  Real position;  // in columns
};

// A cell is found when its point lies right of an odd number of sides, or on a side. `inside` holds
// 1 for each cell found since it was cleared; `work` is memory for the next calls.
template <typename Real>
CellBox grid_inside_polygon(const CellFrame<Real>& frame, const PolygonOf<Real>& polygon,
                            std::span<char> inside, std::vector<RowCrossing<Real>>& work,
                            bool clear, const CellOperation& operation);

// Marks every cell of which the polygon touches any part. `nodes` has one row and one column more
// than the grid and gets the corners of the cells found.
CellBox grid_touched_by_polygon(const CellFrame<float>& frame, const PolygonOf<float>& polygon,
                                std::span<char> inside, std::span<char> nodes, bool clear);

}  // namespace vortan
