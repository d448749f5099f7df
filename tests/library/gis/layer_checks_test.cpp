/*
 * Checks what is reported about the objects and the projection of a layer. Each test writes a
 * layer to a temporary folder, opens it in a session, reads its header and hands what it read to
 * the check. The printed messages and the exit status then show which findings were reported and
 * whether they ended the run.
 */
#include "library/gis/layer_checks.h"

#include <gtest/gtest.h>

#include "common/files/open_file.h"
#include "common/files/registry.h"
#include "common/files/session.h"
#include "common/text/text.h"
#include "support/layers.h"

namespace vortan::test {

TEST(LayerChecks, ReportsObjectsThatAreIgnored) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer"},
                    {{"Point 1 2", "1"},
                     {"Pline 0", "2"},
                     {"none", "3"},
                     {"Text\n\"x\"\n0 0 1 1", "4"},
                     {"Rect 0 0 1 1", "5"}});
  const std::string empty =
      "WARNING 0324 - Object PLINE (object number 2) in GIS layer a.mif has no geometry "
      "(NULL/empty).";
  const std::string ignored = " 0323 - Ignored object ";
  // Level 0 reports nothing, level 1 the empty Pline and the Rect, level 2 also the missing object
  // and the Text. As an error, the first ignored object ends the run: at level 2 that is NONE, so
  // TEXT and RECT are not reached. The empty Pline stays a warning even then.
  const struct {
    int level;
    bool isError;
    std::vector<std::string> messages;
  } cases[] = {
      {0, true, {}},
      {1, false, {empty, "WARNING" + ignored + "RECT in GIS layer."}},
      {1, true, {empty, "ERROR" + ignored + "RECT in GIS layer."}},
      {2, true, {empty, "ERROR" + ignored + "NONE in GIS layer."}},
      {2,
       false,
       {empty, "WARNING" + ignored + "NONE in GIS layer.",
        "WARNING" + ignored + "TEXT in GIS layer.", "WARNING" + ignored + "RECT in GIS layer."}}};
  for (const auto& row : cases) {
    const ProgramResult result = session(folder, [&] {
      ENTEX_INIT();
      entexRegistry().noConsoleMode = true;
      entexRegistry().logUnit = OutputText("a.log").unit();
      const LayerChecks checks{.objectLevel = row.level, .ignoredObjectIsError = row.isError};
      int layer = gisOpenLayer("a.mif", LayerMode::input);
      gisReadHeader(layer);
      GIS_OBJECT_TYPE object;
      GisRecord record;
      // Numbers count from 1 over objects of all types, which makes the empty Pline number 2, as
      // its message says.
      for (std::int64_t number = 1; gisNextObject(layer, object, record); ++number)
        checkObject(layer, object, number, checks);
    });
    EXPECT_EQ(result.status, row.level > 0 && row.isError ? 1 : 0) << result.output;
    std::size_t count = 0;
    // Codes 0323 and 0324 both start with 032, so this count catches messages beyond the expected
    // ones. Moving on by one character keeps find from returning the same match forever.
    for (std::size_t at = 0; (at = result.output.find(" 032", at)) != std::string::npos; ++at)
      ++count;
    EXPECT_EQ(count, row.messages.size()) << result.output;
    for (const std::string& message : row.messages)
      EXPECT_TRUE(result.printed(message)) << message << "\n" << result.output;
  }
}

// What comes from a .mif file has no name for its projection.
TEST(LayerChecks, UnnamedProjectionsAreComparedByTheirNumbers) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer"}, {{"Point 1 2", "1"}});
  std::string header = folder.read("a.mif");
  const std::size_t line = header.find("CoordSys");
  // The new line holds the same meridian 147, latitude 0, scale 0.9996 and false easting and
  // northing as the expected text below, so that only a changed meridian makes a difference.
  header.replace(line, header.find('\n', line) - line,
                 "CoordSys Earth Projection 8, 116, \"m\", 147, 0, 0.9996, 500000, 10000000");
  folder.write("a.mif", header);
  // The converted points end up in a_P.shp, which is the name opened below.
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv-gis", "-out", "a.shp", "a.mif"}).status, 0);
  for (const char* meridian : {"147.0", "153.0"}) {
    const ProgramResult result = session(folder, [&] {
      LayerChecks checks;
      checks.expected.wkt = joined(
          "PROJCS[\"GDA_1994_MGA\",GEOGCS[\"GCS_GDA_1994\",DATUM[\"D_GDA_1994\","
          "SPHEROID[\"GRS_1980\",6378137.0,298.257222101]],PRIMEM[\"Greenwich\",0.0],"
          "UNIT[\"Degree\",0.0174532925199433]],PROJECTION[\"Transverse_Mercator\"],"
          "PARAMETER[\"False_Easting\",500000.0],PARAMETER[\"False_Northing\",10000000.0],"
          "PARAMETER[\"Central_Meridian\",",
          meridian,
          "],PARAMETER[\"Scale_Factor\",0.9996],PARAMETER[\"Latitude_Of_Origin\",0.0],"
          "UNIT[\"Meter\",1.0]]");
      const int layer = gisOpenLayer("a_P.shp", LayerMode::input);
      checkProjection(layer, gisReadHeader(layer), checks);
    });
    // The warning has to appear for 153 and stay away for 147. Without the string_view, the
    // comparison would be one of pointers, not of characters.
    EXPECT_EQ(result.printed("WARNING 0305 - Projection of .shp file is different"),
              std::string_view(meridian) == "153.0")
        << result.output;
  }
}

}  // namespace vortan::test
