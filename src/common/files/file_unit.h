// One open file: large buffer, 64-bit positions, text lines and bytes.
//
// Loops over a million lines need no test. Errors of writing are remembered: the first one is kept
// until the close, which reports it. An input that can't be read on throws a std::runtime_error
// there, so that it never looks as if it had ended, and its close can't fail.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace vortan {

// The last byte of what "copy a+b c" makes on Windows. It belongs to no line.
constexpr char controlZ = '\x1A';

class FileUnit {
 public:
  // `sequential` reads and writes an existing file, which ends behind what was written last.
  enum class Access { read, replace, append, update, sequential };

  FileUnit();
  FileUnit(FileUnit&&) noexcept;
  FileUnit& operator=(FileUnit&&) noexcept;
  ~FileUnit();  // without close(): an output that replaces a file is given up

  // False, with the system's reason in error(), when the file can't be opened. `replace` writes
  // through an OutputFile.
  bool open(std::string_view name, Access access);
  // False, with error() set, when any write or the close itself failed; the output is then given
  // up.
  bool close();
  bool isOpen() const;
  bool isOutput() const;
  const std::string& name() const;
  // Where the bytes are until an output that replaces is closed: for libraries that write by name.
  const std::string& writeName() const;
  // An output that replaces takes this name in the same folder instead, for those who learn only
  // while they write which file they may replace.
  void rename(std::string_view name);
  const std::string& error() const;

  // The next line without its line end (LF or CR LF); false at the end of the file. The text stays
  // valid until the next call on this unit.
  bool readLine(std::string_view& line);
  // A text in UTF-16 is one in UTF-8 from now on, from its start and in every way. False when it is
  // in another encoding.
  bool decodeUtf16();
  void stepBack();  // the next readLine gives the last line once more
  bool atEnd();     // nothing is left to read
  // Up to `count` bytes; the result is how many there were.
  std::size_t read(void* bytes, std::size_t count);
  // Exactly so many bytes of an input; false when they aren't all there. The position doesn't
  // matter and stays, so several threads may do this at once.
  bool readAt(std::int64_t position, void* bytes, std::size_t count) const;

  // For those who read more files than can be open at once: closes an input and opens it again
  // where it was.
  void pause();
  void resume();  // nothing happens when it wasn't paused

  std::int64_t size();
  std::int64_t position() const;
  void moveTo(std::int64_t position);
  void rewind() { moveTo(0); }

  void write(std::string_view bytes);
  void writeLine(std::string_view line);
  // Replaces bytes that were already written; the position stays where it was. Not for `append`.
  void patch(std::int64_t position, std::string_view bytes);

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace vortan
