/*
 * Converts an attribute value between the form in which it is held and the number or text that a
 * caller wants. Text output goes through appendTo, and real() reads floats, fixed fields and texts
 * back from that text, so number and display agree.
 */
#include "common/gis/value.h"

#include <cmath>

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Merges lambdas into one callable, from which std::visit picks the overload for the type held.
template <typename... Cases>
struct Overloaded : Cases... {
  using Cases::operator()...;
};

}  // namespace

GisValue::GisValue(std::optional<double> value, int width, int decimals) {
  // A missing or non-finite number leaves the variant at its first alternative, which is nothing.
  if (value && std::isfinite(*value))
    value_ = Fixed{*value, static_cast<std::int16_t>(width), static_cast<std::int16_t>(decimals)};
}

std::optional<double> GisValue::real() const {
  if (const auto* whole = std::get_if<Whole>(&value_)) return static_cast<double>(whole->value);
  if (const auto* number = std::get_if<double>(&value_)) return *number;
  if (isNone()) return std::nullopt;
  std::string buffer;  // a float has the value that its text shows, like a fixed field
  // The float nearest to 0.1 gives 0.1 here, where a cast would give 0.10000000149.
  return wholeNumber<double>(text(buffer));
}

std::optional<std::int64_t> GisValue::integer() const {
  if (const auto* whole = std::get_if<Whole>(&value_)) return whole->value;
  // Read directly, because a double would turn 9007199254740993 into 9007199254740992.
  if (const auto* text = std::get_if<std::string_view>(&value_))
    if (const std::optional<std::int64_t> value = wholeNumber<std::int64_t>(*text)) return value;
  const std::optional<double> value = real();
  // The limit lies below 2^63, so the cast can't overflow. 2.5 has no integer, 3.0 gives 3.
  if (!value || std::abs(*value) >= 9e18 || *value != std::floor(*value)) return std::nullopt;
  return static_cast<std::int64_t>(*value);
}

std::string GisValue::text() const {
  std::string buffer;
  return std::string(text(buffer));
}

std::string_view GisValue::text(std::string& buffer) const {
  // A text is returned as it is and leaves the buffer alone; anything else is a view into the
  // buffer, valid until that changes.
  if (const auto* text = std::get_if<std::string_view>(&value_)) return *text;
  buffer.clear();
  appendTo(buffer);
  return strTrim(buffer);
}

void GisValue::appendTo(std::string& line) const {
  std::visit(
      Overloaded{[](std::monostate) {}, [&](std::string_view text) { line += text; },
                 [&](Whole whole) { appendFixed(line, whole.value, whole.width); },
                 [&](float value) { line += shortestText(value); },
                 [&](double value) { line += shortestText(value); },
                 [&](Fixed fixed) { appendFixed(line, fixed.value, fixed.width, fixed.decimals); }},
      value_);
}

}  // namespace vortan
