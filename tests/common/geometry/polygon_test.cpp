/*
 * Compares the tests for points in polygons with answers found in other ways: the angle a boundary
 * turns around a point, a plain count of sides, and the rule that triangles without gaps share out
 * their points. The cells from CellFinder are then held against the answers for single points, so
 * both have to treat points on sides alike. Random data come from generators with fixed seeds, so
 * the trial number in a message leads back to the same polygon.
 */
#include "common/geometry/polygon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <random>

#include "common/geometry/polygon_cells.h"

namespace vortan {
namespace {

using Points = std::vector<Point>;

// The first point is repeated at the end. The helpers here join neighbouring points only and would
// miss the last side without it.
const Points square{{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};

// The angle that the boundary turns around a point: an answer that looks at no line through it.
bool surrounds(Point p, const Polygon& polygon) {
  double turn = 0;
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const Point a{ring[i - 1].x - p.x, ring[i - 1].y - p.y}, b{ring[i].x - p.x, ring[i].y - p.y};
      // This is the signed angle from one end of the side to the other as seen from the point,
      // positive when counter-clockwise.
      turn += std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y);
    }
  }
  // The sum comes to whole turns, and an odd number of them means inside. Two rings around the
  // point in the same direction make two turns, so the inner one is a hole. On the boundary the
  // angle has no meaning; callers leave such points out.
  return std::lround(turn / 6.283185307179586) % 2 != 0;
}

bool onBoundary(Point p, const Polygon& polygon) {
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const Point a = ring[i - 1], b = ring[i];
      // The first condition puts the point on the line through the side, the second between its
      // ends, where the vectors to them point in opposite directions or one is zero. The exact
      // comparison suits the whole and half numbers used here. A side without length holds just
      // its own point.
      if ((b.x - a.x) * (p.y - a.y) == (b.y - a.y) * (p.x - a.x) &&
          (a.x - p.x) * (b.x - p.x) + (a.y - p.y) * (b.y - p.y) <= 0)
        return true;
    }
  }
  return false;
}

// Corners on whole numbers, so that many lie on the lines through the points that are tested.
Points randomRings(std::mt19937& random, std::vector<std::size_t>& starts) {
  Points points;
  starts.clear();
  const auto next = [&](unsigned long below) { return static_cast<double>(random() % below); };
  // Makes one to three rings of three to seven corners. They may cross themselves or each other
  // and repeat corners.
  for (unsigned long rings = 1 + random() % 3; rings > 0; --rings) {
    starts.push_back(points.size());
    // Braces evaluate from left to right, so a seed gives the same corners with any compiler.
    for (unsigned long corners = 3 + random() % 5; corners > 0; --corners)
      points.push_back({next(7), next(7)});
    points.push_back(points[starts.back()]);
  }
  return points;
}

TEST(Polygon, EdgesOfASquare) {
  // The two functions divide the boundary between them: inside_polygon takes the left and lower
  // sides, insidePolygonHalfOpen the right and upper ones. Squares side by side thus never both
  // claim a point of their common side. The other two functions take the whole boundary.
  const struct {
    Point p;
    bool inside, halfOpen;
  } cases[] = {{{0.5, 0.5}, true, true},    {{1.5, 0.5}, false, false}, {{0.5, 1.5}, false, false},
               {{-0.5, 0.5}, false, false}, {{0, 0.5}, true, false},    {{1, 0.5}, false, true},
               {{0.5, 0}, true, false},     {{0.5, 1}, false, true}};
  for (const auto& c : cases) {
    EXPECT_EQ(inside_polygon(c.p, Polygon{square}), c.inside) << c.p.x << " " << c.p.y;
    EXPECT_EQ(insidePolygonHalfOpen(c.p, Polygon{square}), c.halfOpen) << c.p.x << " " << c.p.y;
    const bool touching = c.p.x >= 0 && c.p.x <= 1 && c.p.y >= 0 && c.p.y <= 1;
    EXPECT_EQ(inside_or_on_polygon(c.p, Polygon{square}), touching) << c.p.x << " " << c.p.y;
    EXPECT_EQ(inside_convex_polygon(c.p, std::span(square)), touching) << c.p.x << " " << c.p.y;
  }
  // A polygon without rings holds nothing.
  EXPECT_FALSE(inside_polygon(Point{0, 0}, Polygon{}));
}

// Beside the lower side of a square, and beyond its corner. Small squares are in degrees.
TEST(Polygon, PointsLieOnSidesButForRounding) {
  // The limit lies near 1e-6 for the larger squares but near 5e-8 for a side of 5e-4. A fixed
  // limit would be coarse beside a polygon that small.
  const struct {
    double size, distance;
    bool isOn;
  } cases[] = {{50, 9e-7, true},
               {50, 1.1e-6, false},
               {0.2, 9e-7, true},
               {5e-4, 4e-8, true},
               {5e-4, 6e-8, false}};
  for (const auto& [size, distance, isOn] : cases) {
    const Points ring{{0, 0}, {size, 0}, {size, size}, {0, size}, {0, 0}};
    // The second point lies in line with the lower side but beyond its end, so the distance to the
    // line alone would wrongly accept it at any size.
    for (const Point p : {Point{size / 3, -distance}, Point{-distance, 0}}) {
      EXPECT_EQ(inside_convex_polygon(p, std::span(ring)), isOn) << size << " " << distance;
      EXPECT_EQ(inside_or_on_polygon(p, Polygon{ring}), isOn) << size << " " << distance;
    }
  }
}

TEST(Polygon, PointOfAListKeepItsFlag) {
  const Points points{{0.5, 0.5}, {3, 3}, {1, 0.5}};
  // No answer is 7, so an element that was never written would show.
  std::array<char, 3> flags{7, 7, 7};
  // The third point is on the right side of the square and counts, as it does for
  // insidePolygonHalfOpen.
  EXPECT_EQ(points_inside_polygon(std::span(points), Polygon{square}, flags), 2U);
  EXPECT_EQ(flags, (std::array<char, 3>{1, 0, 1}));
}

TEST(Polygon, AnswersDontDependOnWhereARingBegins) {
  std::mt19937 random(1);
  std::vector<std::size_t> starts;
  int inside = 0;
  for (int trial = 0; trial < 3000; ++trial) {
    const Points points = randomRings(random, starts);
    const Polygon polygon{points, starts};
    for (int x = 0; x < 14; ++x) {
      for (int y = 0; y < 7; ++y) {
        // Heights are whole numbers like those of the corners, so a level line through the point
        // often meets corners, where a side is easily counted twice or not at all.
        const Point p{x / 2.0, static_cast<double>(y)};
        // On the boundary the three functions differ by their rules, so a common answer exists
        // only away from it.
        if (onBoundary(p, polygon)) continue;
        const bool expected = surrounds(p, polygon);
        inside += expected;
        ASSERT_EQ(inside_polygon(p, polygon), expected)
            << "trial " << trial << " " << x << " " << y;
        ASSERT_EQ(insidePolygonHalfOpen(p, polygon), expected) << "trial " << trial;
        ASSERT_EQ(inside_or_on_polygon(p, polygon), expected) << "trial " << trial;
      }
    }
  }
  // Makes sure that the polygons really surround many points; otherwise agreement on "outside"
  // alone would pass.
  EXPECT_GT(inside, 10000);
}

// Triangles between corners that are moved by whole steps, with points on the same steps: many lie
// on corners and on sides, level and slanting ones.
TEST(Polygon, NeighboursShareOutAllPoints) {
  constexpr std::size_t count = 7;
  constexpr double step = 0.1, apart = 5;  // metres, steps
  std::mt19937 random(3);
  const auto place = [](double x, double y) {
    return Point{499980 + x * step, 6840000 + y * step};
  };
  for (int trial = 0; trial < 200; ++trial) {
    // Corners start five steps apart and move by up to two, so neighbours along a row or column
    // keep at least three steps between them.
    std::array<std::array<Point, count>, count> corners;
    for (std::size_t x = 0; x < count; ++x)
      for (std::size_t y = 0; y < count; ++y)
        corners[x][y] = place(static_cast<double>(x) * apart + static_cast<double>(random() % 3),
                              static_cast<double>(y) * apart + static_cast<double>(random() % 3));
    std::vector<Points> triangles;
    for (std::size_t x = 1; x < count; ++x)
      for (std::size_t y = 1; y < count; ++y)
        for (const Point third : {corners[x - 1][y], corners[x][y - 1]}) {
          const Point a = corners[x - 1][y - 1], b = corners[x][y];
          // Triangles name the diagonal from either end, at random. The answer for a point on it
          // must not change with the direction.
          triangles.push_back(random() % 2 ? Points{a, b, third, a} : Points{b, a, third, b});
        }
    // The points run from 5 to 24 steps. The outer corners lie at 2 or less and at 30 or more, so
    // the triangles cover all of them.
    for (double x = apart; x < (count - 2) * apart; ++x)
      for (double y = apart; y < (count - 2) * apart; ++y) {
        const auto holds = [&](const Points& ring) {
          return inside_polygon(place(x, y), Polygon{ring});
        };
        // A count of 0 would be a gap between triangles, and 2 a point that both sides of a border
        // claim.
        ASSERT_EQ(std::ranges::count_if(triangles, holds), 1)
            << "trial " << trial << " " << x << " " << y;
      }
  }
}

constexpr std::size_t rows = 25, columns = 9;
using Picture = std::array<std::array<int, columns>, rows>;

Picture cellsInside(const Polygon& polygon, const Lattice& lattice, Edges edges) {
  Picture found{};
  CellFinder finder(lattice, edges);
  // The checked access throws for a run that reaches outside the lattice, and a cell found twice
  // gives 2 instead of 1.
  for (const CellRun& run : finder.grid_inside_polygon(polygon))
    for (auto column = run.firstColumn; column <= run.lastColumn; ++column)
      ++found.at(static_cast<std::size_t>(run.row)).at(static_cast<std::size_t>(column));
  return found;
}

template <typename IsInside>
Picture pointsInside(const Lattice& lattice, IsInside isInside) {
  Picture found{};
  for (std::size_t row = 0; row < rows; ++row)
    for (std::size_t column = 0; column < columns; ++column)
      found[row][column] = isInside(
          lattice.point(static_cast<std::int64_t>(row), static_cast<std::int64_t>(column)));
  return found;
}

// Whether an odd number of sides lies left of the point. One that passes through it lies right of
// it or, if both edges count, makes it an inner one. A side holds its upper end only.
bool insideWith(Edges edges, Point p, const Polygon& polygon) {
  bool inside = false, onSide = false;
  for (std::size_t r = 0; r < polygon.ringCount(); ++r) {
    const auto ring = polygon.ring(r);
    for (std::size_t i = 1; i < ring.size(); ++i) {
      const Point a = ring[i - 1], b = ring[i];
      // A level side has no height and is passed over here. Where two rising sides meet at the
      // height of the point, only the one that ends there counts.
      if (!(std::min(a.y, b.y) < p.y && p.y <= std::max(a.y, b.y))) continue;
      // Positive if the point lies left of the direction from a to b, and zero if it lies on the
      // side.
      const double across = (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
      onSide |= across == 0;
      // The sign is read the other way for a falling side. For one from (1, 0) to (1, 2) and the
      // point (3, 1), across is -4, so the side lies to the left and is counted.
      inside ^= a.y < b.y ? across < 0 : across > 0;
    }
  }
  return inside || (onSide && edges == Edges::leftAndRight);
}

TEST(Polygon, CellsAgreeWithSinglePoints) {
  std::mt19937 random(2);
  std::vector<std::size_t> starts;
  for (int trial = 0; trial < 500; ++trial) {
    Points points = randomRings(random, starts);
    const double scale = trial % 2 ? 0.1 : 1.0;
    for (Point& p : points) p = {500000 + p.x * scale, 7000000 + p.y * scale};
    const Polygon polygon{points, starts};
    // The steps are a half and a quarter of the unit between corners, so many points fall on
    // corners and sides. The polygons reach beyond the lattice on the left, on the right and
    // above, so the runs also have to be cut off at its borders.
    const Lattice lattice{{500000 + scale, 7000000 - scale},
                          scale / 2,
                          scale / 4,
                          rows,
                          columns,
                          trial % 3 ? 1.0 : 0.5};
    // Level sides matter here too: Edges::facingLeft has to take lower sides and leave upper ones,
    // as inside_polygon does.
    ASSERT_EQ(cellsInside(polygon, lattice, Edges::facingLeft),
              pointsInside(lattice, [&](Point p) { return inside_polygon(p, polygon); }))
        << "trial " << trial;
    // insideWith looks for an exact zero. With whole corners and steps of a half and a quarter all
    // coordinates are exact; with a scale of 0.1 they are rounded and the zero would be missed.
    if (scale == 1) {
      for (const Edges edges : {Edges::facingRight, Edges::leftAndRight})
        ASSERT_EQ(cellsInside(polygon, lattice, edges),
                  pointsInside(lattice, [&](Point p) { return insideWith(edges, p, polygon); }))
            << "trial " << trial;
    }
  }
}

TEST(Polygon, FarAwayOrBrokenCoordinatesGiveNoCells) {
  const double nan = std::nan("");
  // One corner is too far away for any cell number to be computed from it, or has no place at all
  // in x or in y.
  for (const Point corner : {Point{1e300, 1e300}, Point{nan, 2}, Point{2, nan}}) {
    // The other corners lie outside the ten by ten grid, so an empty answer is also the right one
    // for the far corner.
    const Points ring{{50, 50}, corner, {60, 50}, {50, 50}};
    for (const Edges edges : {Edges::facingLeft, Edges::facingRight, Edges::leftAndRight})
      EXPECT_TRUE(
          CellFinder({.rows = 10, .columns = 10}, edges).grid_inside_polygon({ring}).empty());
  }
}

}  // namespace
}  // namespace vortan
