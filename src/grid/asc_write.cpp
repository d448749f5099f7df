// Writes the cells of ESRI ASCII grids (asc.h).
#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>
#include <mutex>
#include <string>
#include <vector>

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/asc.h"
#include "grid/esri_header.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::int64_t pieceCells = 1 << 18;

constexpr int exponentWidth = 12;

struct Layout {
  enum class Kind { decimal, exponent, integer };
  Kind kind = Kind::decimal;
  int width = 0;  // every value takes it; the first character is blank
  int decimals = 0;
  float noData = 0.0F;
  std::size_t noDataWidth = 0;
  std::array<char, 32> noDataText{};  // at the end, behind blanks
};

// The largest magnitude among the cells with data; an infinite one counts as the largest number.
float largestMagnitude(std::span<const float> cells, float noData) {
  float largest = 0.0F;
  std::mutex mutex;
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    float found = 0.0F;
    for (const float value :
         cells.subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from)))
      found = std::max(found, value == noData ? 0.0F : std::abs(value));
    const std::scoped_lock lock(mutex);
    largest = std::max(largest, found);
  });
  return std::min(largest, std::numeric_limits<float>::max());
}

Layout chooseLayout(std::span<const float> cells, float noData, int decimals, AscNumbers numbers) {
  Layout layout;
  layout.noData = noData;
  layout.decimals = std::clamp(decimals, 0, 15);
  const float largest = largestMagnitude(cells, noData);
  char digits[50];
  const int wholeLength =
      static_cast<int>(writeDecimals(digits, static_cast<double>(largest), 0) - digits) + 1;
  // Values that would lose most of their digits to the decimals.
  const double smallest = std::min(0.01, std::pow(10.0, 1 - layout.decimals));
  if (numbers == AscNumbers::integer) {
    layout.kind = Layout::Kind::integer;
    layout.width = wholeLength + 1;
  } else if (largest > 0.0F && largest < smallest) {
    layout.kind = Layout::Kind::exponent;
    layout.width = exponentWidth;
  } else {
    layout.width = wholeLength + layout.decimals + 2;
  }
  const std::string text = noDataText(noData);
  layout.noDataWidth = std::max(static_cast<std::size_t>(layout.width), text.size() + 1);
  layout.noDataText.fill(' ');
  std::ranges::copy_backward(text, layout.noDataText.end());
  return layout;
}

// "0.5100E-02": four digits behind the point, the first of them not 0.
std::string exponentText(float value) {
  char digits[32];  // d.ddde-xx
  const char* const end =
      std::to_chars(digits, std::end(digits), std::abs(value), std::chars_format::scientific, 3)
          .ptr;
  int exponent = 0;
  std::from_chars(digits + (digits[6] == '+' ? 7 : 6), end, exponent);
  if (value != 0.0F) ++exponent;
  return joined(std::signbit(value) ? "-0." : "0.", std::string_view(digits, 1),
                std::string_view(digits + 2, 3), exponent < 0 ? "E-" : "E+",
                strFromIntPadded(std::abs(exponent), 2));
}

std::string textOf(float value, const Layout& layout) {
  if (layout.kind == Layout::Kind::exponent) return exponentText(value);
  const bool isInteger = layout.kind == Layout::Kind::integer;
  char text[400];
  const auto number = static_cast<double>(value);
  char* end = writeDecimals(text, isInteger ? std::round(number) : number, 0);
  if (!isInteger && std::isfinite(value)) *end++ = '.';
  return std::string(text, end);
}

// Writes a value up to `end` and returns its begin, or that of some blanks before it.
char* writeValue(char* end, float value, const Layout& layout) {
  if (layout.kind == Layout::Kind::decimal && layout.decimals > 0)
    return writeDecimalsUpTo(end, static_cast<double>(value), layout.decimals);
  return std::ranges::copy_backward(textOf(value, layout), end).out;
}

// Text is written from its end on: what stands before a field may be overwritten by then.
constexpr std::size_t roomBefore = 32;

// Writes the row up to `end` and returns its begin.
char* writeRow(char* end, std::span<const float> row, const Layout& layout) {
  *--end = '\n';
  for (std::size_t i = row.size(); i-- > 0;) {
    const bool isEmpty = row[i] == layout.noData;
    char* const field =
        end - (isEmpty ? layout.noDataWidth : static_cast<std::size_t>(layout.width));
    char* at = end - layout.noDataText.size();
    if (isEmpty)
      std::memcpy(at, layout.noDataText.data(), layout.noDataText.size());
    else
      at = writeValue(end, row[i], layout);
    while (at > field) *--at = ' ';
    end = field;
  }
  return end;
}

}  // namespace

void writeAscCells(FileUnit& unit, const GridHeader& header, std::span<const float> cells,
                   int decimals, AscNumbers numbers) {
  const Layout layout = chooseLayout(cells, static_cast<float>(header.noData), decimals, numbers);
  const auto columns = static_cast<std::size_t>(header.columns);
  const std::int64_t rowsInPiece = std::max<std::int64_t>(1, pieceCells / header.columns);
  const std::size_t rowLength = columns * layout.noDataWidth + 1;
  const std::int64_t pieces = (header.rows + rowsInPiece - 1) / rowsInPiece;
  struct Text {
    UnsetVector<char> room;
    std::string_view rows{};
  };
  const auto newText = [&] {
    return Text{UnsetVector<char>(roomBefore + rowLength * static_cast<std::size_t>(rowsInPiece))};
  };
  const auto make = [&](Text& text, std::int64_t piece) {
    const std::int64_t end = header.rows - piece * rowsInPiece;
    char* const textEnd = text.room.data() + text.room.size();
    char* at = textEnd;
    for (std::int64_t row = std::max<std::int64_t>(0, end - rowsInPiece); row < end; ++row)
      at = writeRow(at, cells.subspan(static_cast<std::size_t>(row) * columns, columns), layout);
    text.rows = {at, textEnd};
  };
  inOrder(pieces, newText, make, [&](const Text& text, std::int64_t) { unit.write(text.rows); });
}

}  // namespace vortan
