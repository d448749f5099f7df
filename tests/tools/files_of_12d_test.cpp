// Files as 12d saves them, for both tools that read them.
#include <gtest/gtest.h>
#include <iconv.h>

#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

const std::string saved = R"(model "R"

string super {
  name "Süd"
  data_3d {
    0 0 1
    9 0 2
  }
}
full_tin {
  name "Süd"
  points {
    0 0 1
    9 0 2
    0 9 3
  }
  triangles {
    1 2 3
  }
}
)";

std::string encoded(std::string text, const char* encoding) {
  std::string bytes(2 * text.size(), '\0');
  const iconv_t converter = iconv_open(encoding, "UTF-8");
  char *in = text.data(), *out = bytes.data();
  std::size_t left = text.size(), room = bytes.size();
  EXPECT_EQ(iconv(converter, &in, &left, &out, &room), 0U) << encoding;
  iconv_close(converter);
  bytes.resize(bytes.size() - room);
  return bytes;
}

}  // namespace

TEST(FilesOf12d, AreReadInEachEncoding) {
  std::string savedOnWindows;
  for (const char c : saved) savedOnWindows += c == '\n' ? "\r\n" : std::string(1, c);
  const struct {
    const char* encoding;
    std::string mark;
  } cases[] = {
      {"UTF-8", ""}, {"ISO-8859-1", ""}, {"UTF-16LE", "\xFF\xFE"}, {"UTF-16BE", "\xFE\xFF"}};
  for (const auto& [encoding, mark] : cases) {
    for (const std::string& text : {saved, savedOnWindows}) {
      const TemporaryFolder folder;
      folder.write("a.12da", mark + encoded(text, encoding));
      const ProgramResult strings = runIn(folder, "stringlay", {"-b", "-mif", "-xs", "a.12da"});
      EXPECT_TRUE(
          folder.read("Süd.csv").ends_with("\n       0.000,     1.000\n       9.000,     2.000\n"))
          << strings.output;
      const ProgramResult tin = runIn(folder, "facetmill", {"-b", "-sms", "-mif", "a.12da"});
      EXPECT_EQ(featuresOf(folder.path("a.12da_T.mif")),
                std::vector<std::string>{"1|POLYGON ((0 0,9 0,0 9,0 0))"})
          << tin.output;
      for (const ProgramResult& run : {strings, tin})
        EXPECT_FALSE(run.printed("encoding")) << run.output;
    }
  }
}

}  // namespace vortan::test
