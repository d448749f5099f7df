/*
 * Holds one value for each field of a layer, in a variant that stays empty until it is set. The
 * typed setters and getters go through ValidateField, so a stored value has the type that its
 * field calls for. valueOf turns it into the form for output and rounds it there; record,
 * getAsText and getDoubleRounded share it and so agree on decimals. What is stored stays
 * unrounded, so a later setPrecision works on the full number. csvFieldAtPosition stands apart and
 * needs only its text.
 */
#include "library/gis/attributes.h"

#include <cmath>
#include <utility>

#include "common/messages/messages.h"
#include "common/text/about.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "library/text/regular_expressions.h"

namespace vortan {
namespace {

// The types that are held as double and have a precision.
bool isReal(GisFieldType type) {
  return type == GisFieldType::decimal || type == GisFieldType::real;
}

}  // namespace

// values_ takes its size from fields_, not from the parameter, which has been moved from by then.
// This relies on fields_ being declared first.
GENERICATTRIBUTES::GENERICATTRIBUTES(std::vector<GisField> fields)
    : fields_(std::move(fields)), values_(fields_.size()) {
  // Only a declared 0 turns into "not rounded". A 0 given to setPrecision later does round to
  // whole numbers.
  for (GisField& field : fields_)
    if (field.decimals == 0) field.decimals = -1;  // the layer declares none
}

// Every value is unset again, while precisions stay as they are.
void GENERICATTRIBUTES::clear() { values_.assign(fields_.size(), {}); }

// Getters pass a default value of the type they ask for, so the check is about the request and not
// about what is stored. Reading an unset field therefore passes here and gives nothing, without a
// message.
bool GENERICATTRIBUTES::ValidateField(int field, const Value& value, bool isWriting) const {
  if (field < 1 || std::cmp_greater(field, fields_.size())) {
    msgWrite(1, joined("Should not be here - please contact ", supportAddress,
                       " [ValidateField nFields] for field ", strFromInt(field)));
    return false;
  }
  const GisFieldType type = fields_[static_cast<std::size_t>(field - 1)].type;
  // Only the type of this sample matters. Reals are sorted out first, so what isNumber still takes
  // is held as a whole number; types not named here, such as dates, are held as text.
  const Value expected = isReal(type)                    ? Value(0.0)
                         : isNumber(type)                ? Value(std::int64_t{0})
                         : type == GisFieldType::logical ? Value(false)
                                                         : Value(std::string());
  if (value.index() == expected.index()) return true;
  msgWrite(1, joined(isWriting ? "ERROR 0663 - Trying to write" : "ERROR 0664 - Trying to read",
                     " incorrect attribute for field ", strFromInt(field)));
  return false;
}

// A number out of range is passed over without a message. On a field that isn't real the decimals
// have no effect, as valueOf uses them for doubles only.
void GENERICATTRIBUTES::setPrecision(int field, int decimals) {
  if (field >= 1 && std::cmp_less_equal(field, fields_.size()))
    fields_[static_cast<std::size_t>(field - 1)].decimals = decimals;
}

std::optional<int> GENERICATTRIBUTES::getPrecision(int field) const {
  const bool isField = field >= 1 && std::cmp_less_equal(field, fields_.size());
  if (isField && isReal(fields_[static_cast<std::size_t>(field - 1)].type))
    return fields_[static_cast<std::size_t>(field - 1)].decimals;
  msgWrite(1,
           joined("ERROR 0664 - Trying to read precision for non-float field ", strFromInt(field)));
  return std::nullopt;
}

std::optional<double> GENERICATTRIBUTES::getDoubleRounded(int field) const {
  const std::optional<double> value = get<double>(field);
  // get has ruled out wrong fields and unset values, so the index is valid and the value a double.
  return value ? valueOf(static_cast<std::size_t>(field - 1)).real() : value;
}

std::string GENERICATTRIBUTES::getAsText(int field) const {
  const bool isField = field >= 1 && std::cmp_less_equal(field, fields_.size());
  return isField ? valueOf(static_cast<std::size_t>(field - 1)).text() : "";
}

GisValue GENERICATTRIBUTES::valueOf(std::size_t column) const {
  const Value& value = values_[column];
  const int decimals = fields_[column].decimals;
  if (const auto* number = std::get_if<double>(&value)) {
    if (decimals < 0) return *number;
    // With 2 decimals, 0.125 becomes 12.5, then 13, then 0.13; -0.125 becomes -0.13.
    const double scale = std::pow(10.0, decimals);
    return {std::round(*number * scale) / scale, 0, decimals};
  }
  if (const auto* whole = std::get_if<std::int64_t>(&value)) return *whole;
  if (const auto* text = std::get_if<std::string>(&value)) return *text;
  if (const auto* logical = std::get_if<bool>(&value)) return *logical ? "T" : "F";
  return {};
}

GisRecord GENERICATTRIBUTES::record() const {
  GisRecord record;
  for (std::size_t column = 0; column < values_.size(); ++column) record.add(valueOf(column));
  return record;
}

std::string csvFieldAtPosition(std::string_view line, int position) {
  // A quoted field may hold commas and doubled quotes, and one whose quote isn't closed runs to
  // the end.
  constexpr std::string_view pattern =
      R"re((?:,|\n|^)("(?:(?:"")*[^"]*)*(?:"|$)|[^",\n]*|(?:\n|$)))re";
  const int count = strRegexCount(pattern, line, RegexCase::sensitive);
  int start = 0;
  for (int i = 1; i <= count; ++i) {
    std::string field = strRegexMatch(pattern, line, i, RegexCase::sensitive);
    const int length = static_cast<int>(strTrimRight(field).size());
    if (start <= position && position <= start + length) return field;
    start += length + 1;
  }
  return "";
}

}  // namespace vortan
