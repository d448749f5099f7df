#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

class CellmorphDamages : public LayerOperations {
 protected:
  CellmorphDamages() {
    folder.write("brick.csv", "Depth,Damage\n0,50\n10,1000\n20,3000\n\n,\n");
    folder.write("often.asc", asciiGrid({"-999 6", "6 6"}));
    writeMapInfoLayer(folder, "houses",
                      {"Type Char(20)", "ID Char(20)", "Level Float", "Factor Float"},
                      {{"Point 131 221", R"("Brick","a ""1""",5.5,0)"},
                       {region("110 210, 130 210, 130 230, 110 230"), R"("BRICK","b",2,2)"},
                       {region("132 222, 135 222, 135 225, 132 225"), R"("brick","c",10,1)"},
                       {region("112 202, 114 202, 114 212, 112 212"), R"("brick","d",1,1)"},
                       {"Point 151 261", R"("brick","e",1,1)"},
                       {"Line 0 0 1 1", R"("brick","f",1,1)"}});
  }
  ProgramResult runStudy(const std::string& lines, const std::string& houses = "houses.mif") {
    folder.write("study.dmg", "! houses\nRead MI Building == " + houses + "\n" + lines);
    return run({"-damages", "study.dmg"});
  }
};

TEST_F(CellmorphDamages, AreThoseOfTheWaterAboveEachFloor) {
  const ProgramResult result = runStudy(
      "Read Curve Brick == brick.csv ! a name of its own\n"
      "read result 0.005 (1 in 200) == dem.asc\nRead Result % 20 == often.asc\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.printed("\nWARNING - Object is not a point or region, skipping.\n"));
  EXPECT_TRUE(result.printed("Grid 1 is: often.asc\nGrid 2 is: dem.asc\n"));
  EXPECT_TRUE(result.printed("outside grid area.\n   Building 5: e\n")) << result.output;
  // b, along the sides of cells: four cells of 11, 12, 21 and 22 m, the highest counts. c and d
  // hold no corner of a cell.
  EXPECT_EQ(folder.read("houses_Damages.csv"),
            "Property Type,Property ID, Floor Level, Multiplier,Damages 20.000 AEP (%),"
            "Damages 0.500 AEP (%),Average Annual Damage\n"
            "\"Brick\",\"a \"\"1\"\"\",5.5,1.,50.,667.5,0.\n"
            "\"Brick\",\"b\",2.,2.,100.,6000.,0.\n"
            "\"Brick\",\"c\",10.,1.,50.,240.,0.\n"
            "\"Brick\",\"d\",1.,1.,525.,50.,0.\n"
            "\"Brick\",\"e\",1.,1.,50.,50.,0.\n");
  EXPECT_EQ(fieldsOf(folder.path("houses_Damages.mif")),
            "Prop_Type String(100),Prop_ID String(100),FFL Real,Multiplier Real,Dmg_20AEP Real,"
            "Dmg_05AEP Real,AAD Real");
  const Lines features = featuresOf(folder.path("houses_Damages.mif"));
  ASSERT_EQ(features.size(), 5U);
  EXPECT_EQ(features[0], "Brick|a \"1\"|5.5|1|50|667.5|0|POINT (131 221)");
  EXPECT_EQ(features[2],
            "Brick|c|10|1|50|240|0|POLYGON ((132 222,135 222,135 225,132 225,132 222))");
}

TEST_F(CellmorphDamages, AverageTheWaterInAnOutline) {
  ASSERT_EQ(runStudy("Read Curve Brick == brick.csv\nRegion Inspection Method == avg\n"
                     "Read Result 0.01 == dem.asc\n")
                .status,
            0);
  const Lines features = featuresOf(folder.path("houses_Damages.mif"));
  ASSERT_EQ(features.size(), 5U);
  EXPECT_TRUE(features[1].starts_with("Brick|b|2|2|3800|0|")) << features[1];
}

TEST_F(CellmorphDamages, GoIntoTheFormatOfTheBuildings) {
  writeMapInfoLayer(folder, "sheds", {"Type Char(20)", "ID Char(20)", "Level Float", "F Float"},
                    {{"Point 131 221", R"("Brick","a",5.5,1)"}});
  convertLayer(folder.path("sheds.mif"), folder.path("sheds.shp"));
  convertLayer(folder.path("sheds.mif"), folder.path("town.gpkg"));
  const struct {
    std::string buildings, output, layer, table;
  } cases[] = {
      {"sheds.shp", "", "sheds_Damages_P.shp", "sheds_Damages.csv"},
      {"sheds.shp", "cost.csv", "cost.csv_P.shp", "cost.csv"},
      {"sheds.shp", "cost", "cost_P.shp", "cost.csv"},
      {"sheds.mid", "", "sheds_Damages.mif", "sheds_Damages.csv"},
      {"sheds.mif", "new.shp", "new_P.shp", "new.csv"},
      {"town.gpkg >> sheds", "", "town_Damages.gpkg", "town_sheds_Damages.csv"},
  };
  for (const auto& [buildings, output, layer, table] : cases) {
    folder.write("study.dmg", "Read GIS Building == " + buildings +
                                  "\nRead Curve Brick == brick.csv\nRead Result 0.01 == dem.asc\n");
    std::vector<std::string> arguments{"-damages", "study.dmg"};
    if (!output.empty()) arguments.insert(arguments.end(), {"-out", output});
    const ProgramResult result = run(arguments);
    ASSERT_EQ(result.status, 0) << result.output;
    ASSERT_TRUE(folder.has(layer)) << layer << result.output;
    EXPECT_EQ(featuresOf(folder.path(layer)), Lines{"Brick|a|5.5|1|667.5|0|POINT (131 221)"});
    EXPECT_TRUE(folder.has(table)) << table;
  }
}

TEST_F(CellmorphDamages, AreWorkedOutFromAnyFolder) {
  folder.write("town/brick.csv", "Depth,Damage\n0,7\n100,7\n");  // the one here comes first
  folder.write("town/wood.csv", "Depth,Damage\n0,9\n100,9\n");
  folder.write("town/flood.asc", asciiGrid({"6 6", "6 6"}));
  writeMapInfoLayer(
      folder, "town/sheds", {"Type Char(20)", "ID Char(20)", "Level Float", "F Float"},
      {{"Point 131 221", R"("wood","a",5.5,1)"}, {"Point 131 221", R"("brick","b",5.5,1)"}});
  folder.write("town/study.dmg",
               "Read GIS Building == sheds.mif\nRead Curve Brick == brick.csv\n"
               "Read Curve Wood == wood.csv\nRead Result 0.01 == flood.asc\n");
  const ProgramResult result = run({"-damages", "town/study.dmg"});
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(featuresOf(folder.path("town/sheds_Damages.mif")),
            (Lines{"Wood|a|5.5|1|9|0|POINT (131 221)", "Brick|b|5.5|1|50|0|POINT (131 221)"}));
}

TEST_F(CellmorphDamages, FollowCurvesHoweverTheyAreWritten) {
  for (const char* curve : {"Depth\tDamage\n0,0\t50,0\n10,0\t1000,0\n20,0\t3000,0\n",
                            "0,50\n10,1000\n20,3000\n",          // without a heading
                            "3,2\n0,50\n10,1000\n20,3000\n"}) {  // with one of numbers
    folder.write("brick.csv", curve);
    ASSERT_EQ(runStudy("Read Curve Brick == brick.csv\nRead Result % 1 == dem.asc\n").status, 0);
    EXPECT_NE(folder.read("houses_Damages.csv").find(",5.5,1.,667.5,0.\n"), std::string::npos)
        << curve;
  }
}

// A study may be written in UTF-8 or ANSI, and its files may lie in an archive's ANSI names.
TEST_F(CellmorphDamages, FindNamesInEitherEncoding) {
  const std::string names[] = {"m\xC3\xBChle \xE2\x80\x93 1", "m\xFChle \x96 1"};
  writeMapInfoLayer(folder, "mills", {"Type Char(20)", "ID Char(20)", "Level Float", "F Float"},
                    {{"Point 131 221", "\"" + names[1] + "\",\"a\",5.5,1"}});
  for (const std::string& onDisk : names) {
    folder.write(onDisk + "/flood.asc", folder.read("dem.asc"));
    for (const std::string& typed : names) {
      const ProgramResult result = runStudy(
          "Read Curve " + typed + " == brick.csv\nRead Result 0.01 == " + typed + "/flood.asc\n",
          "mills.mif");
      EXPECT_EQ(result.status, 0) << result.output;
      EXPECT_EQ(featuresOf(folder.path("mills_Damages.mif")),
                Lines{names[0] + "|a|5.5|1|667.5|0|POINT (131 221)"});
    }
    std::filesystem::remove_all(folder.path(onDisk));
  }
}

TEST_F(CellmorphDamages, SayWhichLinesTheyDoNotKnow) {
  const ProgramResult result = runStudy(
      "Read Curve Brick == brick.csv\nMaximum Results == 9\nRead Resullt % 1 == dem.asc\n");
  EXPECT_EQ(result.status, 0);
  const std::string warning = "WARNING - Unknown command in study.dmg, which is left out:\n";
  EXPECT_TRUE(result.printed(warning + "          Read Resullt % 1 == dem.asc\n"));
  EXPECT_FALSE(result.printed(warning + "          Maximum"));
}

TEST_F(CellmorphDamages, SayWhatIsWrongInTheStudy) {
  folder.write("short.csv", "Depth,Damage\n1,2\n");
  folder.write("level.csv", "Depth,Damage\n1,2\n1,3\n");
  folder.write("gap.csv", "Depth,Damage\n1,2\n\n2,3\n");
  folder.write("half.csv", "Depth,Damage\n1,2\n2,\n");
  writeMapInfoLayer(folder, "floors", {"Type Char(20)", "ID Char(20)", "Level Float", "F Float"},
                    {{"Point 131 221", R"("Brick","a",,1)"}});
  writeMapInfoLayer(folder, "lost", {"Type Char(20)", "ID Char(20)", "Level Float", "F Float"},
                    {{"Point 131 221", R"("Brick","a",nan,1)"}});
  const std::string curve = "Read Curve Brick == brick.csv\n";
  const struct {
    std::string lines, message;
  } cases[] = {
      {"Read Curve Wood == brick.csv", "ERROR - Unable to find Brick in damage curves."},
      {"Read Curve Brick == short.csv", "ERROR - Less than 2 points in damages curve."},
      {"Read Curve Brick == level.csv", "ERROR - Depth values in damages curve not increasing."},
      {"Read Curve Brick == gap.csv",
       "ERROR - Reading following line in damages curve file:\n\n\n\n"},
      {"Read Curve Brick == half.csv",
       "ERROR - Reading following line in damages curve file:\n\n2,\n\n"},
      {curve + "Maximum Point in Curve == 2", "ERROR - Number of bins exceeds maximum."},
      {curve + curve + "Maximum Damage Curve == 1",
       "ERROR - Number of damage curves exceeds maximum: 1\n"
       "   This can be specified with Maximum Damage Curve == "},
      {"Read Result 1 == a.asc\nMaximum Results == 0",
       "ERROR - Number of damages results files exceeds maximum: 0\n"},
      {curve + "Maximum Vertices == 5", "Maximum vertices in a single region: 5\n"},
      {"Maximum Results == many",
       "on following line in damages file:\n\nMaximum Results == many\n\n"},
      {"Read Result often == a.asc", "\n\nRead Result often == a.asc\n\n"},
      {"Read Result 1 in 50 == dem.asc", "\n\nRead Result 1 in 50 == dem.asc\n\n"},
      {"Read Result 1/50 == dem.asc", "\n\nRead Result 1/50 == dem.asc\n\n"},
      {"Read Result 20 == dem.asc", "\n\nRead Result 20 == dem.asc\n\n"},
      {"Read Result % 0,5 == dem.asc", "\n\nRead Result % 0,5 == dem.asc\n\n"},
      {"Read Result 1 == none.asc", "ERROR 0008 - \"none.asc\" cannot be found or opened."},
      {"Region Inspection Method == Average", "ERROR - Unexpected Region Inspection Method"},
      {curve + "Read GIS Building == lost.mif", "Data:\n\"Brick\",\"a\",,\"1\""},
      {curve + "Read GIS Building == floors.mif", "Data:\n\"Brick\",\"a\",,"},
  };
  for (const auto& [lines, message] : cases) {
    const ProgramResult result = runStudy(lines);
    EXPECT_EQ(result.status, 1) << message;
    EXPECT_TRUE(result.printed(message)) << message << result.output;
  }
  writeMapInfoLayer(folder, "roads", {"Type Char(20)"}, {{"Line 0 0 1 1", R"("Brick")"}});
  EXPECT_TRUE(runStudy(curve, "roads.mif").printed("ERROR - No points or regions found"));
  folder.write("study.dmg", curve);
  EXPECT_TRUE(run({"-damages", "study.dmg"}).printed("ERROR - No buildings specified."));
  EXPECT_FALSE(folder.has("houses_Damages.csv") || folder.has("houses_Damages.mif"));
}

}  // namespace
}  // namespace vortan::test
