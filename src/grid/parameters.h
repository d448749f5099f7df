// Option lists that callers hand to grid files: "KEY=value;value".
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

struct GRID_PARAM_TYPE {
  std::string key;                  // upper case
  std::vector<std::string> values;  // at least one
};
using GRID_PARAMS_TYPE = std::vector<GRID_PARAM_TYPE>;

// Blank texts are left out.
GRID_PARAMS_TYPE gridParamsParse(std::span<const std::string> texts);
// The values of the last option with this key; none when there is none.
const std::vector<std::string>& gridParamValues(const GRID_PARAMS_TYPE& list, std::string_view key);
// The first of them; "" when there is none.
std::string_view gridParam(const GRID_PARAMS_TYPE& list, std::string_view key);
bool gridParamIsYes(const GRID_PARAMS_TYPE& list, std::string_view key);
// Whether STATIC, with a value for each layer, leaves this one without times: it does unless it
// says otherwise.
bool gridParamIsStatic(const GRID_PARAMS_TYPE& list, std::size_t layer = 0);
// Throws GridError when the value is no number.
double gridParamNumber(const GRID_PARAMS_TYPE& list, std::string_view key,
                       double withoutOption = 0);

}  // namespace vortan
