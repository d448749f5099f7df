// Rows of a table as text: fields of 12 characters with commas between them, in which numbers stand
// at the right. Fields are filled in any order; those left out stay blank.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::stormseries {

class FieldBlock {
 public:
  static constexpr std::size_t width = 12;

  explicit FieldBlock(std::size_t fieldsInRow) : fieldsInRow_(fieldsInRow) {}

  void start(std::size_t rows);
  void put(std::size_t row, std::size_t field, double value, int decimals);
  // A flow, with 3 decimals. Nearly all that the program writes goes through here.
  void put(std::size_t row, std::size_t field, float value);
  std::string_view finish();

 private:
  struct Wide {
    std::size_t position;
    std::string text;
  };

  std::size_t position(std::size_t row, std::size_t field) const {
    return (row * fieldsInRow_ + field) * (width + 1);
  }

  std::size_t fieldsInRow_;
  std::string text_;
  std::vector<Wide> wide_;  // numbers that need more room than their field has
};

}  // namespace vortan::stormseries
