/*
 * Checks reading and writing through FileUnit, which hands out lines as views, moves to byte
 * positions and patches bytes already written. The inputs are built to meet its edges: line
 * endings, byte order marks, UTF-16, lines longer than a block, full devices and reads that fail
 * halfway. Failures to open or write show in the return value and in error(), while a read that
 * breaks off throws.
 */
#include "common/files/file_unit.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "support/program.h"

namespace vortan::test {

using Access = FileUnit::Access;

namespace {

std::vector<std::string> linesOf(const std::string& path) {
  FileUnit file;
  EXPECT_TRUE(file.open(path, Access::read)) << file.error();
  std::vector<std::string> lines;
  // Each view is copied at once, so the result doesn't depend on the file, which closes with this
  // function.
  for (std::string_view line; file.readLine(line);) lines.emplace_back(line);
  return lines;
}

}  // namespace

TEST(FileUnit, ReadsLinesOfAnyEnding) {
  const TemporaryFolder folder;
  using Lines = std::vector<std::string>;
  // Only \n, with or without \r before it, ends a line; a lone \r stays in the text. A \x1A at the
  // very end is dropped, and a zero byte is kept. The byte order mark goes only at the start of
  // the file. Its literals are split, since a letter such as a or b behind \xBF would be read as
  // part of the escape.
  const struct {
    std::string text;
    Lines lines;
  } cases[] = {
      {"", {}},
      {"a\nb\r\n\nlast", {"a", "b", "", "last"}},
      {"a\r\n", {"a"}},
      {"a\rb\r", {"a\rb"}},
      {"a\n\x1A", {"a"}},  // as Windows joins files
      {"a\r\nb\x1A", {"a", "b"}},
      {std::string("a\0b\n", 4), {std::string("a\0b", 3)}},
      {"\xEF\xBB\xBF"
       "a\n\xEF\xBB\xBF"
       "b",
       {"a",
        "\xEF\xBB\xBF"
        "b"}},
  };
  for (const auto& c : cases) {
    folder.write("text", c.text);
    EXPECT_EQ(linesOf(folder.path("text")), c.lines) << c.text;
  }
}

// So many that characters of four bytes stand across the borders of blocks.
TEST(FileUnit, DecodesUtf16) {
  // The lone surrogate \xD800 has no partner, so it must become the replacement character.
  const std::u16string line = u"\uFEFFa\u00e9\u20ac\U0001F30A\xD800-\r\n";
  const std::string decoded = "a\u00e9\u20ac\U0001F30A\uFFFD-";
  const TemporaryFolder folder;
  for (const bool isReversed : {false, true}) {
    std::string bytes;
    for (int i = 0; i < 100'000; ++i)
      for (const char16_t unit : std::u16string_view(line).substr(i == 0 ? 0 : 1))
        for (const int shift : {isReversed ? 8 : 0, isReversed ? 0 : 8})
          bytes += static_cast<char>(unit >> shift);
    // The extra byte is half a character and must not appear as another line.
    folder.write("text", bytes + "?");
    FileUnit file;
    ASSERT_TRUE(file.open(folder.path("text"), Access::read));
    std::string_view text;
    ASSERT_TRUE(file.readLine(text));
    // Decoding starts over at the top: one line has been read already, yet all 100,000 follow.
    file.decodeUtf16();
    int count = 0;
    for (; file.readLine(text); ++count) ASSERT_EQ(text, decoded) << count;
    EXPECT_EQ(count, 100'000);
    // A line takes 18 bytes and the mark 2. With the odd byte that makes 1,800,003, so half is
    // 900,001, within a character. Moving on to the next whole one gives 900,002, which is 2 +
    // 50,000 * 18 and so the start of a line.
    file.moveTo(file.size() / 2);
    file.readLine(text);
    EXPECT_EQ(text, decoded);
  }
}

// Lines of every length up to well beyond a block, so that each kind of block border is met.
TEST(FileUnit, KeepsLinesWholeAcrossBlocks) {
  const TemporaryFolder folder;
  std::string text;
  std::vector<std::string> lines;
  // The lengths run 1, 4, 13, 40 and so on up to 797,161, three lines of each. The letter changes
  // from line to line, so a mix-up shows.
  for (std::size_t length = 1; length < 2'000'000; length = length * 3 + 1) {
    for (int i = 0; i < 3; ++i) {
      lines.emplace_back(length, static_cast<char>('a' + lines.size() % 26));
      text += lines.back() + "\r\n";
    }
  }
  folder.write("text", text);
  EXPECT_EQ(linesOf(folder.path("text")), lines);

  FileUnit file;
  ASSERT_TRUE(file.open(folder.path("text"), Access::read));
  std::string_view line;
  for (const std::string& expected : lines) {
    ASSERT_TRUE(file.readLine(line));
    // Asking for the end may load more of the file; stepBack must still return to the start of the
    // line just read.
    file.atEnd();
    file.stepBack();
    ASSERT_TRUE(file.readLine(line));
    ASSERT_EQ(line, expected);
  }
  EXPECT_TRUE(file.atEnd());
  file.rewind();
  file.readLine(line);
  EXPECT_EQ(line, lines[0]);
}

TEST(FileUnit, ReadsAndWritesBytesAtPositions) {
  const TemporaryFolder folder;
  FileUnit file;
  ASSERT_TRUE(file.open(folder.path("bytes"), Access::replace));
  const std::string block(300'000, 'x');
  file.write("head");
  for (int i = 0; i < 3; ++i) file.write(block);
  file.write("tail");
  // Patching doesn't move the writing position, which stays at 4 + 3 * 300,000 + 4 = 900,008. The
  // tail begins at 900,004.
  file.patch(0, "HE");         // long since written
  file.patch(900'004, "TAI");  // still in memory
  EXPECT_EQ(file.position(), 900'008);
  EXPECT_TRUE(file.close());
  EXPECT_EQ(folder.read("bytes"), "HEad" + block + block + block + "TAIl");

  ASSERT_TRUE(file.open(folder.path("bytes"), Access::update));
  char bytes[4];
  file.moveTo(900'004);
  EXPECT_EQ(file.read(bytes, 4), 4u);
  EXPECT_EQ(std::string_view(bytes, 4), "TAIl");
  EXPECT_EQ(file.read(bytes, 4), 0u);
  file.moveTo(2);
  EXPECT_EQ(file.read(bytes, 1), 1u);
  // Reading and writing share one position and can alternate without a move: a is read at 2, D
  // replaces d at 3, and x is read at 4.
  file.write("D");
  EXPECT_EQ(file.read(bytes, 1), 1u);
  EXPECT_EQ(bytes[0], 'x');
  EXPECT_EQ(file.size(), 900'008);
  EXPECT_TRUE(file.close());
  EXPECT_EQ(folder.read("bytes").substr(0, 6), "HEaDxx");
}

TEST(FileUnit, RemembersTheFirstFailure) {
  const TemporaryFolder folder;
  FileUnit file;
  // On Linux this device can be opened, but every write to it fails as if the disk were full.
  ASSERT_TRUE(file.open("/dev/full", Access::replace));
  file.write("x");
  // A small write may stay in memory, so the failure is sure to show only at close. The reason
  // outlasts the close, and the next failing open replaces it.
  EXPECT_FALSE(file.close());
  EXPECT_EQ(file.error(), "No space left on device");
  EXPECT_FALSE(file.open(folder.path("none"), Access::read));
  EXPECT_EQ(file.error(), "No such file or directory");
  EXPECT_FALSE(file.open(folder.path(), Access::read));
  EXPECT_EQ(file.error(), "Is a directory");
}

// The memory of this process can be read like a file, up to a page that is closed.
TEST(FileUnit, InputsThatCannotBeReadOnHaveNoEnd) {
  const auto page = static_cast<std::size_t>(sysconf(_SC_PAGESIZE));
  void* const memory =
      mmap(nullptr, 2 * page, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  ASSERT_NE(memory, MAP_FAILED);
  std::memcpy(memory, "first\nsecond", 12);
  // The second page is given back, so reading fails right behind the first one.
  munmap(static_cast<char*>(memory) + page, page);
  FileUnit file;
  ASSERT_TRUE(file.open("/proc/self/mem", Access::read));
  // In this file a position is a memory address.
  file.moveTo(static_cast<std::int64_t>(reinterpret_cast<std::intptr_t>(memory)));
  std::string_view line;
  EXPECT_TRUE(file.readLine(line));
  EXPECT_EQ(line, "first");
  // The second line has no end before the closed page. Its part must not pass for a last line, and
  // the failure must not count as the end of the file.
  EXPECT_THROW(file.readLine(line), std::runtime_error);
  EXPECT_FALSE(file.atEnd());
  EXPECT_TRUE(file.close());
  // Only the first page is still mapped.
  munmap(memory, page);
}

}  // namespace vortan::test
