#include "common/text/dictionary.h"

#include "common/text/text.h"

namespace vortan {

void MAP_STRING_INT::dictSet(std::string_view name, int value) {
  for (auto& [key, number] : entries_) {
    if (!strEqualNoCase(key, name)) continue;
    number = value;
    return;
  }
  entries_.emplace_back(name, value);
}

std::optional<int> MAP_STRING_INT::dictGet(std::string_view name) const {
  for (const auto& [key, number] : entries_)
    if (strEqualNoCase(key, name)) return number;
  return std::nullopt;
}

std::vector<std::string> MAP_STRING_INT::dictKeys() const {
  std::vector<std::string> keys;
  for (const auto& entry : entries_) keys.push_back(entry.first);
  return keys;
}

std::string joinStrings(std::span<const std::string> texts) {
  std::string list;
  for (const std::string& text : texts) {
    if (&text != &texts.front()) list += ", ";
    list += text;
  }
  return list;
}

}  // namespace vortan
