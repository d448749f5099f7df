/*
 * Checks the reading and writing of MapInfo files as pairs of a .mif and a .mid unit. To copy a
 * layer, the header is taken over first, then the columns are counted and read one by one,
 * miFindData moves on to the objects, and the rest is read line by line. Other tests cover where
 * the projection comes from when a header is written, how it is compared with an expected one, and
 * the warning about save dates.
 */
#include "common/gis/mi.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>

#include "common/files/registry.h"
#include "common/files/session.h"
#include "common/text/numbers.h"
#include "library/gis/mi.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// The indented lines show whether a reader drops leading spaces.
constexpr std::string_view header =
    "Version 300\n  CoordSys Earth Projection 1, 104\nColumns 2\n  Database  Float\n  Depth "
    "Decimal(8,2)\nData\n";

void start() {
  ENTEX_INIT();
  entexRegistry().noConsoleMode = true;
}

}  // namespace

TEST(Mi, CopiesAHeaderWithItsObjects) {
  const TemporaryFolder folder;
  // The Region has only two points, too few for an area, while the blank line and the style lines
  // are no objects at all.
  folder.write("a.mif",
               std::string(header) +
                   "\nPoint 5 6\n    Symbol (34,0,12)\nRegion 1\n2\n0 0\n1 1\n    Pen (1)\n"
                   "Pline 2\n0 0\n3 4\n");
  folder.write("a.mid", "1,2\n");
  const ProgramResult result = session(folder, [] {
    start();
    int mif = 0, mid = 0, copy = 0, copyMid = 0, count = 0;
    // The name is given as a.MIF although the file is a.mif, and the output below has no
    // extension; both have to find their pair of files.
    miOpenLayer("a.MIF", mif, mid, LayerMode::input);
    miOpenLayer("b", copy, copyMid, LayerMode::output);
    miCopyHeader(mif, copy);
    GisField definition;
    miReadColumnCount(mif, count);
    // Each call overwrites the definition, so the last column, Depth, is the one that remains for
    // the line written below.
    for (int i = 0; i < count; ++i) miReadAttributeDefinition(mif, definition);
    fileUnit(copy).writeLine("Columns " + definition.name);
    miFindData(mif);
    std::string rest;
    GIS_OBJECT_TYPE object;
    // Lines that start no object are passed over. A Region refused by miReadObject is not written,
    // and the loop carries on with the next line until it meets the Pline.
    for (std::string_view line; fileUnit(mif).readLine(line);)
      if (miObjectType(line, rest, object) && miReadObject(mif, rest, object, 10))
        miWriteObject(copy, object, "    Symbol (1)");
    ENTEX_CLOSE_UNIT(copy);
    ENTEX_CLOSE_UNIT(copyMid);
  });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.printed("WARNING 0318 - Insufficient points for Region object in mif file."));
  EXPECT_EQ(folder.read("b.mif"),
            "Version 300\nCoordSys Earth Projection 1, 104\nColumns Depth\n"
            "Point         5.000000        6.000000\n    Symbol (1)\n"
            "Pline 2\n        0.000000        0.000000\n        3.000000        4.000000\n"
            "    Symbol (1)\n");
}

TEST(Mi, FindsAProjectionOrTakesNonEarth) {
  const TemporaryFolder folder;
  folder.write("Header.mif", header);
  folder.write("none.mif", "Version 300\n");
  const ProgramResult result = session(
      folder,
      [&folder] {
        ENTEX_INIT();
        std::string lines;
        // One file with a projection, one without, and one that does not exist: the last two both
        // fall back to NonEarth, and the missing one also brings a warning.
        for (const char* name : {"Header.mif", "none.mif", "missing.mif"})
          lines += miReadCoordSysLine(name) + "\n";
        folder.write("lines", lines);
      },
      "\n");
  const std::string nonEarth =
      "CoordSys NonEarth Units \"m\" Bounds(-9999999, -9999999) (9999999, 9999999)\n";
  EXPECT_EQ(folder.read("lines"), "CoordSys Earth Projection 1, 104\n" + nonEarth + nonEarth);
  EXPECT_TRUE(
      result.printed("WARNING 0307 - No MI Projection or mif header file missing.mif found."));
}

TEST(Mi, WritesTheLinesBeforeTheColumns) {
  const std::string first = "Version 300\nCharset \"WindowsLatin1\"\nDelimiter \",\"\n";
  const std::string bounded = "CoordSys NonEarth Units \"m\" Bounds (-1000, -2000) (3000.5, 4e3)";
  // A given projection wins over the header file, and its own bounds replace those passed in.
  // Without one, the lines before Columns are copied from the file with their spaces. If the file
  // is missing too, NonEarth is written with the bounds passed in.
  const struct {
    std::string coordSys, file, lines, bounds;
  } cases[] = {
      {bounded, "Header.mif", first + bounded + "\n", "-1000 3000"},
      {"", "Header.mif", std::string(header.substr(0, header.find("Columns"))), "1 2"},
      {"", "missing.mif",
       first + "CoordSys NonEarth Units \"m\" Bounds (           1.000,           3.000) ("
               "           2.000,           4.000)\n",
       "1 2"},
  };
  for (const auto& each : cases) {
    const TemporaryFolder folder;
    folder.write("Header.mif", header);
    const ProgramResult result = session(folder, [&] {
      ENTEX_INIT();
      int mif = 0, mid = 0;
      miOpenLayer("a", mif, mid, LayerMode::output);
      // The order is minX, maxX, minY, maxY, so the written corners are (1, 3) and (2, 4).
      Box bounds = {1, 2, 3, 4};
      miWriteMifHeader(mif, each.coordSys, each.file, bounds);
      // The .mid file carries the bounds out of the session. The cast cuts the fraction, so 3000.5
      // arrives as 3000.
      fileUnit(mid).write(strFromInt(static_cast<int>(bounds.minX)) + " " +
                          strFromInt(static_cast<int>(bounds.maxX)));
      ENTEX_CLOSE_UNIT(mif);
      ENTEX_CLOSE_UNIT(mid);
    });
    EXPECT_EQ(result.status, 0) << result.output;
    EXPECT_EQ(folder.read("a.mif"), each.lines);
    EXPECT_EQ(folder.read("a.mid"), each.bounds);
  }
}

TEST(Mi, NamesTheSwitchOfAWrongProjection) {
  const TemporaryFolder folder;
  folder.write("a.mif", header);
  folder.write("a.mid", "");
  // The expected projection is written in capitals without spaces, and the line of the file has to
  // match it in that form: 104 agrees, 116 does not and ends the run.
  const auto open = [&](std::string projection) {
    return session(folder, [&] {
      start();
      int mif = 0, mid = 0;
      miOpenLayer("a", mif, mid, LayerMode::input,
                  {.projection = projection, .projectionIsError = true});
    });
  };
  EXPECT_EQ(open("COORDSYSEARTHPROJECTION1,104").status, 0);
  const ProgramResult wrong = open("COORDSYSEARTHPROJECTION1,116");
  EXPECT_EQ(wrong.status, 1);
  EXPECT_TRUE(
      wrong.printed("Use \"MI Projection Check == WARNING\" to change message to a WARNING."));
}

TEST(Mi, KnowsLayersThatAreOlderThanTheirTables) {
  const TemporaryFolder folder;
  for (const char* name : {"a.mif", "a.mid", "a.tab"}) folder.write(name, header);
  for (const int age : {0, 9}) {
    // The time is set relative to that of the .tab file, so the result does not depend on how fast
    // the files were written. Equal times give no warning; 9 seconds older does.
    std::filesystem::last_write_time(
        folder.path("a.mid"),
        std::filesystem::last_write_time(folder.path("a.tab")) - std::chrono::seconds(age));
    const ProgramResult result = session(folder, [&] {
      start();
      int mif = 0, mid = 0;
      miOpenLayer("a", mif, mid, LayerMode::input, {.checkSaveDate = true});
    });
    EXPECT_EQ(result.printed("WARNING 0004 - Save date of \"a.tab\" file is later"), age > 0)
        << result.output;
  }
}

}  // namespace vortan::test
