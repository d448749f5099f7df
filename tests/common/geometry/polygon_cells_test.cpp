#include "common/geometry/polygon_cells.h"

#include <gtest/gtest.h>

#include <string>

namespace vortan {
namespace {

const Lattice corners{.rows = 4, .columns = 4, .place = Lattice::upperRightCorner};

// The marks as a picture, the upper row first.
std::string picture(const std::vector<char>& marks, std::size_t columns) {
  std::string text;
  for (std::size_t end = marks.size(); end > 0; end -= columns) {
    text += '/';
    for (std::size_t i = end - columns; i < end; ++i) text += marks[i] ? '#' : '.';
  }
  return text;
}

TEST(PolygonCells, HoldPointsOnBothSides) {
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
  CellFinder finder(corners, Edges::leftAndRight);
  for (const auto& c : cases) {
    std::vector<char> marks(16);
    for (const CellRun& run : finder.grid_inside_polygon({c.ring}))
      for (auto column = run.firstColumn; column <= run.lastColumn; ++column)
        marks[static_cast<std::size_t>(run.row * 4 + column)] = 1;
    EXPECT_EQ(picture(marks, 4), c.marks) << c.what;
  }
}

TEST(PolygonCells, TouchedCells) {
  const std::vector<Point> sliver{{0.5, 0.5}, {2.5, 0.6}, {0.5, 0.7}, {0.5, 0.5}};
  const std::vector<Point> speck{{3.1, 3.1}, {3.2, 3.1}, {3.2, 3.2}, {3.1, 3.1}};
  std::vector<char> cells(16), nodes(25);
  grid_touched_by_polygon({sliver}, corners, cells, nodes);
  EXPECT_EQ(picture(cells, 4), "/..../..../..../###.");
  EXPECT_EQ(picture(nodes, 5), "/...../...../...../.##../.##..");
  grid_touched_by_polygon({speck}, corners, cells, nodes);
  EXPECT_EQ(picture(cells, 4), "/...#/..../..../###.");
  EXPECT_EQ(picture(nodes, 5), "/...##/...##/...../.##../.##..");
}

}  // namespace
}  // namespace vortan
