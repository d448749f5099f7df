/*
 * Checks which cells of a lattice belong to a polygon or are touched by it. CellFinder answers
 * with runs, a row with its first and last column, and the tests spread these over an array to
 * compare it with a picture or a map. For the random test the map comes first and the polygons are
 * traced from it, so the right answer is known without a second algorithm for points in polygons.
 */
#include "common/geometry/polygon_cells.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <string>

namespace vortan {
namespace {

// A cell is judged by its upper right corner: the one in row 0 and column 0 stands for the point
// (1, 1).
const Lattice corners{.rows = 4, .columns = 4, .place = Lattice::upperRightCorner};

// The marks as a picture, the upper row first.
std::string picture(const std::vector<char>& marks, std::size_t columns) {
  std::string text;
  // Row 0 is the lowest, so the loop walks from the end to the start. The number of marks must be
  // a multiple of the columns, or the unsigned subtraction wraps around.
  for (std::size_t end = marks.size(); end > 0; end -= columns) {
    text += '/';
    for (std::size_t i = end - columns; i < end; ++i) text += marks[i] ? '#' : '.';
  }
  return text;
}

TEST(PolygonCells, HoldPointsOnBothSides) {
  // In the second case the side at x = 2 passes through the point (2, 2). It faces left and the
  // point still counts, so row 1 reads ".##.".
  const struct {
    const char* what;
    std::vector<Point> ring;
    const char* marks;
  } cases[] = {
      {"between the points",
       {{0.5, 0.5}, {2.5, 0.5}, {2.5, 2.5}, {0.5, 2.5}, {0.5, 0.5}},
       "/..../..../##../##.."},
      {"a step that faces left on a point",
       {{0.5, 0.5}, {3.5, 0.5}, {3.5, 2.5}, {2, 2.5}, {2, 1.5}, {0.5, 1.5}, {0.5, 0.5}},
       "/..../..../.##./###."},
      {"left of the grid", {{-9, 0.5}, {-5, 0.5}, {-5, 2.5}, {-9, 0.5}}, "/..../..../..../...."},
      {"larger than the grid",
       {{-9, -9}, {99, -9}, {99, 99}, {-9, 99}, {-9, -9}},
       "/####/####/####/####"},
      {"nothing", {}, "/..../..../..../...."},
  };
  // One finder serves all the cases, so nothing of one polygon may show in the answer for the
  // next.
  CellFinder finder(corners, Edges::leftAndRight);
  for (const auto& c : cases) {
    std::vector<char> marks(16);
    for (const CellRun& run : finder.grid_inside_polygon({c.ring}))
      for (auto column = run.firstColumn; column <= run.lastColumn; ++column)
        marks[static_cast<std::size_t>(run.row * 4 + column)] = 1;
    EXPECT_EQ(picture(marks, 4), c.marks) << c.what;
  }
}

constexpr int size = 7;  // rows and columns
using Corner = std::array<int, 2>;
using Ring = std::vector<Corner>;

// Around all cells that hold a number: every side between one of them and another cell, linked into
// rings. Holes have rings too.
std::vector<Ring> outlineOf(int number, const std::vector<int>& cells) {
  // Places outside the map hold no number, so a region at the border gets its sides there too.
  const auto holds = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < size && y < size &&
           cells[static_cast<std::size_t>(y * size + x)] == number;
  };
  // Sides are filed under the corner where they begin. Two can begin at the same one, where cells
  // of a region meet only diagonally, hence the multimap.
  std::multimap<Corner, Corner> sides;
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      if (!holds(x, y)) continue;
      // The four sides run counter-clockwise around the cell, so that one ends where the next
      // begins. The sides of a hole therefore run clockwise.
      if (!holds(x, y - 1)) sides.insert({{x, y}, {x + 1, y}});
      if (!holds(x + 1, y)) sides.insert({{x + 1, y}, {x + 1, y + 1}});
      if (!holds(x, y + 1)) sides.insert({{x + 1, y + 1}, {x, y + 1}});
      if (!holds(x - 1, y)) sides.insert({{x, y + 1}, {x, y}});
    }
  std::vector<Ring> rings;
  while (!sides.empty()) {
    Ring& ring = rings.emplace_back();
    ring.push_back(sides.begin()->first);
    // As many sides arrive at a corner as leave it, so the walk can get stuck only where it began,
    // and the ring is closed. A single cell gives four sides and five corners.
    for (auto next = sides.begin(); next != sides.end(); next = sides.find(ring.back())) {
      ring.push_back(next->second);
      sides.erase(next);
    }
  }
  return rings;
}

TEST(PolygonCells, RegionsAlongGridLinesShareOutAllCells) {
  std::mt19937 random(4);
  // None but 2.5 is exact in binary, so corners and grid lines are rounded differently. The
  // smallest is an arc second and gets an origin in degrees.
  const double cellSizes[] = {0.1, 1.0 / 3, 2.5, 1.0 / 3600};
  for (int trial = 0; trial < 400; ++trial) {
    const double cell = cellSizes[trial % 4];
    const Point origin = cell < 0.01 ? Point{151.2, -33.9} : Point{499980.1, 6840000.7};
    const Lattice lattice{origin, cell, cell, size, size, Lattice::upperRightCorner};
    std::vector<int> cells(size * size);
    for (int& number : cells) number = static_cast<int>(random() % 3);
    std::vector<int> found(cells.size(), -1);
    for (int number = 0; number < 3; ++number) {
      std::vector<Point> points;
      std::vector<std::size_t> starts;
      for (Ring& ring : outlineOf(number, cells)) {
        // The closing corner is taken off so that the ring can begin anywhere and run either way,
        // and is put back afterwards. The cells found must not depend on either choice.
        ring.pop_back();
        std::ranges::rotate(ring, ring.begin() + static_cast<long>(random() % ring.size()));
        if (random() % 2) std::ranges::reverse(ring);
        ring.push_back(ring.front());
        starts.push_back(points.size());
        for (const auto [x, y] : ring) {  // as a file with six decimals has them
          points.push_back({std::round((origin.x + x * cell) * 1e6) / 1e6,
                            std::round((origin.y + y * cell) * 1e6) / 1e6});
        }
      }
      // The points judged lie on the outlines themselves, up to rounding. If only sides facing
      // right count, a point on a side between two regions goes to the cell on its left, whose
      // corner it is.
      CellFinder finder(lattice, Edges::facingRight);
      for (const CellRun& run : finder.grid_inside_polygon({points, starts}))
        for (auto column = run.firstColumn; column <= run.lastColumn; ++column) {
          int& cellFound = found[static_cast<std::size_t>(run.row * size + column)];
          // Catches a cell that two regions claim; one that no region claims keeps its -1 and
          // fails the comparison below.
          EXPECT_EQ(cellFound, -1) << "trial " << trial;
          cellFound = number;
        }
    }
    ASSERT_EQ(found, cells) << "trial " << trial;
  }
}

TEST(PolygonCells, TouchedCells) {
  const std::vector<Point> sliver{{0.5, 0.5}, {2.5, 0.6}, {0.5, 0.7}, {0.5, 0.5}};
  const std::vector<Point> speck{{3.1, 3.1}, {3.2, 3.1}, {3.2, 3.2}, {3.1, 3.1}};
  // There is one more row and column of nodes than of cells: 5 x 5 = 25.
  std::vector<char> cells(16), nodes(25);
  // The sliver holds no cell corner but reaches three cells. It crosses the sides at x = 1 and x =
  // 2, and the ends of these are the nodes marked.
  grid_touched_by_polygon({sliver}, corners, cells, nodes);
  EXPECT_EQ(picture(cells, 4), "/..../..../..../###.");
  EXPECT_EQ(picture(nodes, 5), "/...../...../...../.##../.##..");
  // Marks are added to those already there, so the first picture stays. The speck crosses no side
  // and marks all four nodes of its cell.
  grid_touched_by_polygon({speck}, corners, cells, nodes);
  EXPECT_EQ(picture(cells, 4), "/...#/..../..../###.");
  EXPECT_EQ(picture(nodes, 5), "/...##/...##/...../.##../.##..");

  // Along the lines between cells, as a file with six decimals has it.
  const std::vector<Point> square{{0.733333, 0.4},
                                  {1.066667, 0.4},
                                  {1.066667, 0.733333},
                                  {0.733333, 0.733333},
                                  {0.733333, 0.4}};
  const Lattice thirds{{0.4, 0.066667}, 1.0 / 3, 1.0 / 3, 4, 4};
  std::ranges::fill(cells, 0);
  // The square fills one cell up to rounding. Its sides run along the lines to the neighbours, so
  // all eight around it are touched as well.
  grid_touched_by_polygon({square}, thirds, cells, nodes);
  EXPECT_EQ(picture(cells, 4), "/..../###./###./###.");
}

}  // namespace
}  // namespace vortan
