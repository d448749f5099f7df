/*
 * Checks how lines of a control file become settings, input names and the shared spatial database.
 * A table pairs command words with a member or a function, and each line read is applied to it.
 * Further tests resolve input names against the folder of the control file, including letter case
 * and encoding as found on the disk.
 */
#include "common/control/commands.h"

#include <gtest/gtest.h>

#include "common/gis/layer.h"
#include "common/gis/spatial_database.h"
#include "support/program.h"

namespace vortan::test {
namespace {

struct Settings {
  std::vector<std::string> layers;
  std::string curve;
  float exponent = 2;
  bool check = false;
};

// A table entry may name a function where storing the value isn't enough. Here the setting comes
// from the command itself: behind gives "Double  Brick", with both blanks kept, and the value
// a.csv isn't used.
void nameCurve(Settings& settings, ControlLine& line) {
  settings.curve = line.behind("Read Curve");
}
// The test writes "ON" in quotes and capitals, and it must still count as On.
void setCheck(Settings& settings, ControlLine& line) { settings.check = line.says("On"); }

// The words of an entry need not be the whole command: "Exponent" also takes "IDW Exponent", and
// "Read GIS" takes "READ GIS Building". An entry without an action accepts its line and changes
// nothing.
constexpr Command<Settings> commands[] = {
    {"Read GIS", command::value<&Settings::layers>},
    {"Read Curve", nameCurve},
    {"Exponent", command::value<&Settings::exponent>},
    {"Write Check", setCheck},
    {"Maximum"},
};

TEST(Commands, SetWhatTheirLinesSay) {
  const TemporaryFolder folder;
  // The comment, the empty line and the closing \x1A must not come out as unknown commands, since
  // every line given is expected to be applied.
  folder.write("run.ctl",
               "! a comment\n\nREAD GIS Building == my houses.shp  # the old town\n"
               "Read  GIS Building==sheds.mif\nread\t curve  Double  Brick == a.csv\n"
               "IDW Exponent == 1.5, 7\nWrite Check == \"ON\"\nMaximum Results\n\x1A");
  Settings settings;
  for (ControlLine& line : readControlFile(folder.path("run.ctl")))
    EXPECT_EQ(line.apply(commands, settings), CommandResult::applied) << line.text();
  EXPECT_EQ(settings.layers, (std::vector<std::string>{"my houses.shp", "sheds.mif"}));
  EXPECT_EQ(settings.curve, "Double  Brick") << "a name stays as it is";
  // Of "1.5, 7" only the first number is taken.
  EXPECT_EQ(settings.exponent, 1.5F);
  EXPECT_TRUE(settings.check);

  ControlLine unreadable("", "Exponent == steep");
  EXPECT_EQ(unreadable.apply(commands, settings), CommandResult::unreadable);
  // A known command without a value is unreadable, not unknown; unknown is kept for words that no
  // entry fits.
  ControlLine without("", "Exponent");
  EXPECT_EQ(without.apply(commands, settings), CommandResult::unreadable);
  ControlLine unknown("", "Exponnt == 2");
  EXPECT_EQ(unknown.apply(commands, settings), CommandResult::unknown);
}

TEST(Commands, NameInputsFromTheWorkingFolderOrElseFromTheirOwn) {
  const TemporaryFolder folder;
  folder.write("town.gpkg", "x");
  const std::string file = folder.path("run.ctl"), beside = folder.path("town.gpkg");
  // A name found beside the control file gets that folder and the spelling on the disk, so
  // TOWN.gpkg becomes town.gpkg. A full path stays, and so does a name that isn't found. Quotes
  // go, and the layer behind >> is carried along.
  const struct {
    std::string value, name;
  } cases[] = {{"town.gpkg", beside},
               {"\"town.gpkg >> houses\"", beside + " >> houses"},
               {beside, beside},
               {"TOWN.gpkg >> houses", beside + " >> houses"},
               {"village.gpkg >> houses", "village.gpkg >> houses"}};
  for (const auto& [value, name] : cases)
    EXPECT_EQ(ControlLine(file, "Read GIS Building == " + value).inputName(), name);
}

// The same name may lie there in ANSI and in UTF-8.
TEST(Commands, NameInputsInTheEncodingOfTheirFileWhereTheDiskHasBoth) {
  const TemporaryFolder folder;
  // Both spell the same word, with one byte for the ö in ANSI and two in UTF-8.
  const std::string ansi = "h\xF6he", utf8 = "h\xC3\xB6he";
  for (const std::string& name : {ansi + ".asc", utf8 + ".asc", ansi + ".gpkg", utf8 + ".gpkg"})
    folder.write(name, "x");
  folder.write("run.ctl", "Read == " + ansi + ".asc\nRead == '" + ansi + ".gpkg >> " + ansi +
                              "'\nRead == " + utf8 + ".asc\nRead == " + ansi + ".tif\n");
  std::vector<std::string> names;
  for (const ControlLine& line : readControlFile(folder.path("run.ctl")))
    names.push_back(line.inputName());
  // The file name keeps the bytes it was typed with when such a file exists, but the layer turns
  // to UTF-8. The .tif isn't on the disk, so its name turns to UTF-8 as well.
  EXPECT_EQ(names, (std::vector<std::string>{folder.path(ansi + ".asc"),
                                             folder.path(ansi + ".gpkg") + " >> " + utf8,
                                             folder.path(utf8 + ".asc"), utf8 + ".tif"}));
}

TEST(Commands, SpatialDatabaseLiesBesideTheControlFile) {
  setSpatialDatabase(ControlLine("study/run.ctl", "Spatial Database == model.gpkg"));
  EXPECT_EQ(gisSettings().spatialDatabase, "study/model.gpkg");
  // This clears the setting, and as it is shared, later tests don't meet the database set above.
  setSpatialDatabase(ControlLine("study/run.ctl", "Spatial Database == off"));
  EXPECT_EQ(gisSettings().spatialDatabase, "");
}

}  // namespace
}  // namespace vortan::test
