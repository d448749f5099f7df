// Names that stand for whole numbers, such as the values of an option. Names are equal in any
// letter case, with or without quotes.
#pragma once

#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vortan {

class MAP_STRING_INT {
 public:
  MAP_STRING_INT() = default;
  MAP_STRING_INT(std::initializer_list<std::pair<std::string, int>> entries) : entries_(entries) {}

  void dictSet(std::string_view name, int value);
  std::optional<int> dictGet(std::string_view name) const;
  std::vector<std::string> dictKeys() const;  // in the order in which they came

 private:
  std::vector<std::pair<std::string, int>> entries_;
};

// "nearest, bilinear, cubic"
std::string joinStrings(std::span<const std::string> texts);

}  // namespace vortan
