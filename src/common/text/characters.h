// Tests and letter case of single characters: ASCII only, never by the locale.
#pragma once

namespace vortan {

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr char upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
constexpr char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
constexpr bool isLetter(char c) { return lower(c) >= 'a' && lower(c) <= 'z'; }
constexpr bool isAlnum(char c) { return isDigit(c) || isLetter(c); }
constexpr bool isQuote(char c) { return c == '"' || c == '\''; }

}  // namespace vortan
