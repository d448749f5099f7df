// The kinds of results: the short codes of -type and the names that datasets have in files.
#pragma once

#include <string_view>

namespace vortan::resultcast {

struct ResultType {
  std::string_view code;  // some stand for two names
  std::string_view name;
};
// The last name with this code, in any case: "v" is the vector; "" for none.
std::string_view resultTypeWithCode(std::string_view code);
const ResultType* resultTypeNamed(std::string_view name);  // nullptr: none

}  // namespace vortan::resultcast
