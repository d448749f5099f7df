// Reads the cells of ESRI ASCII grids (asc.h).
#include <algorithm>
#include <limits>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/line_piece.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "grid/asc.h"
#include "grid/esri_header.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr bool isBlank(char c) { return c == ' ' || c == '\t'; }

class RowParser {
 public:
  // Reads the values of a line into the row from `column` on, as far as there is room, and returns
  // the column behind the last one. -1: something there is no number.
  std::int64_t read(std::string_view line, std::span<float> row, std::int64_t column) {
    const char* at = line.data();
    const char* const end = at + line.size();
    for (std::int64_t next = column; next < std::ssize(row); ++next) {
      while (at != end && isBlank(*at)) ++at;
      if (at == end) return next;
      const char* const behind = parseNumber(at, end, row[static_cast<std::size_t>(next)]);
      if (behind == at || (behind != end && !isBlank(*behind))) return readFree(line, row, column);
      at = behind;
    }
    hasSurplus_ |= !std::all_of(at, end, isBlank);
    return std::ssize(row);
  }

  bool hasSurplus() const {
    return hasSurplus_;
  }  // a line held more values than there was room for

 private:
  // The same for lines with more than blanks between their values.
  std::int64_t readFree(std::string_view line, std::span<float> row, std::int64_t column) {
    const bool isWholeRow = column == 0;
    FreeFormatReader reader(line);
    float value = noValue;
    for (; column < std::ssize(row); ++column) {
      const FreeValue found = reader.next(value);
      if (found == FreeValue::end) return column;
      if (found == FreeValue::error) return -1;
      row[static_cast<std::size_t>(column)] = std::exchange(value, noValue);
    }
    if (reader.next(value) == FreeValue::end) return column;
    const std::string withPoints = isWholeRow ? withDecimalPoints(line, column) : "";
    if (!withPoints.empty()) return read(withPoints, row, 0);
    hasSurplus_ = true;
    return column;
  }

  bool hasSurplus_ = false;
};

std::span<float> rowOf(std::span<float> cells, std::int64_t row, std::int64_t columns) {
  return cells.subspan(static_cast<std::size_t>(row * columns), static_cast<std::size_t>(columns));
}

// Reads this row and those below it. Each may go on over several lines.
bool readOneByOne(FileUnit& unit, const GridHeader& header, std::span<float> cells,
                  std::int64_t row) {
  RowParser parser;
  for (; row >= 0; --row) {
    const std::span<float> values = rowOf(cells, row, header.columns);
    for (std::int64_t column = 0; column < header.columns;) {
      std::string_view line;
      if (!unit.readLine(line)) failForUnreadableValues();
      column = parser.read(line, values, column);
      if (column < 0) failForUnreadableValues();
    }
    clearNoData(values, header.noData);
  }
  return parser.hasSurplus();
}

// Reads rows in several threads as long as each stands on one line.
class ParallelRows {
 public:
  ParallelRows(FileUnit& unit, const GridHeader& header, std::span<float> cells)
      : unit_(unit),
        header_(header),
        cells_(cells),
        position_(unit.position()),
        rowsLeft_(std::ssize(cells) / header.columns),
        bytesOfRow_(unit.size() / header.rows + 1) {}

  bool areWorthThreads() const {
    constexpr std::int64_t least = 1 << 21;  // bytes
    return brokenRow_ < 0 && position_ < unit_.size() && rowsLeft_ * bytesOfRow_ >= least;
  }

  // As many bytes as the rows that are left should have.
  void readPart() {
    constexpr std::int64_t pieceSize = 1 << 20;
    struct Work {
      LinePiece piece;
      RowParser parser;
      std::int64_t firstRow = 0, rows = 0;
    };
    const std::int64_t begin = position_;
    const std::int64_t end = std::min(begin + rowsLeft_ * bytesOfRow_, unit_.size());
    const auto read = [&](Work& work, std::int64_t number) {
      const std::int64_t from = begin + number * pieceSize;
      if (!work.piece.read(from, std::min(from + pieceSize, end), number == 0))
        failForUnreadableValues();
    };
    const auto count = [&](Work& work, std::int64_t) {
      work.firstRow = rowsLeft_ - 1;
      work.rows = std::min(work.piece.lineCount(), rowsLeft_);
      rowsLeft_ -= work.rows;
      if (work.rows > 0) position_ = work.piece.positionOf(work.rows);
    };
    const auto parse = [&](Work& work, std::int64_t) {
      for (std::int64_t i = 0; i < work.rows; ++i) {
        const std::span<float> values = rowOf(cells_, work.firstRow - i, header_.columns);
        if (work.parser.read(work.piece.line(i), values, 0) < header_.columns)
          return stopAt(work.firstRow - i, work.piece.positionOf(i));
        clearNoData(values, header_.noData);
      }
      if (!work.parser.hasSurplus()) return;
      const std::scoped_lock lock(mutex_);
      hasSurplus_ = true;
    };
    inOrder((end - begin + pieceSize - 1) / pieceSize,
            [&] {
              return Work{LinePiece(unit_), {}};
            },
            read, count, parse);
  }

  // The rest, and those from the first row on that has several lines.
  bool finish() {
    unit_.moveTo(brokenRow_ < 0 ? position_ : brokenPosition_);
    return readOneByOne(unit_, header_, cells_, std::max(brokenRow_, rowsLeft_ - 1)) || hasSurplus_;
  }

 private:
  void stopAt(std::int64_t row, std::int64_t position) {
    const std::scoped_lock lock(mutex_);
    if (row <= brokenRow_) return;
    brokenRow_ = row;
    brokenPosition_ = position;
  }

  FileUnit& unit_;
  const GridHeader& header_;
  std::span<float> cells_;
  std::int64_t position_;  // behind the rows that were handed out
  std::int64_t rowsLeft_;
  std::int64_t bytesOfRow_;  // on average
  std::mutex mutex_;         // for what follows
  std::int64_t brokenRow_ = -1;
  std::int64_t brokenPosition_ = 0;
  bool hasSurplus_ = false;
};

}  // namespace

bool readAscCells(FileUnit& unit, const GridHeader& header, std::span<float> cells) {
  ParallelRows rows(unit, header, cells);
  while (threadCount() > 1 && rows.areWorthThreads()) rows.readPart();
  return rows.finish();
}

}  // namespace vortan
