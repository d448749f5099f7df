// The lines that begin in one stretch of a file, for threads that share it out among them:
//
//   LinePiece piece(file);  // one for each thread: its memory is used again
//   if (!piece.read(begin, end, isFirst)) ...
//   for (std::int64_t i = 0; i < piece.lineCount(); ++i) parse(piece.line(i));
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"
#include "host/memory.h"

namespace vortan {

class LinePiece {
 public:
  explicit LinePiece(FileUnit& file) : file_(file), fileSize_(file.size()) {}

  // A line that has begun before belongs to the piece before, unless this one `beginsLine`. False
  // when the file can't be read.
  bool read(std::int64_t begin, std::int64_t end, bool beginsLine);

  std::int64_t lineCount() const { return std::ssize(starts_) - 1; }
  std::string_view line(std::int64_t number) const;  // without its end
  // In the file; that of the number behind the last one is the end.
  std::int64_t positionOf(std::int64_t number) const;

 private:
  void readOn(std::int64_t count);
  std::int64_t behindLine(std::int64_t start);

  FileUnit& file_;
  std::int64_t fileSize_;
  std::int64_t position_ = 0;  // of the text in the file
  std::int64_t length_ = 0;
  UnsetVector<char> text_;
  std::vector<std::int64_t> starts_;  // of the lines in the text, and the end of the last one
  bool isWhole_ = true;
};

}  // namespace vortan
