// The first attribute of GIS objects, given to the cells that they touch: of a region those whose
// centres lie inside, of a line those that gridline_5 finds, of a point the one that holds it.
#pragma once

#include <cstdint>
#include <span>

#include "common/gis/layer.h"

namespace vortan {

// A regular grid that may be turned about its origin. Its cells stand row by row in memory, the
// first row along its lower side.
struct CellGrid {
  Point origin{};   // the corner of the first cell
  float angle = 0;  // of the rows, in radians
  double dx = 1, dy = 1;
  std::int64_t rows = 0, columns = 0;
};

// Where the values go. Those of whole numbers take the nearest one.
struct CellTargets {
  std::span<std::int32_t> whole{};  // or
  std::span<float> real{};          // or the sides of the cells:
  std::span<float> upperSides{}, rightSides{};
  bool addsToSides = false;  // the value, or half of it:
  bool isShared = false;     // neighbours that a line passes both give to the side between them
};

// All objects of an input from where it stands; the result is how many cells or sides were set.
// A value that can't be read ends the run.
std::int64_t gisValuesToCells(int gisID, const CellGrid& grid, const CellTargets& targets);
std::int64_t gisObjectValuesToCells(const GIS_OBJECT_TYPE& object, const GisRecord& record,
                                    const CellGrid& grid, const CellTargets& targets);

}  // namespace vortan
