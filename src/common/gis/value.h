// The attribute values of an object: each is a text, a number or nothing. Nothing stays nothing: a
// missing level isn't a level of 0 m.
#pragma once

#include <cmath>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace vortan {

// Texts are views. What a layer gives is valid until its next object; whoever keeps it copies it.
class GisValue {
 public:
  GisValue() = default;  // nothing
  // A text, or a number as it stood in its file.
  template <std::convertible_to<std::string_view> Text>
  GisValue(const Text& text) : value_(std::string_view(text)) {}
  template <std::integral Integer>
  GisValue(Integer value) : value_(Whole{static_cast<std::int64_t>(value), 0}) {}
  // In the shortest form that reads back as the same number. NaN and infinity are nothing.
  GisValue(float value) {
    if (std::isfinite(value)) value_ = value;
  }
  GisValue(double value) {
    if (std::isfinite(value)) value_ = value;
  }
  // In the form of a fixed field: {z, 16, 3}. The width shows in .mid files.
  GisValue(std::optional<double> value, int width, int decimals);
  GisValue(std::int64_t value, int width) : value_(Whole{value, width}) {}

  bool isNone() const { return std::holds_alternative<std::monostate>(value_); }
  // Nothing unless the whole value is a number of that kind.
  std::optional<double> real() const;
  bool isNumber() const { return isText() ? real().has_value() : !isNone(); }
  std::optional<std::int64_t> integer() const;
  // Numbers without the blanks of their width. "" for nothing.
  std::string text() const;
  std::string_view text(std::string& buffer) const;  // which holds what isn't text already

  // As it is shown in lines, without quotes.
  void appendTo(std::string& line) const;
  bool isText() const { return std::holds_alternative<std::string_view>(value_); }

 private:
  struct Whole {
    std::int64_t value;
    int width;
  };
  struct Fixed {
    double value;
    std::int16_t width, decimals;
  };
  std::variant<std::monostate, std::string_view, Whole, float, double, Fixed> value_;
};

// In a fixed field with at least so many decimals. Numbers that have more are written with up to
// seven: a roughness of 0.0125 isn't one of 0.013.
template <typename Real>
GisValue inFull(Real value, int width, int decimals) {
  constexpr int most = 7;
  double scale = std::pow(10.0, decimals);
  while (decimals < most && static_cast<Real>(std::round(value * scale) / scale) != value) {
    ++decimals;
    scale *= 10;
  }
  return {value, width, decimals};
}

// The values by column, from 0. Behind the last one there is nothing.
class GisRecord {
 public:
  GisRecord() = default;
  GisRecord(std::initializer_list<GisValue> values) : values_(values) {}

  const GisValue& operator[](std::size_t column) const {
    static const GisValue none;
    return column < values_.size() ? values_[column] : none;
  }
  std::size_t size() const { return values_.size(); }
  auto begin() const { return values_.begin(); }
  auto end() const { return values_.end(); }

  void add(const GisValue& value) { values_.push_back(value); }
  void set(std::size_t column, const GisValue& value) { values_[column] = value; }
  void clear() { values_.clear(); }  // memory is kept

 private:
  std::vector<GisValue> values_;
};

}  // namespace vortan
