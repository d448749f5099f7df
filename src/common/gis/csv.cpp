#include "common/gis/csv.h"

#include "library/text/regular_expressions.h"
#include "common/text/text.h"

namespace vortan {

std::string csvFieldAtPosition(std::string_view line, int position) {
  constexpr std::string_view pattern =
      R"re((?:,|\n|^)("(?:(?:"")*[^"]*)*(?:"|$)|[^",\n]*|(?:\n|$)))re";
  const int count = strRegexCount(pattern, line, RegexCase::sensitive);
  int start = 0;
  for (int i = 1; i <= count; ++i) {
    std::string field = strRegexMatch(pattern, line, i, RegexCase::sensitive);
    const int length = static_cast<int>(strTrimRight(field).size());
    if (start <= position && position <= start + length) return field;
    start += length + 1;
  }
  return "";
}

}  // namespace vortan
