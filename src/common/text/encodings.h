// Encodings at the suite's borders. Its own texts are UTF-8. GIS programs on Windows write an 8-bit
// code page, 1252 or "WindowsLatin1", which holds Latin-1.
#pragma once

#include <string>
#include <string_view>

#include "common/text/bytes.h"

namespace vortan {

bool isUtf8(std::string_view text);

// Valid UTF-8 passes unchanged; other text is taken for the code page.
void windowsLatin1ToUtf8(std::string& text);
std::string strLatin1ToUtf8(std::string_view text);  // the same, without trailing blanks
bool fitsWindowsLatin1(std::string_view text);
// Characters that the code page lacks become "?".
void utf8ToWindowsLatin1(std::string& text);

// UTF-16 as UTF-8. Part of a character at the end stays in `bytes`.
std::string takeUtf16(std::string& bytes, ByteOrder order);

// UTF-8 in the local 8-bit code page; here that is UTF-8 itself, so valid text passes unchanged.
std::string strUtf8ToLocal(std::string_view text);

}  // namespace vortan
