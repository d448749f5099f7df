/*
 * Passes on the lines of a file while keeping their number in step, so that a message can name the
 * line at fault.
 */
#include "tools/stormseries/input_lines.h"

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::stormseries {

bool InputLines::next(std::string_view& line) {
  if (!file_->readLine(line)) return false;
  ++number_;
  return true;
}

std::string_view InputLines::require() {
  std::string_view line;
  if (!next(line)) fail();
  return line;
}

bool InputLines::nextText(std::string_view& line) {
  return find(line, [](std::string_view text) { return !strIsBlank(text); });
}

// Stops early, without an error, where the file ends.
void InputLines::skip(std::int64_t lines) {
  std::string_view line;
  while (lines > 0 && next(line)) --lines;
}

// The number goes back as well, or the line would be counted twice.
void InputLines::stepBack() {
  file_->stepBack();
  --number_;
}

void InputLines::rewind() {
  file_->rewind();
  number_ = 0;
}

void InputLines::fail(std::int64_t number) {
  std::string message = "ERROR - Reading input file at line";
  appendFixed(message, number, 12);
  failRun(message);
}

std::string_view columns(std::string_view line, std::size_t first, std::size_t count) {
  // Columns count from 1: from "abcd", column 3 on gives "cd", column 5 nothing.
  return first > line.size() ? std::string_view() : line.substr(first - 1, count);
}

}  // namespace vortan::stormseries
