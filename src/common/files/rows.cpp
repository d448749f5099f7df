#include "common/files/rows.h"

#include <algorithm>
#include <mutex>

#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::size_t batchSize = 4 * 1024 * 1024;  // bytes that are read at once
constexpr std::int64_t leastShare = 64 * 1024;      // bytes that are worth a thread
constexpr std::size_t pieceSize = 1024 * 1024;      // bytes that are written at once

}  // namespace

void writeRows(FileUnit& out, std::size_t count, const AppendRow& append) {
  if (count == 0) return;
  // The first row tells how long they are.
  std::string first;
  append(first, 0);
  out.writeLine(first);
  const std::size_t pieceRows = pieceSize / (first.size() + 1) + 1;
  const auto pieces = static_cast<std::int64_t>((count - 1 + pieceRows - 1) / pieceRows);
  const auto make = [&](std::string& text, std::int64_t piece) {
    text.clear();
    const std::size_t begin = 1 + static_cast<std::size_t>(piece) * pieceRows;
    for (std::size_t i = begin; i < std::min(begin + pieceRows, count); ++i) {
      append(text, i);
      text += '\n';
    }
  };
  inOrder(
      pieces, [] { return std::string(); }, make,
      [&](const std::string& text, std::int64_t) { out.write(text); });
}

std::size_t readRows(FileUnit& in, std::size_t count, const ReadRow& read) {
  RowReader rows(read);
  std::string_view line;
  for (std::size_t i = 0; i < count && in.readLine(line); ++i) rows.add(line);
  return rows.finish();
}

void RowReader::add(std::string_view row) {
  text_ += row;
  ends_.push_back(text_.size());
  if (text_.size() >= batchSize) readBatch();
}

std::size_t RowReader::finish() {
  readBatch();
  return std::min(good_, done_);
}

void RowReader::readBatch() {
  std::mutex mutex;
  const auto readShare = [&](std::int64_t from, std::int64_t to) {
    const auto first = static_cast<std::size_t>(from), last = static_cast<std::size_t>(to);
    std::size_t begin = first == 0 ? 0 : ends_[first - 1];
    for (std::size_t i = first; i < last; begin = ends_[i++]) {
      const std::string_view row = std::string_view(text_).substr(begin, ends_[i] - begin);
      if (read_(done_ + i, row)) continue;
      const std::scoped_lock lock(mutex);
      if (done_ + i < good_) {
        good_ = done_ + i;
        badRow_ = row;
      }
      break;
    }
  };
  const auto shares = std::min<std::int64_t>(std::ssize(text_) / leastShare + 1, 8 * threadCount());
  forRanges(std::ssize(ends_), readShare, std::ssize(ends_) / shares + 1);
  done_ += ends_.size();
  text_.clear();
  ends_.clear();
}

}  // namespace vortan
