#include "tools/drainlay/shapes.h"

#include "common/text/text.h"

namespace vortan::drainlay {
namespace {

using X = SWMM_XSECTION_TYPE;
using enum SectionForm;

constexpr Shape shapes[] = {
    {"CIRCULAR", 1, "C", sizes, &X::geom1},
    {"FORCE_MAIN", 1, "C", sizes, &X::geom1},
    {"RECT_CLOSED", 2, "R", sizes, &X::geom2, &X::geom1},
    {"RECT_OPEN", 2, "S", openTable},
    {"TRAPEZOIDAL", 4, "S", openTable},
    {"TRIANGULAR", 2, "S", openTable},
    {"IRREGULAR", 0, "S", transect},
    {"ARCH", 3, "I", arch},
    {"RECT_TRIANGULAR", 3, "I", rectTriangular},
    {"DUMMY", 0, "X", none},
};
constexpr Shape otherShape = {"", 0, "?", none};

}  // namespace

const Shape& shapeNamed(std::string_view name) {
  for (const Shape& shape : shapes)
    if (strEqualNoCase(shape.name, name)) return shape;
  return otherShape;
}

}  // namespace vortan::drainlay
