#include "grid/parameters.h"

#include <algorithm>

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"

namespace vortan {
namespace {

std::vector<std::string> split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  for (;;) {
    const std::size_t end = text.find(separator);
    parts.emplace_back(text.substr(0, end));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

}  // namespace

GRID_PARAMS_TYPE gridParamsParse(std::span<const std::string> texts) {
  GRID_PARAMS_TYPE list;
  for (const std::string& text : texts) {
    if (strIsBlank(text)) continue;
    const std::vector<std::string> sides = split(strTrimRight(text), '=');
    list.push_back({strUpper(sides[0]), split(sides.size() > 1 ? sides[1] : "", ';')});
  }
  return list;
}

const std::vector<std::string>& gridParamValues(const GRID_PARAMS_TYPE& list,
                                                std::string_view key) {
  const auto found = std::find_if(list.rbegin(), list.rend(), [key](const GRID_PARAM_TYPE& option) {
    return strTrimRight(option.key) == key;
  });
  static const std::vector<std::string> none;
  return found == list.rend() ? none : found->values;
}

std::string_view gridParam(const GRID_PARAMS_TYPE& list, std::string_view key) {
  const std::vector<std::string>& values = gridParamValues(list, key);
  return values.empty() ? std::string_view() : values.front();
}

bool gridParamIsYes(const GRID_PARAMS_TYPE& list, std::string_view key) {
  return strEqualNoCase(gridParam(list, key), "YES");
}

bool gridParamIsStatic(const GRID_PARAMS_TYPE& list, std::size_t layer) {
  const std::vector<std::string>& values = gridParamValues(list, "STATIC");
  return layer >= values.size() || values[layer].empty() || strEqualNoCase(values[layer], "YES");
}

double gridParamNumber(const GRID_PARAMS_TYPE& list, std::string_view key, double withoutOption) {
  const std::string_view text = gridParam(list, key);
  double value = withoutOption;
  if (!strIsBlank(text) && !strReadDouble(text, value))
    throw GridError(joined("ERROR - The grid option ", key, " needs a number: ", text));
  return value;
}

}  // namespace vortan
