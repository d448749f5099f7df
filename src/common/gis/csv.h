// Fields of comma-separated lines by the place of a character in them.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// The field that covers a 1-based position; those behind the first begin with their comma. "" when
// there is none.
std::string csvFieldAtPosition(std::string_view line, int position);

}  // namespace vortan
