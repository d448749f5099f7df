/*
 * Reads and formats numbers kept as text. Both field readers share one template, which cuts out a
 * field and converts it as a whole.
 */
#include "library/text/numbers.h"

#include <algorithm>
#include <optional>

#include "common/text/characters.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr int mostDigits = 20;

template <typename Value>
bool csvField(std::string_view text, int number, Value& value) {
  value = 0;
  // Each turn drops one field with its comma: for field 2 of "4,7,9" the rest is "7,9", cut to "7"
  // below. A number below 1 reads the first field.
  for (; number > 1; --number) {
    const std::size_t comma = text.find(',');
    if (comma == std::string_view::npos) return false;
    text.remove_prefix(comma + 1);
  }
  const std::optional<Value> found = wholeNumber<Value>(text.substr(0, text.find(',')));
  value = found.value_or(Value{});
  return found.has_value();
}

}  // namespace

// The zeros of a negative value stand before its sign: "0-1.50".
std::string strFromRealPadded(float value, int decimals, int width) {
  return strPadLeft(strFromRealDp(value, decimals), std::min(width, mostDigits), '0');
}

bool strCsvFieldReal(std::string_view text, int number, float& value) {
  return csvField(text, number, value);
}
bool strCsvFieldInt(std::string_view text, int number, int& value) {
  return csvField(text, number, value);
}

bool is_number_text(std::string_view text) {
  text = strTrim(text);
  const auto points = std::ranges::count(text, '.');
  // More characters than points means at least one digit, so "" and "." are refused.
  return points <= 1 && std::ssize(text) > points &&
         std::ranges::all_of(text, [](char c) { return c == '.' || isDigit(c); });
}

}  // namespace vortan
