// Files that were cut off or changed on their way: a run may refuse them, but ends by itself.
#include <gtest/gtest.h>

#include <random>

#include "support/program.h"

namespace vortan::test {

TEST(Programs, SurviveDamagedFiles) {
  const TemporaryFolder examples;
  std::filesystem::copy(exampleFile("creek.tin"), examples.path());
  // Makes creek.tin.12da, which is the input of a later case.
  ASSERT_EQ(runIn(examples, "facetmill", {"-b", "-12d", "creek.tin"}).status, 0);
  for (const char* name : {"creek.sdf", "creek.12da", "creek_2h_d.asc"})
    std::filesystem::copy(exampleFile(name), examples.path());
  // Likewise makes the GeoPackage for the last case.
  ASSERT_EQ(runIn(examples, "cellmorph", {"-b", "-conv", "-gpkg", "creek_2h_d.asc"}).status, 0);
  const struct {
    std::string program;
    std::vector<std::string> arguments;  // the file is the last one
  } cases[] = {{"facetmill", {"-12d", "creek.tin"}},
               {"facetmill", {"-tri", "creek.tin.12da"}},
               {"stringlay", {"-mif", "creek.12da"}},
               {"reachlay", {"creek.sdf"}},
               {"cellmorph", {"-b", "-conv", "-asc", "creek_2h_d.gpkg"}}};
  // The fixed seed repeats the same damage in each run of the test.
  std::minstd_rand random(7);
  for (const auto& input : cases) {
    for (int i = 0; i < 20; ++i) {
      std::string text = examples.read(input.arguments.back());
      for (int k = 0; k < 3; ++k) text[random() % text.size()] = static_cast<char>(random());
      // Half of the rounds are cut as well, possibly down to an empty file.
      if (i % 2 == 0) text.resize(random() % text.size());
      // A fresh folder keeps the outputs of one round away from the next.
      const TemporaryFolder folder;
      folder.write(input.arguments.back(), text);
      const ProgramResult run = runIn(folder, input.program, input.arguments);
      // Status 1 is an orderly refusal. Anything higher counts as a crash, and a sanitizer's
      // report fails the test even if the status looks normal.
      EXPECT_LE(run.status, 1) << run.output;
      EXPECT_EQ(run.errors.find("Sanitizer"), std::string::npos) << run.errors;
    }
  }
}

}  // namespace vortan::test
