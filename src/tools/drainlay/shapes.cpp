#include "tools/drainlay/shapes.h"

#include <algorithm>

#include "common/text/text.h"
#include "tools/drainlay/arch.h"

namespace vortan::drainlay {
namespace {

using X = SWMM_XSECTION_TYPE;
using enum SectionForm;
using Table = std::vector<SectionRow>;

Table rectangle(const X& section, bool) {
  return {{0, section.geom2}, {section.geom1, section.geom2}};
}
Table trapezoid(const X& section, bool) {
  const double height = section.geom1, base = section.geom2;
  return {{0, base}, {height, (section.geom3 + section.geom4) * height + base}};
}
Table triangle(const X& section, bool) { return {{0, 0.001}, {section.geom1, section.geom2}}; }

// From a point at the invert to the full width, and closed just above the full height.
Table rectTriangularHeightWidthTable(const X& section, bool) {
  const double fullHeight = section.geom1, topWidth = section.geom2, triangleHeight = section.geom3;
  Table table = {{0, 0}, {triangleHeight, topWidth}};
  if (fullHeight != triangleHeight) table.push_back({fullHeight, topWidth});
  table.push_back({fullHeight + 0.001, 0});
  return table;
}

constexpr Shape shapes[] = {
    {"CIRCULAR", 1, 1, "C", sizes, nullptr, &X::geom1},
    {"FORCE_MAIN", 1, 1, "C", sizes, nullptr, &X::geom1},
    {"RECT_CLOSED", 2, 2, "R", sizes, nullptr, &X::geom2, &X::geom1},
    {"RECT_OPEN", 2, 2, "S", open, rectangle},
    {"TRAPEZOIDAL", 4, 1, "S", open, trapezoid},
    {"TRIANGULAR", 2, 2, "S", open, triangle},
    {"IRREGULAR", 0, 0, "S", transect},
    {"ARCH", 3, 2, "I", closed, archHeightWidthTable},
    {"RECT_TRIANGULAR", 3, 3, "I", closed, rectTriangularHeightWidthTable},
    {"DUMMY", 0, 0, "X", none},
};
constexpr Shape otherShape = {"", 0, 0, "?", none};

}  // namespace

const Shape& shapeNamed(std::string_view name) {
  for (const Shape& shape : shapes)
    if (strEqualNoCase(shape.name, name)) return shape;
  return otherShape;
}

bool hasSize(const SWMM_XSECTION_TYPE& section) {
  if (section.shape->table == archHeightWidthTable && archSizeCode(section) > 0) return true;
  const double sizes[] = {section.geom1, section.geom2, section.geom3};
  return std::all_of(sizes, sizes + section.shape->neededSizes,
                     [](double size) { return size > 0; });
}

}  // namespace vortan::drainlay
