#include <algorithm>
#include <atomic>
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

constexpr std::int64_t pieceCells = 1 << 16;

constexpr int exponentWidth = 12;

struct Layout {
  enum class Kind { decimal, exponent, integer };
  Kind kind = Kind::decimal;
  int width = 0;  // every value takes it; the first character is blank
  int decimals = 0;
  double scale = 1.0;  // 10^decimals
  float noData = 0.0F;
  std::string noDataField;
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
  layout.scale = std::pow(10.0, layout.decimals);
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
  const std::size_t width = std::max(static_cast<std::size_t>(layout.width), text.size() + 1);
  layout.noDataField = strPadLeft(text, static_cast<int>(width), ' ');
  return layout;
}

// Fills a field from its end with a value that has few enough digits. False, with nothing written,
// for others. Half the time of a run may pass here.
bool fillField(char* field, float value, const Layout& layout) {
  // Single precision leaves room for the power of ten, so the product is exact. Adding 2^52 rounds
  // it as printf does, as that leaves no room for a fraction.
  constexpr int mostDecimals = 9;
  constexpr double wholeOnly = 0x1p52;
  if (layout.kind != Layout::Kind::decimal || layout.decimals > mostDecimals) return false;
  const double scaled = std::abs(static_cast<double>(value)) * layout.scale;
  if (!(scaled < 0x1p51)) return false;
  std::uint64_t digits =
      std::bit_cast<std::uint64_t>(scaled + wholeOnly) - std::bit_cast<std::uint64_t>(wholeOnly);
  char* at = field + layout.width;
  const auto putDigit = [&] {
    *--at = static_cast<char>('0' + digits % 10);
    digits /= 10;
  };
  for (int i = 0; i < layout.decimals; ++i) putDigit();
  *--at = '.';
  do putDigit();
  while (digits > 0);
  if (std::signbit(value)) *--at = '-';
  while (at != field) *--at = ' ';
  return true;
}

// "0.5100E-02": four digits behind the point, the first of them not 0.
std::string exponentText(float value) {
  char digits[32];  // d.ddde-xx
  std::to_chars(digits, std::end(digits), std::abs(value), std::chars_format::scientific, 3);
  int exponent = 0;
  const char* const exponentAt = digits + (digits[6] == '+' ? 7 : 6);
  std::from_chars(exponentAt, exponentAt + 3, exponent);
  if (value != 0.0F) ++exponent;
  return joined(std::signbit(value) ? "-0." : "0.", std::string_view(digits, 1),
                std::string_view(digits + 2, 3), exponent < 0 ? "E-" : "E+",
                strFromIntPadded(std::abs(exponent), 2));
}

std::string textOf(float value, const Layout& layout) {
  if (layout.kind == Layout::Kind::exponent) return exponentText(value);
  if (layout.kind == Layout::Kind::integer) return strFromInt(std::llround(value));
  char text[400];
  char* end = writeDecimals(text, static_cast<double>(value), layout.decimals);
  if (layout.decimals == 0 && std::isfinite(value)) *end++ = '.';
  return std::string(text, end);
}

// Appends the row to the text and returns its end.
char* writeRow(char* out, std::span<const float> row, const Layout& layout) {
  const auto width = static_cast<std::size_t>(layout.width);
  for (const float value : row) {
    if (value == layout.noData) {
      std::memcpy(out, layout.noDataField.data(), layout.noDataField.size());
      out += layout.noDataField.size();
      continue;
    }
    if (!fillField(out, value, layout)) {
      const std::string text = textOf(value, layout);
      std::memset(out, ' ', width - text.size());
      std::memcpy(out + width - text.size(), text.data(), text.size());
    }
    out += width;
  }
  *out = '\n';
  return out + 1;
}

}  // namespace

void writeAscCells(FileUnit& unit, const GridHeader& header, std::span<const float> cells,
                   int decimals, AscNumbers numbers) {
  const Layout layout = chooseLayout(cells, static_cast<float>(header.noData), decimals, numbers);
  const auto columns = static_cast<std::size_t>(header.columns);
  const std::int64_t rowsInPiece = std::max<std::int64_t>(1, pieceCells / header.columns);
  const std::size_t rowLength = columns * layout.noDataField.size() + 1;
  const std::int64_t pieces = (header.rows + rowsInPiece - 1) / rowsInPiece;
  struct Text {
    std::vector<char> room;
    std::size_t length = 0;
  };
  const auto newText = [&] {
    return Text{std::vector<char>(rowLength * static_cast<std::size_t>(rowsInPiece))};
  };
  const auto make = [&](Text& text, std::int64_t piece) {
    const std::int64_t from = header.rows - piece * rowsInPiece;
    const std::int64_t to = std::max<std::int64_t>(0, from - rowsInPiece);
    char* end = text.room.data();
    for (std::int64_t row = from - 1; row >= to; --row)
      end = writeRow(end, cells.subspan(static_cast<std::size_t>(row) * columns, columns), layout);
    text.length = static_cast<std::size_t>(end - text.room.data());
  };
  inOrder(pieces, newText, make, [&](const Text& text, std::int64_t) {
    unit.write({text.room.data(), text.length});
  });
}

}  // namespace vortan
