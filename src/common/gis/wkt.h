// Well-known text as a tree: PROJCS["name",GEOGCS[...],PARAMETER["False_Easting",500000.0],...].
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortan {

struct WktNode {
  std::string keyword;
  std::vector<std::string> values;  // those that aren't nodes; texts without their quotes
  std::vector<WktNode> children;

  // The first node below this one with that keyword in any case and, where one is given, that name
  // as its first value; null when there is none.
  const WktNode* find(std::string_view wanted, std::string_view name = {}) const;
  double number(std::size_t index, double otherwise) const;
};

// The outermost nodes. Unbalanced brackets are closed at the end of the text.
std::vector<WktNode> parseWkt(std::string_view text);

}  // namespace vortan
