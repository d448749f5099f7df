// Finds where cross-sections meet the branches of a river.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <tuple>
#include <utility>

#include "common/geometry/segments.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {
namespace {

// The vertices of both that lie nearest to one another.
std::optional<Meeting> findSnap(const XS_SECTION_TYPE& section, const XS_BRANCH_TYPE& branch) {
  const double tolerance = branch.tolerance;
  std::optional<Meeting> found;
  double nearest = std::numeric_limits<double>::infinity();
  for (std::size_t b = 0; b < branch.line.size(); ++b) {
    const Point p = branch.line[b];
    if (!section.extents.touches(boxAround({&p, 1}), tolerance)) continue;
    for (std::size_t s = 0; s < section.line.size(); ++s) {
      const double dx = std::abs(p.x - section.line[s].x), dy = std::abs(p.y - section.line[s].y);
      if (dx > tolerance || dy > tolerance || !(std::hypot(dx, dy) < nearest)) continue;
      found = Meeting{0, false, p, static_cast<float>(branch.distance[b]), b, s};
      nearest = std::hypot(dx, dy);
    }
  }
  return found;
}

// Whether a point lies on a segment, but for rounding.
bool isOn(Point p, Point from, Point to, double tolerance) {
  const std::array ends{from, to};
  return boxAround(ends).touches(boxAround({&p, 1}), tolerance) &&
         distance_to_line(from, to, p) <= tolerance;
}

// Where a section touches a segment of the branch, or crosses it: the first such place along the
// branch. It is the same, to the last digit, whichever way the section is drawn.
std::optional<Meeting> findCrossing(const XS_SECTION_TYPE& section, const XS_BRANCH_TYPE& branch) {
  const double tolerance = branch.tolerance;
  const std::vector<Point>& line = section.line;
  for (std::size_t b = 1; b < branch.line.size(); ++b) {
    const Point from = branch.line[b - 1], to = branch.line[b];
    if (!section.extents.touches(boxAround({&branch.line[b - 1], 2}), tolerance)) continue;
    const auto crossing = [&](Point left, Point right) -> std::optional<Point> {
      if (std::tie(right.x, right.y) < std::tie(left.x, left.y)) std::swap(left, right);
      if (isOn(to, left, right, tolerance)) return to;
      if (b == 1 && isOn(from, left, right, tolerance)) return from;
      if (INTERSECT_LINE_V2(from, to, left, right) != Crossing::both) return std::nullopt;
      return intersect_lines(from, to, left, right);
    };
    std::optional<Meeting> first;
    for (std::size_t s = 0; s < line.size(); ++s) {
      std::optional<Point> p;
      if (isOn(line[s], from, to, tolerance))
        p = line[s];
      else if (s > 0 && !isOn(line[s - 1], from, to, tolerance))
        p = crossing(line[s - 1], line[s]);
      if (!p) continue;
      const auto chainage = static_cast<float>(branch.distance[b - 1] + segmentLength(from, *p));
      if (!first || chainage < first->chainage)
        first = Meeting{0, true, *p, chainage, b, std::max<std::size_t>(s, 1)};
    }
    if (first) return first;
  }
  return std::nullopt;
}

}  // namespace

// A section can cross one branch and snap to a later one. Both are then split.
void xs_snap_sections(RiverLines& lines) {
  printLine("\nDetermining if cross-sections snap or intersect branches...");
  for (XS_SECTION_TYPE& section : lines.sections) {
    for (std::size_t number = 0; number < lines.branches.size() && !section.snapped; ++number) {
      XS_BRANCH_TYPE& branch = lines.branches[number];
      if (!branch.extents.touches(section.extents, branch.tolerance)) continue;
      std::optional<Meeting> found = findSnap(section, branch);
      if (!found && !section.crossed) found = findCrossing(section, branch);
      if (!found) continue;
      found->branch = number;
      (found->isCrossing ? section.crossed : section.snapped) = found;
      if (section.split)
        branch.splits.push_back(*found);
      else
        printLine("\nCheck - Not splitting section");
    }
  }
  printLine("    Done.");
}

}  // namespace vortan::cellmorph
