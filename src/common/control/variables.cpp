#include "common/control/variables.h"

#include <algorithm>
#include <stdexcept>

#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {

int STORED_VARIABLES_T::findVariable(std::string_view name) const {
  const auto found = std::find_if(variables_.begin(), variables_.end(), [&](const Variable& each) {
    return strEqualNoCase(each.name, name);
  });
  return found == variables_.end() ? 0 : static_cast<int>(found - variables_.begin()) + 1;
}

bool STORED_VARIABLES_T::addVariable(std::string_view name, std::string_view value) {
  if (const int index = findVariable(name)) {
    variables_[static_cast<std::size_t>(index) - 1].value = value;
    return true;
  }
  variables_.push_back({strUpper(name), std::string(value)});
  return false;
}

const std::string* STORED_VARIABLES_T::getVariable(std::string_view name) const {
  const int index = findVariable(name);
  return index > 0 ? &variableAt(index).value : nullptr;
}

const STORED_VARIABLES_T::Variable& STORED_VARIABLES_T::variableAt(int index) const {
  if (index < 1 || index > variableCount()) {
    throw std::out_of_range("Invalid stored variable index");
  }
  return variables_[static_cast<std::size_t>(index) - 1];
}

STORED_VARIABLES_T& storedVariables() {
  static STORED_VARIABLES_T variables;
  static const RunSettings ofRun(variables);
  return variables;
}

}  // namespace vortan
