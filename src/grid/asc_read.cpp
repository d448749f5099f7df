#include <algorithm>
#include <cstring>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "grid/asc.h"
#include "grid/esri_header.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::size_t pieceSize = 1 << 20;

constexpr bool isBlank(char c) { return c == ' ' || c == '\t'; }

// Reads the values of a line into the row from `column` on, as far as there is room, and returns
// the column behind the last one. -1: something there is no number.
std::int64_t readFreeValues(std::string_view line, std::span<float> row, std::int64_t column) {
  FreeFormatReader reader(line);
  for (; column < std::ssize(row); ++column) {
    float value = noValue;
    const FreeValue found = reader.next(value);
    if (found == FreeValue::end) return column;
    if (found == FreeValue::error) return -1;
    row[static_cast<std::size_t>(column)] = value;
  }
  return column;
}

// The same, faster for numbers with nothing but blanks between them.
std::int64_t readValues(std::string_view line, std::span<float> row, std::int64_t column) {
  const char* at = line.data();
  const char* const end = at + line.size();
  for (std::int64_t next = column; next < std::ssize(row); ++next) {
    while (at != end && isBlank(*at)) ++at;
    if (at == end) return next;
    const char* const behind = parseNumber(at, end, row[static_cast<std::size_t>(next)]);
    if (behind == at || (behind != end && !isBlank(*behind)))
      return readFreeValues(line, row, column);
    at = behind;
  }
  return std::ssize(row);
}

std::span<float> rowOf(const GridHeader& header, std::span<float> cells, std::int64_t row) {
  return cells.subspan(static_cast<std::size_t>(row * header.columns),
                       static_cast<std::size_t>(header.columns));
}

// Some lines and the row that the first of them holds, if each holds a whole one.
struct Piece {
  std::vector<char> text;
  std::vector<std::string_view> lines;
  std::int64_t firstRow = 0;
  std::int64_t position = 0;  // of the text in the file
};

// Cuts the text into pieces, from the northern row on.
class PieceSource {
 public:
  PieceSource(FileUnit& unit, std::int64_t rows)
      : unit_(unit), rows_(rows), position_(unit.position()) {}

  // False when all rows were handed out or the file has ended.
  bool next(Piece& piece) {
    piece.lines.clear();
    if (rows_ == 0) return false;
    piece.firstRow = rows_ - 1;
    piece.position = position_;
    const std::size_t size = fill(piece.text);
    const char* const begin = piece.text.data();
    const char* const end = begin + size;
    const char* at = begin;
    while (at != end && rows_ > 0) {
      const void* found = std::memchr(at, '\n', static_cast<std::size_t>(end - at));
      const char* const lineEnd = found ? static_cast<const char*>(found) : end;
      if (!found && !atEnd_) break;
      const bool hasReturn = lineEnd != at && lineEnd[-1] == '\r';
      piece.lines.emplace_back(at, lineEnd - (hasReturn ? 1 : 0));
      at = found ? lineEnd + 1 : end;
      --rows_;
    }
    rest_.assign(at, end);
    position_ += at - begin;
    return !piece.lines.empty();
  }

  std::int64_t position() const { return position_; }  // behind the rows that were handed out

 private:
  // The rest of the last piece and what follows it in the file, one whole line at least.
  std::size_t fill(std::vector<char>& text) {
    text.resize(std::max({text.size(), pieceSize, rest_.size()}));
    std::ranges::copy(rest_, text.begin());
    std::size_t size = rest_.size();
    for (;;) {
      const std::size_t got = unit_.read(text.data() + size, text.size() - size);
      const bool hasLine = std::memchr(text.data() + size, '\n', got) != nullptr;
      size += got;
      atEnd_ = size < text.size();
      if (hasLine || atEnd_) return size;
      text.resize(text.size() * 2);
    }
  }

  FileUnit& unit_;
  std::int64_t rows_;
  std::int64_t position_;
  std::string rest_;
  bool atEnd_ = false;
};

// Where the one-line-one-row layout ends: the row and the position of its first line.
struct Break {
  std::int64_t row = -1;
  std::int64_t position = 0;
};

// Rows that go on over several lines, from that position on.
void readWrappedRows(FileUnit& unit, const GridHeader& header, std::span<float> cells,
                     const Break& from) {
  unit.moveTo(from.position);
  for (std::int64_t row = from.row; row >= 0; --row) {
    const std::span<float> values = rowOf(header, cells, row);
    std::int64_t column = 0;
    while (column < header.columns) {
      std::string_view line;
      if (!unit.readLine(line)) failForUnreadableValues();
      column = readValues(line, values, column);
      if (column < 0) failForUnreadableValues();
    }
    clearNoData(values, header.noData);
  }
}

}  // namespace

void readAscCells(FileUnit& unit, const GridHeader& header, std::span<float> cells) {
  std::int64_t rowsLeft = std::ssize(cells) / header.columns;
  PieceSource source(unit, rowsLeft);
  std::mutex mutex;  // for all that the threads share
  Break first;
  const auto take = [&](Piece& piece) {
    const std::scoped_lock lock(mutex);
    if (!source.next(piece)) return false;
    rowsLeft -= std::ssize(piece.lines);
    return true;
  };
  const auto read = [&](const Piece& piece) {
    std::int64_t row = piece.firstRow;
    for (const std::string_view line : piece.lines) {
      const std::span<float> values = rowOf(header, cells, row);
      if (readValues(line, values, 0) < header.columns) {
        const std::scoped_lock lock(mutex);
        if (row > first.row) first = {row, piece.position + (line.data() - piece.text.data())};
        return;
      }
      clearNoData(values, header.noData);
      --row;
    }
  };
  const std::int64_t pieces = unit.size() / static_cast<std::int64_t>(pieceSize) + 1;
  inThreads(std::min<std::int64_t>(pieces, threadCount()), [&] {
    Piece piece;
    while (take(piece)) read(piece);
  });
  if (first.row < 0 && rowsLeft > 0) failForUnreadableValues();
  if (first.row >= 0) return readWrappedRows(unit, header, cells, first);
  unit.moveTo(source.position());
}

}  // namespace vortan
