// Numbers to text and back, always with "." and never by the locale.
//
// A number that needs more room than usual is written in the shortest form that reads back as the
// same value. Reading takes the first value of a text in the free format (free_format.h).
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace vortan {

std::string strFromInt(std::int64_t value);
inline std::string strFromInt8(std::int64_t value) { return strFromInt(value); }
std::string strFromIntPadded(std::int64_t value, int width);  // leading zeros, 20 digits at most
inline std::string strFromInt8Padded(std::int64_t value, int width) {
  return strFromIntPadded(value, width);
}
// Decimals by magnitude, trailing zeros cut, the point stays: "12.", "0.25".
std::string strFromReal(float value);      // about 4 digits
std::string strFromRealFine(float value);  // about 10 digits
std::string strFromDouble(double value);   // about 10 digits
std::string strFromRealDp(float value, int decimals);
std::string strFromDoubleDp(double value, int decimals);
std::string strFromRealPadded(float value, int decimals, int width);
// The shortest text that reads back as the same number, with an exponent below 0.0001 and from
// 1e16.
std::string shortestText(float value);
std::string shortestText(double value);

// False for a text that holds no number of the wanted kind; the value is then unchanged.
bool strReadInt(std::string_view text, int& value);
bool strReadInt8(std::string_view text, std::int64_t& value);
bool strReadReal(std::string_view text, float& value);
bool strReadDouble(std::string_view text, double& value);
// The number that the whole text is, but for blanks around it. Nothing for infinity and NaN.
template <typename Number>
std::optional<Number> wholeNumber(std::string_view text);
// Field n of a comma-separated text; false and 0 when it is missing, blank or no number.
bool strCsvFieldReal(std::string_view text, int number, float& value);
bool strCsvFieldInt(std::string_view text, int number, int& value);

bool strLooksNumeric(std::string_view text);
bool strIsDigits(std::string_view text);
bool is_number_text(std::string_view text);  // "12", "12.5", ".5": no sign, no exponent
// Values in a line; negative when a character that belongs to no number stopped the count.
int strCountNumbers(std::string_view line);

// The fixed field: a number right-aligned in a column of a table. The width is the least width: a
// number that needs more room takes it, and a blank keeps it apart from a value that ends right
// before it. Zero decimals keep the point ("12."). NaN and infinity are written as such.
void appendFixed(std::string& line, double value, int width, int decimals);
void appendFixed(std::string& line, std::int64_t value, int width);
inline void appendFixed(std::string& line, int value, int width) {
  appendFixed(line, static_cast<std::int64_t>(value), width);
}

// How many decimals places and distances need whose neighbours lie so far apart: the usual ones,
// but for lengths below 0.01, as grids in degrees and kerbs have them, so many that they show a
// thousandth of it. 0 and NaN are no lengths.
int decimalsFor(double length, int usual);
// The same by the average way from one place to the next: from 5 cm on the usual ones, below so
// many that they show a ten-thousandth of it.
int decimalsForSteps(double average, int usual);

// Fast building blocks for files of millions of numbers. The first writes exactly `decimals`
// decimals (30 at most), rounded as printf does, and returns the end. The buffer has room for at
// least 350 characters; what lies behind the end may be overwritten.
char* writeDecimals(char* out, double value, int decimals);
// The same up to `end`; the result is the begin. What lies up to nine characters before `end` may
// be overwritten, with blanks.
char* writeDecimalsUpTo(char* end, double value, int decimals);
// Reads one number ("1.5", "-.5e3", "1D+2", "+7", "nan") at `begin`, to the last bit as strtod
// does, and returns the character after it, or `begin` when there is none.
const char* parseNumber(const char* begin, const char* end, double& value);
const char* parseNumber(const char* begin, const char* end, float& value);
const char* parseNumber(const char* begin, const char* end, std::int64_t& value);
const char* parseNumber(const char* begin, const char* end, int& value);

}  // namespace vortan
