// Text in the 8-bit code page that GIS programs on Windows write, 1252 or "WindowsLatin1".
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// Valid UTF-8 passes unchanged; other text is taken for the code page.
void windowsLatin1ToUtf8(std::string& text);
bool fitsWindowsLatin1(std::string_view text);
// Characters that the code page lacks become "?".
void utf8ToWindowsLatin1(std::string& text);

}  // namespace vortan
