#include "common/files/line_piece.h"

#include <algorithm>
#include <cstring>

namespace vortan {

bool LinePiece::read(std::int64_t begin, std::int64_t end, bool beginsLine) {
  position_ = beginsLine ? begin : begin - 1;
  length_ = 0;
  readOn(end - position_);
  starts_.clear();
  std::int64_t at = beginsLine ? 0 : behindLine(0);
  for (; position_ + at < end; at = behindLine(at)) starts_.push_back(at);
  starts_.push_back(at);
  return isWhole_;
}

std::string_view LinePiece::line(std::int64_t number) const {
  const std::int64_t start = starts_[static_cast<std::size_t>(number)];
  const std::int64_t next = starts_[static_cast<std::size_t>(number) + 1];
  std::string_view text(text_.data() + start, static_cast<std::size_t>(next - start - 1));
  if (text.ends_with('\r')) text.remove_suffix(1);
  return text;
}

std::int64_t LinePiece::positionOf(std::int64_t number) const {
  return std::min(position_ + starts_[static_cast<std::size_t>(number)], fileSize_);
}

void LinePiece::readOn(std::int64_t count) {
  count = std::min(count, fileSize_ - position_ - length_);
  if (length_ + count > std::ssize(text_)) text_.resize(static_cast<std::size_t>(length_ + count));
  isWhole_ &=
      file_.readAt(position_ + length_, text_.data() + length_, static_cast<std::size_t>(count));
  length_ += count;
  const bool isAtEnd = length_ > 0 && position_ + length_ == fileSize_;
  if (isAtEnd && text_[static_cast<std::size_t>(length_ - 1)] == controlZ)
    text_[static_cast<std::size_t>(length_ - 1)] = ' ';
}

// Where the next line begins. The last one of a file may have no end.
std::int64_t LinePiece::behindLine(std::int64_t start) {
  constexpr std::int64_t more = 1 << 16;
  for (;;) {
    const void* found =
        std::memchr(text_.data() + start, '\n', static_cast<std::size_t>(length_ - start));
    if (found) return static_cast<const char*>(found) - text_.data() + 1;
    if (position_ + length_ == fileSize_) return length_ + 1;
    start = length_;
    readOn(more);
  }
}

}  // namespace vortan
