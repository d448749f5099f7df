// A grid in memory: its header, its cells and the rules that tie cells to points.
//
// Rows and columns count from 0, the southern row and the western column first, so a row lies in
// one piece: cell (row, column) is values[row * columns + column]. Cell (0, 0) has its lower-left
// corner at (xll, yll). Cells without data hold noValue, whatever their file says.
#pragma once

#include <cstdint>
#include <limits>
#include <span>
#include <string>
#include <vector>

#include "common/gis/layer.h"
#include "host/memory.h"

namespace vortan {

// A cell without data. Arithmetic carries it by itself, but it equals nothing, itself included: ask
// hasValue before you compare, sort, round or print.
constexpr float noValue = std::numeric_limits<float>::quiet_NaN();
constexpr bool hasValue(float value) { return value == value; }

// Where on the earth a grid lies: as layers have it or, from a GeoTIFF, its three tags as they were
// read. They go into other GeoTIFFs as they are; where text is needed, the grid layer (layers.h)
// has them translated.
struct GridProjection : GisProjection {
  struct GeoKeys {
    std::vector<std::uint16_t> directory{};
    std::vector<double> numbers{};
    std::string texts{};
    bool operator==(const GeoKeys&) const = default;
  };
  GeoKeys geoKeys{};

  bool empty() const { return GisProjection::empty() && geoKeys.directory.empty(); }
  bool operator==(const GridProjection&) const = default;
};

struct GridHeader {
  std::int64_t rows = 0;
  std::int64_t columns = 0;
  double xll = -99999.0;
  double yll = -99999.0;
  double dx = 0.0;
  double dy = 0.0;
  double noData = -999.0;    // in files
  bool keepsNoData = false;  // though valid cells may have it, too: somebody asked for it
  GridProjection projection{};

  std::int64_t cellCount() const { return rows * columns; }
};

using GridCells = UnsetVector<float>;

struct Grid : GridHeader {
  std::string name;  // as it was opened
  GridCells values;

  Grid() = default;
  // Every cell holds `value`.
  Grid(const GridHeader& header, float value)
      : GridHeader(header), values(static_cast<std::size_t>(header.cellCount()), value) {}

  std::span<float> row(std::int64_t row) { return {values.data() + row * columns, width()}; }
  std::span<const float> row(std::int64_t row) const {
    return {values.data() + row * columns, width()};
  }
  float at(std::int64_t row, std::int64_t column) const {
    return values[static_cast<std::size_t>(row * columns + column)];
  }
  float& at(std::int64_t row, std::int64_t column) {
    return values[static_cast<std::size_t>(row * columns + column)];
  }

 private:
  std::size_t width() const { return static_cast<std::size_t>(columns); }
};

// But for the rounding of numbers in files.
bool hasSquareCells(const GridHeader& grid);

// Between the cells of a file and those in memory: makes noValue of its no-data value, and of
// numbers from 3.4e38 on, up or down, whatever that is.
void clearNoData(std::span<float> cells, double noData);
// Whether files should hold it: finite and less than 1e10 either way.
bool isUsualNoData(double noData);
// Whether valid cells would be taken for empty ones. `step` is that of the numbers in the file, as
// in GridWriter.
bool isTaken(std::span<const float> cells, double noData, double step);
// A value for cells without data that isn't taken: the wanted one or, where it isn't usual or
// wouldn't do, the first of -999, -9999, -99999 ...
double freeNoData(std::span<const float> cells, double wanted, double step);

// Which cell belongs to a point? Three rules are in use. All may give a cell outside the grid,
// which holdsCell tells; only dx is used, as cells are square.
struct Cell {
  std::int64_t row = 0;
  std::int64_t column = 0;

  bool operator==(const Cell&) const = default;
};
// A row or column as a whole number, 1e15 when it is none. Those that lie further away would become
// cells of the grid on some processors.
std::int64_t cellNumber(double number);
// The cell in which the point lies. A point on an edge belongs to the cell north or east of it.
Cell cellAround(const GridHeader& grid, double x, double y);
// The cell whose north-east corner is nearest to the point, halves going away from zero.
Cell cellWithNearestCorner(const GridHeader& grid, double x, double y);
// The same, but from half way between two corners the point goes to the lower one.
Cell cellWithNearestCornerBelow(const GridHeader& grid, double x, double y);
bool holdsCell(const GridHeader& grid, Cell cell);

// Rows and columns of a grid; the last ones belong to it.
struct GridWindow {
  std::int64_t firstRow, lastRow, firstColumn, lastColumn;

  bool operator==(const GridWindow&) const = default;
  bool holds(Cell cell) const {
    return cell.row >= firstRow && cell.row <= lastRow && cell.column >= firstColumn &&
           cell.column <= lastColumn;
  }
};

}  // namespace vortan
