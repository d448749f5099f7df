/*
 * Turns values into the text that a file's columns take, and finds the width of text columns.
 * Results are views of the value's own text, of the argument or of the caller's buffer, so they
 * last only as long as these do.
 */
#include "common/gis/stored_text.h"

#include <algorithm>

#include "common/text/characters.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// "-12.5", as nearly all numbers are: it stands in every file as it is.
bool isPlainNumber(std::string_view text) {
  if (text.starts_with('-')) text.remove_prefix(1);
  // At least one digit and at most one point: "-12.5" passes, while "-", "1.2.3" and "1e3" take
  // the longer way.
  bool hasDigit = false, hasPoint = false;
  for (const char c : text) {
    if (!isDigit(c) && (c != '.' || hasPoint)) return false;
    (c == '.' ? hasPoint : hasDigit) = true;
  }
  return hasDigit;
}

}  // namespace

std::string_view storedText(GisFieldType type, const GisValue& value, std::string& buffer) {
  const std::string_view text = value.text(buffer);
  if (!isNumber(type)) return strTrimRight(text);
  if (isPlainNumber(text)) return text;
  if (!value.isNumber()) return {};
  // "1.5D+02" ends at the D elsewhere, and a whole number at its exponent.
  const bool isReal = type == GisFieldType::real || type == GisFieldType::decimal;
  if (text.find_first_of(isReal ? "dD" : "dDeE") == text.npos) return strTrim(text);
  const std::optional<std::int64_t> whole = value.integer();
  // The number is known to exist, since isNumber() held above. A real "1.5D+02" becomes "150".
  return buffer = whole ? strFromInt(*whole) : shortestText(*value.real());
}

int textWidth(const GisField& field) {
  constexpr int usualText = 100, mostText = 254;
  // With no declared width, a needed 120 gives 120 and a needed 300 gives 254.
  return std::min(std::max(field.width > 0 ? field.width : usualText, field.neededWidth), mostText);
}

std::string_view spelledOut(std::string_view digits, std::string_view pattern,
                            std::string& buffer) {
  if (digits.size() < 8 || !std::ranges::all_of(digits, isDigit)) return digits;
  std::string text(pattern);
  std::size_t next = 0;
  // Digits replace those of the pattern from the left, and what is left over on either side stays
  // or is dropped: "20240131" in dateTimePattern gives "2024-01-31T00:00:00.000".
  for (char& character : text)
    if (isDigit(character) && next < digits.size()) character = digits[next++];
  return buffer = std::move(text);
}

}  // namespace vortan
