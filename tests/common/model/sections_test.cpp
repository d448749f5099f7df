#include "common/model/sections.h"

#include <gtest/gtest.h>

#include "common/files/claims.h"
#include "common/text/numbers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

TEST(SectionTables, KeepNamesOfTheirOwn) {
  const TemporaryFolder folder;
  forgetClaims();
  SectionTables tables({folder.path("1d_xs_a.mif")});
  const struct {
    const char *name, *source, *file;
  } cases[] = {
      {"XS1", "XS1.csv", "XS1.csv"},
      {"XS1.csv", "XS1_2.csv", "XS1_2.csv"},
      {"XS1.5", "XS1.5.csv", "XS1.5.csv"},
      {"csv\\Main_12.3", "csv\\Main_12.3.csv", "csv/Main_12.3.csv"},
      {"csv/Main_12.3", "csv\\Main_12.3_2.csv", "csv/Main_12.3_2.csv"},
  };
  for (const auto& c : cases) {
    const SectionTable table = tables.claim(folder.path(), c.name, {});
    EXPECT_EQ(table.source, c.source);
    writeSectionTable(table.file, c.name, 2, [](std::string& row, std::size_t i) {
      appendFixed(row, static_cast<double>(i), 6, 1);
    });
    EXPECT_EQ(folder.read(c.file), std::string(c.name) + "\n   0.0\n   1.0\n");
  }
}

}  // namespace
}  // namespace vortan::test
