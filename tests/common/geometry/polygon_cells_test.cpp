#include "common/geometry/polygon_cells.h"

#include <gtest/gtest.h>

#include <string>

#include "common/files/run.h"

namespace vortan {
namespace {

// The marks as a picture, the upper row first.
template <typename Marks>
std::string picture(const Marks& marks, std::size_t columns) {
  std::string text;
  for (std::size_t end = marks.size(); end > 0; end -= columns) {
    text += '/';
    for (std::size_t i = end - columns; i < end; ++i) text += marks[i] ? '#' : '.';
  }
  return text;
}

TEST(PolygonCells, MarksAndCounts) {
  const struct {
    const char* what;
    std::vector<Point> ring;
    const char* marks;
  } cases[] = {
      {"between the points",
       {{0.5, 0.5}, {2.5, 0.5}, {2.5, 2.5}, {0.5, 2.5}, {0.5, 0.5}},
       "/..../..../##../##.."},
      {"sides through points", {{1, 1}, {3, 1}, {3, 3}, {1, 3}, {1, 1}}, "/..../.##./.##./...."},
      {"a step that faces left on a point",
       {{0.5, 0.5}, {3.5, 0.5}, {3.5, 2.5}, {2, 2.5}, {2, 1.5}, {0.5, 1.5}, {0.5, 0.5}},
       "/..../..../.##./###."},
      {"left of the grid", {{-9, 0.5}, {-5, 0.5}, {-5, 2.5}, {-9, 0.5}}, "/..../..../..../...."},
      {"larger than the grid",
       {{-9, -9}, {99, -9}, {99, 99}, {-9, 99}, {-9, -9}},
       "/####/####/####/####"},
      {"nothing", {}, "/..../..../..../...."},
  };
  for (const auto& c : cases) {
    std::vector<char> inside(16);
    std::vector<RowCrossing<double>> work;
    const CellBox box =
        grid_inside_polygon<double>({4, 4, 1, 1}, {c.ring}, inside, work, false, {});
    EXPECT_EQ(picture(inside, 4), c.marks) << c.what;
    EXPECT_EQ(box.count, std::count(inside.begin(), inside.end(), 1)) << c.what;
  }
}

TEST(PolygonCells, OperationsOnEachCell) {
  const std::vector<Point> triangle{{0.5, 0.5}, {2.5, 0.5}, {0.5, 2.5}, {0.5, 0.5}};
  const std::vector<Point> square{{0.5, 0.5}, {2.5, 0.5}, {2.5, 2.5}, {0.5, 2.5}, {0.5, 0.5}};
  const float corners[] = {0.5f + 5, 2.5f + 5, 0.5f + 25};  // x + 10 y
  std::vector<char> inside(9);
  std::vector<std::int32_t> ig(9, 1);
  std::vector<float> rg(9, 1);
  std::vector<RowCrossing<double>> work;
  const auto run = [&](const std::vector<Point>& ring, CellOperation operation) {
    grid_inside_polygon<double>({3, 3, 1, 1}, {ring}, inside, work, true, operation);
  };
  using enum CellOperation::Kind;
  run(triangle, {.kind = interpolate, .rg = rg, .z = corners});
  EXPECT_EQ(rg, (std::vector<float>{11, 12, 1, 21, 1, 1, 1, 1, 1}));
  run(triangle, {.kind = interpolate, .add = true, .rg = rg, .z = corners});
  EXPECT_EQ(rg, (std::vector<float>{22, 24, 1, 42, 1, 1, 1, 1, 1}));
  run(square, {.kind = interpolate, .rg = rg, .z = corners});  // no triangle
  EXPECT_EQ(rg, (std::vector<float>{22, 24, 1, 42, 1, 1, 1, 1, 1}));
  run(square, {.kind = constant, .value = 7.5, .rg = rg});
  EXPECT_EQ(rg, (std::vector<float>{7.5, 7.5, 1, 7.5, 7.5, 1, 1, 1, 1}));
  run(square, {.kind = integer, .value = 2.5, .add = true, .ig = ig});
  EXPECT_EQ(ig, (std::vector<std::int32_t>{4, 4, 1, 4, 4, 1, 1, 1, 1}));
  EXPECT_THROW(run(square, {.kind = integer}), RunEnd);
}

TEST(PolygonCells, TouchedCells) {
  const std::vector<PointOf<float>> sliver{{0.5, 0.5}, {2.5, 0.6f}, {0.5, 0.7f}, {0.5, 0.5}};
  std::vector<char> inside(16), nodes(25);
  const CellBox box = grid_touched_by_polygon({4, 4, 1, 1}, {sliver}, inside, nodes, true);
  EXPECT_EQ(picture(inside, 4), "/..../..../..../###.");
  EXPECT_EQ(picture(nodes, 5), "/...../...../...../.##../.##..");
  EXPECT_EQ(box.count, 3);
}

}  // namespace
}  // namespace vortan
