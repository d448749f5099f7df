/*
 * Paints the first attribute of GIS objects into arrays of cells or of cell sides. Each object has
 * its value checked and its points brought into the grid's own coordinates; a CellPainter made for
 * that object then writes and counts. Regions go through setRegion, lines and points through
 * setCell. The painter's count feeds both the printed report and the result.
 */
#include "library/gis/values_to_cells.h"

#include <cmath>
#include <limits>
#include <optional>

#include "common/files/run.h"
#include "common/geometry/polygon_cells.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "library/geometry/line_cells.h"
#include "library/geometry/measures.h"

namespace vortan {
namespace {

// Keeps references to the grid and the targets, so both must outlive it. A target that isn't empty
// needs rows * columns values, since find checks the cell but not the length of the span.
class CellPainter {
 public:
  // The value is cast to a whole number just when a whole target asks for it, as casting a double
  // beyond the int32 range is undefined. real_ must stay declared before side_, which is computed
  // from it. With shared sides 5 becomes 2.5, and two neighbours add up to 5 again.
  CellPainter(const CellGrid& grid, const CellTargets& targets, double value)
      : grid_(grid),
        targets_(targets),
        whole_(static_cast<std::int32_t>(targets.whole.empty() ? 0 : std::round(value))),
        real_(static_cast<float>(value)),
        side_(targets.addsToSides && targets.isShared ? real_ / 2 : real_) {}

  bool setsSides() const { return !targets_.upperSides.empty() || !targets_.rightSides.empty(); }
  std::int64_t count() const { return count_; }
  std::string valueText() const {
    return targets_.whole.empty() ? strFromReal(real_) : strFromInt(whole_);
  }

  void setCell(Cell cell) {
    set(targets_.whole, cell, whole_);
    set(targets_.real, cell, real_);
    setSide(targets_.upperSides, cell);
    // The lower side of cell (2, 3) is the upper side of (1, 3), its left side the right side of
    // (2, 2). In row 0 or column 0 there is no such entry, and find drops it.
    setSide(targets_.upperSides, {cell.row - 1, cell.column});
    setSide(targets_.rightSides, cell);
    setSide(targets_.rightSides, {cell.row, cell.column - 1});
  }
  void setRegion(const Polygon& region) {
    // With dy = 10 a shift of 5 moves the centre of row 0 from 5 to 10, the height of its upper
    // side.
    const auto visit = [&](Point shift, auto setOne) {
      CellFinder cells({shift, grid_.dx, grid_.dy, grid_.rows, grid_.columns});
      for (const CellRun& run : cells.grid_inside_polygon(region))
        for (std::int64_t column = run.firstColumn; column <= run.lastColumn; ++column)
          setOne(Cell{run.row, column});
    };
    if (!setsSides()) return visit({0, 0}, [&](Cell cell) { setCell(cell); });
    // The middle of a side is the centre of a cell half-way to the next.
    visit({0, grid_.dy / 2}, [&](Cell cell) { setSide(targets_.upperSides, cell); });
    visit({grid_.dx / 2, 0}, [&](Cell cell) { setSide(targets_.rightSides, cell); });
  }

 private:
  template <typename Value>
  Value* find(std::span<Value> values, Cell cell) {
    if (values.empty() || cell.row < 0 || cell.row >= grid_.rows || cell.column < 0 ||
        cell.column >= grid_.columns)
      return nullptr;
    // Counts writes, so a side reached from both its cells counts twice.
    ++count_;
    return &values[static_cast<std::size_t>(cell.row * grid_.columns + cell.column)];
  }
  template <typename Value>
  void set(std::span<Value> values, Cell cell, Value value) {
    if (Value* found = find(values, cell)) *found = value;
  }
  void setSide(std::span<float> values, Cell cell) {
    if (float* found = find(values, cell)) *found = targets_.addsToSides ? *found + side_ : side_;
  }

  const CellGrid& grid_;
  const CellTargets& targets_;
  std::int32_t whole_;
  float real_, side_;
  std::int64_t count_ = 0;
};

void report(const GIS_OBJECT_TYPE& object, const CellPainter& painter) {
  const bool isRegion = object.kind == GisKind::region;
  std::string line = joined("...GIS ", gisKindName(object.kind), " (");
  appendFixed(line, static_cast<std::int64_t>(gisVertexCount(object)), 6);
  line += " vertices";
  if (isRegion) {
    line += " /";
    appendFixed(line, static_cast<std::int64_t>(object.partCount()), 3);
    line += " polygons";
  }
  line += joined(isRegion ? ") assigned " : ") assigned a value of ", painter.valueText(), " to");
  appendFixed(line, painter.count(), 6);
  printLine(line, painter.setsSides() ? " points" : " cells");
}

}  // namespace

std::int64_t gisObjectValuesToCells(const GIS_OBJECT_TYPE& object, const GisRecord& record,
                                    const CellGrid& grid, const CellTargets& targets) {
  // Tested before the value is read, so that an ignored object can't end the run by a bad
  // attribute.
  if (gisLetter(object.kind) == ' ' || object.kind == GisKind::text) {
    msgWrite(1, "WARNING 2073 - Object ignored.  Only Points, Lines, Polylines & Regions used.",
             joined("GIS Object = ", gisKindName(object.kind)));
    return 0;
  }
  const std::optional<double> value = record[0].real();
  constexpr double most = std::numeric_limits<std::int32_t>::max();
  // Negated so that NaN is refused too. Real targets alone need no range test.
  if (!value || (!targets.whole.empty() && !(std::abs(*value) <= most)))
    failRun("ERROR 2148 - Reading attribute data from data line below.",
            joined("Data Line = ", recordLine(record)));
  // Moved to the origin and turned back by the grid's angle, the points can be compared with cells
  // parallel to the axes.
  std::vector<Point> points;
  for (const Point p : object.points)
    points.push_back(
        rotate_translate_point({p.x - grid.origin.x, p.y - grid.origin.y}, {}, -grid.angle));

  CellPainter painter(grid, targets, *value);
  const CellSize size{grid.dx, grid.dy};
  if (object.kind == GisKind::region) {
    painter.setRegion({points, object.partStarts});
  } else if (gisIsLine(object.kind)) {
    // Starting at the second point keeps the end of one part from being joined to the start of the
    // next; a part of one point sets nothing.
    for (std::size_t part = 0; part < object.partCount(); ++part)
      for (std::size_t i = object.partBegin(part) + 1; i < object.partEnd(part); ++i)
        for (const Cell cell : gridline_5(points[i - 1], points[i], size)) painter.setCell(cell);
  } else {
    for (const Point point : points) painter.setCell(cellOf(point, size));
  }
  report(object, painter);
  return painter.count();
}

std::int64_t gisValuesToCells(int gisID, const CellGrid& grid, const CellTargets& targets) {
  GIS_OBJECT_TYPE object;
  GisRecord record;
  std::int64_t count = 0;
  while (gisNextObject(gisID, object, record))
    count += gisObjectValuesToCells(object, record, grid, targets);
  return count;
}

}  // namespace vortan
