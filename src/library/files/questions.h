// Questions on the console, and texts from a file one by one.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

bool ENTEX_ASK_YES_NO(std::string_view question);
void ENTEX_READ_FLAGS();

// The next text of a file in the free format; blank lines before it are passed. What follows it on
// its line is passed too. True when there is none.
bool strReadTextEof(int unit, std::string& text);

}  // namespace vortan
