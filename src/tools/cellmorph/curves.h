// Series of points from text files: damages by depth, rainfall by time. Such a file has two numbers
// a line, the first ones ascending. Most begin with a heading.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::cellmorph {

struct CURVE_TYPE {
  std::string name;
  std::vector<float> x, y;
};

// What an operation says about its series.
struct CurveWords {
  std::string_view start;
  std::string_view count;
  std::string_view tooMany, tooManyHint;
  std::string_view unreadable;  // the line follows
  std::string_view tooFew;
  std::string_view notAscending;
};
CURVE_TYPE readCurve(const std::string& name, const std::string& file, int maxpoints,
                     const CurveWords& words);

// The 0-based number of the first one of that name, in any letter case; their count when there is
// none.
std::size_t curveNamed(const std::vector<CURVE_TYPE>& curves, std::string_view name);

}  // namespace vortan::cellmorph
