// Writes the cells of ESRI ASCII grids (asc.h).
#include <algorithm>
#include <bit>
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

struct Layout {
  enum class Kind { decimal, exponent, integer };
  Kind kind = Kind::decimal;
  int width = 0;  // every value takes it; the first character is blank
  int decimals = 0;
  float noData = 0.0F;
  std::size_t noDataWidth = 0;
  std::string emptyRow{};  // of cells without data
};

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
  char* end = writeDecimals(text, isInteger ? std::round(number) : number, layout.decimals);
  if (!isInteger && layout.decimals == 0 && std::isfinite(value)) *end++ = '.';
  return std::string(text, end);
}

// Writes a value up to `end` and returns its begin, or that of some blanks before it.
char* writeValue(char* end, float value, const Layout& layout) {
  if (layout.kind == Layout::Kind::decimal && layout.decimals > 0)
    return writeDecimalsUpTo(end, static_cast<double>(value), layout.decimals);
  return std::ranges::copy_backward(textOf(value, layout), end).out;
}

// 0 and the values of a grid lie between these.
struct Range {
  float least = 0.0F, greatest = 0.0F;
  bool hasEmpty = false;  // some cells hold no data

  void add(float value) {
    least = std::min(least, value);
    greatest = std::max(greatest, value);
  }
  // An infinite one counts as the largest number.
  float magnitude() const {
    return std::min(std::max(std::abs(least), greatest), std::numeric_limits<float>::max());
  }
};

// The bits of a real number as a whole number that sorts like it, and back: several whole numbers
// are compared at a time.
constexpr std::int32_t sortable(std::int32_t bits) { return bits ^ (bits >> 31 & 0x7fffffff); }

Range rangeOf(std::span<const float> cells, float noData) {
  Range range;
  std::mutex mutex;
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    std::int32_t least = 0, greatest = 0, empty = 0;
    for (const float cell :
         cells.subspan(static_cast<std::size_t>(from), static_cast<std::size_t>(to - from))) {
      const bool isEmpty = cell == noData;
      const std::int32_t value = isEmpty ? 0 : sortable(std::bit_cast<std::int32_t>(cell));
      least = std::min(least, value);
      greatest = std::max(greatest, value);
      empty |= isEmpty;
    }
    const std::scoped_lock lock(mutex);
    for (const std::int32_t end : {least, greatest}) range.add(std::bit_cast<float>(sortable(end)));
    range.hasEmpty |= empty != 0;
  });
  return range;
}

int widthFor(const Range& range, const Layout& layout, int given) {
  if (layout.kind == Layout::Kind::exponent) return 12;
  if (given > 0) {
    const auto longest =
        std::max(textOf(range.least, layout).size(), textOf(range.greatest, layout).size());
    return std::max(given, 1 + static_cast<int>(longest));
  }
  char digits[50];
  const auto whole = writeDecimals(digits, static_cast<double>(range.magnitude()), 0) - digits;
  const int behind = layout.kind == Layout::Kind::integer ? 0 : 1 + layout.decimals;
  return static_cast<int>(whole) + behind + 2;  // a blank and a sign
}

Layout chooseLayout(const GridHeader& header, std::span<const float> cells, const AscForm& form) {
  const auto noData = static_cast<float>(header.noData);
  Layout layout{.decimals = std::clamp(form.decimals, 0, 15), .noData = noData};
  Range range = rangeOf(cells, noData);
  // Values that would lose most of their digits to the decimals.
  const double small = std::min(0.01, std::pow(10.0, 1 - layout.decimals));
  if (form.isInteger) {
    layout.kind = Layout::Kind::integer;
    layout.decimals = 0;
  } else if (form.width == 0 && range.magnitude() > 0.0F && range.magnitude() < small) {
    layout.kind = Layout::Kind::exponent;
  }
  // Programs that compare cells with the header find the same number in both.
  std::string text = textOf(noData, layout);
  const std::string inHeader = noDataText(noData);
  if (wholeNumber<double>(text) != wholeNumber<double>(inHeader))
    text = inHeader;
  else if (range.hasEmpty)
    range.add(noData);
  layout.width = widthFor(range, layout, form.width);
  text = strPadLeft(text, std::max(layout.width, static_cast<int>(text.size()) + 1), ' ');
  layout.noDataWidth = text.size();
  for (std::int64_t i = 0; i < header.columns; ++i) layout.emptyRow += text;
  return layout;
}

// Text is written from its end on: what stands before a field may be overwritten by then.
constexpr std::size_t roomBefore = 32;

// Writes the row up to `end` and returns its begin.
char* writeRow(char* end, std::span<const float> row, const Layout& layout) {
  *--end = '\n';
  for (auto cell = row.rbegin(); cell != row.rend();) {
    if (*cell == layout.noData) {
      const auto next =
          std::find_if(cell, row.rend(), [&](float value) { return value != layout.noData; });
      const std::size_t length = static_cast<std::size_t>(next - cell) * layout.noDataWidth;
      end -= length;
      std::memcpy(end, layout.emptyRow.data(), length);
      cell = next;
      continue;
    }
    char* const field = end - layout.width;
    std::memset(end - roomBefore, ' ', roomBefore);
    char* at = std::min(end - roomBefore, writeValue(end, *cell++, layout));
    while (at > field) *--at = ' ';
    end = field;
  }
  return end;
}

}  // namespace

void writeAscCells(FileUnit& unit, const GridHeader& header, std::span<const float> cells,
                   const AscForm& form) {
  const Layout layout = chooseLayout(header, cells, form);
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
