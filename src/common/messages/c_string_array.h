// Texts in the form in which C libraries take a list of options: pointers, the last of them null.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "common/text/text.h"

namespace vortan {

class C_STRING_ARRAY {
 public:
  C_STRING_ARRAY() = default;
  explicit C_STRING_ARRAY(std::span<const std::string> texts) { setStrings(texts); }

  void setStrings(std::span<const std::string> texts) {
    freeStrings();
    for (const std::string& text : texts) texts_.emplace_back(strTrimRight(text));
  }
  int stringCount() const { return static_cast<int>(texts_.size()); }
  void freeStrings() { texts_.clear(); }

  // Valid until the texts change or go. A blank text ends the list for its reader.
  char** buildPointers() {
    pointers_.clear();
    for (std::string& text : texts_) pointers_.push_back(text.empty() ? nullptr : text.data());
    pointers_.push_back(nullptr);
    return pointers_.data();
  }

 private:
  std::vector<std::string> texts_;
  std::vector<char*> pointers_;
};

}  // namespace vortan
