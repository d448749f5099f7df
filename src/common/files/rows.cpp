#include "common/files/rows.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::size_t batchSize = 4 * 1024 * 1024;  // bytes that are read at once
constexpr std::size_t leastShare = 64 * 1024;       // bytes that are worth a thread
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
  const std::size_t count = ends_.size();
  const std::size_t threads =
      std::min(text_.size() / leastShare + 1, static_cast<std::size_t>(threadCount()));
  const std::size_t share = count / (8 * threads) + 1;
  std::atomic<std::size_t> next = 0;
  std::mutex mutex;
  inThreads(static_cast<std::int64_t>(threads), [&] {
    for (std::size_t first = next.fetch_add(share); first < count; first = next.fetch_add(share)) {
      std::size_t begin = first == 0 ? 0 : ends_[first - 1];
      for (std::size_t i = first; i < std::min(first + share, count); begin = ends_[i++]) {
        const std::string_view row = std::string_view(text_).substr(begin, ends_[i] - begin);
        if (read_(done_ + i, row)) continue;
        const std::scoped_lock lock(mutex);
        if (done_ + i < good_) {
          good_ = done_ + i;
          badRow_ = row;
        }
        break;
      }
    }
  });
  done_ += count;
  text_.clear();
  ends_.clear();
}

}  // namespace vortan
