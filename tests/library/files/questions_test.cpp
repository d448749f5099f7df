#include "library/files/questions.h"

#include <gtest/gtest.h>

#include "common/files/registry.h"
#include "common/files/session.h"

namespace vortan::test {

TEST(Questions, AreAnsweredByALetter) {
  const TemporaryFolder folder;
  const ProgramResult run = session(
      folder,
      [] {
        const bool first = ENTEX_ASK_YES_NO("Go on"), second = ENTEX_ASK_YES_NO("Go on");
        ENTEX_READ_FLAGS();
        printf("%d %d ", first, second);
        for (const bool flag : entexRegistry().debugFlags) printf("%d", flag);
      },
      "y\nn\naC 1z\n");
  EXPECT_EQ(run.output, "Go on? Go on? Set flags: 1 0 10100000000000000000000001");
}

TEST(Texts, AreReadOneFromALine) {
  const TemporaryFolder folder;
  folder.write("a.txt", "\n  first second\n'two words', x\n'open");
  const ProgramResult run = session(folder, [] {
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "I ", "a.txt");
    std::string text;
    while (!strReadTextEof(unit, text)) printf("[%s]", text.c_str());
  });
  EXPECT_TRUE(run.printed("[first][two words]")) << run.output;
  EXPECT_FALSE(run.printed("open]")) << run.output;
}

}  // namespace vortan::test
