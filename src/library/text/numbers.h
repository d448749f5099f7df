// Numbers with leading zeros, in fields between commas, and without a sign.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/text/numbers.h"

namespace vortan {

inline std::string strFromInt8(std::int64_t value) { return strFromInt(value); }
inline std::string strFromInt8Padded(std::int64_t value, int width) {
  return strFromIntPadded(value, width);
}
std::string strFromRealPadded(float value, int decimals, int width);

// Field n of a comma-separated text; false and 0 when it is missing, blank or no number.
bool strCsvFieldReal(std::string_view text, int number, float& value);
bool strCsvFieldInt(std::string_view text, int number, int& value);

bool is_number_text(std::string_view text);  // "12", "12.5", ".5": no sign, no exponent

}  // namespace vortan
