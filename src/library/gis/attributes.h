// The record of an object for those who fill it value by value, each with its type checked.
//
//   GENERICATTRIBUTES values(gisReadHeader(input).fields);
//   values.setText(1, "north");
//   values.setDouble(2, 12.5);
//   gisWriteRecordGA(output, object, values);
//
// A value that was never set is none. A wrong type or number is reported and changes nothing.
// csvFieldAtPosition finds a value in a record that is still a line of text.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "common/gis/layer.h"

namespace vortan {

class GENERICATTRIBUTES {
 public:
  explicit GENERICATTRIBUTES(std::vector<GisField> fields);
  void clear();  // the values

  // Fields count from 1.
  void setInteger(int field, std::int64_t value) { set(field, value); }
  void setDouble(int field, double value) { set(field, value); }
  void setText(int field, std::string_view value) { set(field, std::string(value)); }  // and dates
  void setLogical(int field, bool value) { set(field, value); }
  // Decimals that a real number is rounded to, halves away from zero: at first those that its layer
  // declares. -1: it isn't rounded.
  void setPrecision(int field, int decimals);
  std::optional<int> getPrecision(int field) const;

  std::optional<std::int64_t> getInteger(int field) const { return get<std::int64_t>(field); }
  std::optional<double> getDoubleRounded(int field) const;
  std::optional<std::string> getText(int field) const { return get<std::string>(field); }
  std::optional<bool> getLogical(int field) const { return get<bool>(field); }
  std::string getAsText(int field) const;  // whatever its type

  GisRecord record() const;  // valid until a value changes

 private:
  using Value = std::variant<std::monostate, std::int64_t, double, std::string, bool>;

  bool ValidateField(int field, const Value& value, bool isWriting) const;
  template <typename Type>
  void set(int field, Type value) {
    if (ValidateField(field, value, true)) values_[static_cast<std::size_t>(field - 1)] = value;
  }
  template <typename Type>
  std::optional<Type> get(int field) const {
    if (!ValidateField(field, Type(), false)) return std::nullopt;
    const auto* value = std::get_if<Type>(&values_[static_cast<std::size_t>(field - 1)]);
    return value ? std::optional(*value) : std::nullopt;
  }
  GisValue valueOf(std::size_t column) const;

  std::vector<GisField> fields_;
  std::vector<Value> values_;
};

inline void gisWriteRecordGA(int gisID, const GIS_OBJECT_TYPE& object,
                             const GENERICATTRIBUTES& values) {
  gisWriteObject(gisID, object, values.record());
}

// The field of a comma-separated line that covers a 1-based position; those behind the first begin
// with their comma. "" when there is none.
std::string csvFieldAtPosition(std::string_view line, int position);

}  // namespace vortan
