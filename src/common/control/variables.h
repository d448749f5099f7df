// Named texts that control lines refer to as <<name>>.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortan {

class STORED_VARIABLES_T {
 public:
  struct Variable {
    std::string name;  // upper case
    std::string value;
  };

  // Replaces the value of a variable that is there already; true when it was.
  bool addVariable(std::string_view name, std::string_view value);
  // Null when there is no variable of that name, in whatever letter case.
  const std::string* getVariable(std::string_view name) const;
  int findVariable(std::string_view name) const;  // 1-based, 0 when absent
  int variableCount() const { return static_cast<int>(variables_.size()); }
  const Variable& variableAt(int index) const;  // 1-based
  void clearVariables() { variables_.clear(); }

 private:
  std::vector<Variable> variables_;
};

// The variables that control lines see.
STORED_VARIABLES_T& storedVariables();

}  // namespace vortan
