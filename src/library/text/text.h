// Blanks, words and ends of texts. Quotes are as in common/text/text.h.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

std::string strCollapseBlanks(std::string_view text);  // one in place of several
// Takes the first word off the text. One in quotes may hold blanks.
void strPopWord(std::string& word, std::string& text);
// Puts the tail in place of the last `count` characters.
std::string strReplaceTail(std::string_view text, int count, std::string_view tail);
// UTF-8 in the local 8-bit code page; here that is UTF-8 itself, so valid text passes unchanged.
std::string strUtf8ToLocal(std::string_view text);

}  // namespace vortan
