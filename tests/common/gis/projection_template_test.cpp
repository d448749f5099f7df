/*
 * Puts one template file into a folder, lets the projection be taken from beside the input
 * in/a.dat, and looks at what ends up in the output settings. Cases differ in format, in the text
 * around the projection, and in whether a missing template ends the run or only warns.
 */
#include "common/gis/projection_template.h"

#include <gtest/gtest.h>

#include "common/files/session.h"
#include "host/console.h"

namespace vortan::test {

TEST(ProjectionTemplate, IsTakenFromTheFolderOfTheInput) {
  const std::string line = "CoordSys Earth Projection 1, 116";
  // The choice for a missing template concerns the file alone: one that exists but holds no usable
  // projection ends the run with status 1 even under isAWarning. A well-known text loses what
  // stands before it and its line breaks; other .prj text starts at its Projection line or,
  // without one, is kept whole.
  const struct {
    const char* file;
    std::string text;
    GisFormat format;
    MissingTemplate missing;
    int status;
    std::string shown;
  } cases[] = {
      {"in/header.MIF", "Version 300\n  " + line + "\nColumns 0\nData\n", GisFormat::mif,
       MissingTemplate::endsTheRun, 0, "[" + line + "]"},
      {"in/Projection.prj", "GEOGCS[\"a\",\n  UNIT[\"Degree\",0.0174]]\n", GisFormat::shapefile,
       MissingTemplate::endsTheRun, 0, "[GEOGCS[\"a\",UNIT[\"Degree\",0.0174]]]"},
      {"in/Header.prj", "Projection: site [1]\n\nPROJCS[\"a\",\n  PROJECTION[\"b\"]]\n",
       GisFormat::shapefile, MissingTemplate::endsTheRun, 0, "[PROJCS[\"a\",PROJECTION[\"b\"]]]"},
      {"in/Header.prj", "Site 1\nProjection UTM\nZone 55\n", GisFormat::shapefile,
       MissingTemplate::endsTheRun, 0, "[Projection UTM\nZone 55]"},
      {"in/Header.prj", "Site 1\nZone 55\n", GisFormat::shapefile, MissingTemplate::endsTheRun, 0,
       "[Site 1\nZone 55]"},
      {"in/Header.mif", "CoordSys NonEarth Units \"ft\" Bounds (0, 0) (9, 9)\n", GisFormat::mif,
       MissingTemplate::endsTheRun, 0, "[CoordSys NonEarth Units \"ft\" Bounds (0, 0) (9, 9)]"},
      {"in/Header.mif", "Version 300\n", GisFormat::mif, MissingTemplate::isAWarning, 1,
       "ERROR - Unable to find CoordSys line in in/Header.mif"},
      {"in/Header.mif", line + " Bounds (x, y) (1, 2)\n", GisFormat::mif,
       MissingTemplate::isAWarning, 1,
       "ERROR 0311 - Could not read XY Bounds in MI Projection Line."},
      {"in/Header.prj", "\n", GisFormat::shapefile, MissingTemplate::isAWarning, 1,
       ".prj file.in/Header.prj"},
      {"Header.prj", "elsewhere", GisFormat::shapefile, MissingTemplate::endsTheRun, 1,
       "ERROR - A Header.prj or Projection.prj file does not exist in folder."},
      {"Header.mif", "elsewhere", GisFormat::mif, MissingTemplate::isAWarning, 0,
       "Non-Earth Coordinates will be used.\n\nPress Enter to Continue\n[]"},
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    folder.write("in/a.dat", "");
    folder.write(c.file, c.text);
    const ProgramResult run = session(folder, [&c] {
      takeProjectionBeside("in/a.dat", c.format, c.missing);
      // The brackets show where the text starts and ends. Each case fills at most one of the two
      // settings, so a value in the other would show up as well.
      printLine("[", gisSettings().output.wkt, gisSettings().output.coordSys, "]");
    });
    EXPECT_EQ(run.status, c.status) << c.file;
    EXPECT_TRUE(run.printed(c.shown)) << c.file << run.output;
  }
}

}  // namespace vortan::test
