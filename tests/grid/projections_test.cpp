// Projections pass between all formats: each file is read back with GDAL, which has to find the
// same system, place and cells on both ends.
#include <gdal_priv.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

namespace fs = std::filesystem;

// Returns a copy, since the system that GDAL hands out belongs to the dataset, which closes at the
// end. A file that can't be opened and one without a system both give an empty result.
OGRSpatialReference systemOf(const std::string& path) {
  GDALAllRegister();
  const GDALDatasetUniquePtr file(GDALDataset::Open(path.c_str(), GDAL_OF_RASTER));
  const OGRSpatialReference* const system = file ? file->GetSpatialRef() : nullptr;
  return system ? *system : OGRSpatialReference();
}

// A grid with a system as GDAL's own drivers write it.
void writeWithGdal(const std::string& path, const std::string& driver, const std::string& system) {
  GDALAllRegister();
  GDALDriverManager& drivers = *GetGDALDriverManager();
  // The grid is built in memory first because GDAL's driver for ASCII grids can't create files
  // cell by cell, only copy a dataset.
  const GDALDatasetUniquePtr grid(
      drivers.GetDriverByName("MEM")->Create("", 3, 2, 1, GDT_Float32, nullptr));
  // The upper left corner is at 100, 40 and cells are 10 wide and high, so the grid reaches from
  // 100 to 130 and from 20 to 40. These numbers are valid in degrees as well as in metres. The
  // last one is negative because rows run downwards.
  double place[6] = {100, 10, 0, 40, 0, -10};
  std::vector<float> cells = {1, 2, 3, 4, -999, 6};
  OGRSpatialReference projection;
  // A failed ASSERT leaves this function but not the test that called it.
  ASSERT_EQ(projection.SetFromUserInput(system.c_str()), OGRERR_NONE) << system;
  // Keeps x first for systems that define northing or latitude first; otherwise the place above
  // would be taken with its axes swapped.
  projection.SetAxisMappingStrategy(OAMS_TRADITIONAL_GIS_ORDER);
  grid->SetGeoTransform(place);
  grid->SetSpatialRef(&projection);
  GDALRasterBand& band = *grid->GetRasterBand(1);
  band.SetNoDataValue(-999);
  ASSERT_EQ(band.RasterIO(GF_Write, 0, 0, 3, 2, cells.data(), 3, 2, GDT_Float32, 0, 0), CE_None);
  // The copy is closed at the end of this statement, which writes it out before anything else
  // reads the file. The false lets the driver adapt what its format can't hold exactly.
  ASSERT_TRUE(GDALDatasetUniquePtr(
      drivers.GetDriverByName(driver.c_str())
          ->CreateCopy(path.c_str(), grid.get(), false, nullptr, nullptr, nullptr)));
}

// But for the order of axes, which .prj files don't have. GDAL itself gives a GeoTIFF in degrees
// another one than the .prj file it came from.
bool areSame(const OGRSpatialReference& a, const OGRSpatialReference& b) {
  const char* const options[] = {"IGNORE_DATA_AXIS_TO_SRS_AXIS_MAPPING=YES", nullptr};
  // Writes a system in the words of a .prj file and reads it back, so that both sides lose the
  // same details. GDAL allocates the text, which has to be freed with CPLFree.
  const auto asInPrjFile = [](const OGRSpatialReference& system) {
    const char* const form[] = {"FORMAT=WKT1_ESRI", nullptr};
    char* text = nullptr;
    system.exportToWkt(&text, form);
    const OGRSpatialReference read(text);
    CPLFree(text);
    return read;
  };
  // The round trip is tried only after the direct comparison fails; one match of the two is
  // enough.
  if (a.IsSame(&b, options)) return true;
  const OGRSpatialReference first = asInPrjFile(a), second = asInPrjFile(b);
  return first.IsSame(&second, options);
}

struct Output {
  std::string option, extension;
};
// Two options share .tif, so messages name the option and not the extension.
const Output outputs[] = {{"-asc", ".asc"},   {"-flt", ".flt"}, {"-tif", ".tif"},
                          {"-gpkg", ".gpkg"}, {"-nc", ".nc"},   {"-cog", ".tif"}};

// Converts all grids of a folder, in a copy of it, and compares each with what became of it.
void expectTheSameAfter(const Output& output, const TemporaryFolder& inputs,
                        const TemporaryFolder& folder) {
  std::vector<std::string> arguments = {"-b", "-conv", output.option};
  // The program runs in the copy, so the inputs stay as they were for the comparison.
  fs::copy(inputs.path(), folder.path(), fs::copy_options::recursive);
  std::vector<std::string> names;
  // Leaves out the files that merely accompany a grid; they are copied but not passed as inputs.
  for (const std::string& name : inputs.names())
    if (fs::path(name).extension() != ".prj" && fs::path(name).extension() != ".hdr" &&
        !name.ends_with(".xml"))
      names.push_back(name);
  arguments.insert(arguments.end(), names.begin(), names.end());
  // All grids go through one run, so a system that leaked from one input to the next would show up
  // below.
  const ProgramResult run = runIn(folder, "cellmorph", arguments);
  ASSERT_EQ(run.status, 0) << run.output;
  for (const std::string& name : names) {
    const fs::path input = name;
    // The name to expect: old.asc becomes old.flt with -flt, but old_conv.asc with -asc, where the
    // plain name is the input's own.
    const std::string copy = input.stem().string() +
                             (input.extension() == output.extension ? "_conv" : "") +
                             output.extension;
    const OGRSpatialReference before = systemOf(inputs.path(name));
    const OGRSpatialReference after = systemOf(folder.path(copy));
    const std::string what = name + " " + output.option;
    // Without this, two files that both lack a system could pass as the same.
    EXPECT_FALSE(before.IsEmpty()) << what;
    EXPECT_TRUE(areSame(after, before)) << what;
    // Place and cells are compared exactly, without tolerance.
    const GridFile a = readGridFile(inputs.path(name)), b = readGridFile(folder.path(copy));
    EXPECT_EQ(std::tuple(a.cells, a.columns, a.xll, a.yll, a.cellSize),
              std::tuple(b.cells, b.columns, b.xll, b.yll, b.cellSize))
        << what;
  }
}

// The names become file names, and the tests below look for "degrees" among them to leave out
// certain files. The texts are what SetFromUserInput takes: codes, a code with a vertical system
// after the plus, or a PROJ string.
const struct {
  std::string name, text;
} systems[] = {
    {"australian", "EPSG:28356"},
    {"british", "EPSG:27700"},
    {"french", "EPSG:2154"},      // a conic projection
    {"newzealand", "EPSG:2193"},  // northings come first
    {"feet", "EPSG:2277"},        // of the United States
    {"heights", "EPSG:2277+6360"},
    {"albers", "EPSG:3577"},
    {"polar", "EPSG:3031"},
    {"own", "+proj=tmerc +lat_0=1 +lon_0=150 +k=0.9999 +x_0=3000 +ellps=GRS80 +units=m"},
    {"degrees", "EPSG:4283"},
};

TEST(Projections, PassBetweenAllFormats) {
  const TemporaryFolder inputs;
  writeWithGdal(inputs.path("old.asc"), "AAIGrid", "EPSG:32756");
  // Replaces the .prj file that GDAL has just written, so it has to come second. It is the older
  // form with keywords, and the shift of 10000000 makes zone 56 a southern one, as in EPSG:32756.
  inputs.write("old.prj", "Projection UTM\nZone 56\nDatum WGS84\nUnits METERS\nYshift 10000000\n");
  for (const auto& [name, text] : systems) {
    // The suffixes keep the four inputs of a system apart. Without them, all would be converted to
    // the same output name.
    writeWithGdal(inputs.path(name + "_a.asc"), "AAIGrid", text);
    writeWithGdal(inputs.path(name + "_g.gpkg"), "GPKG", text);
    if (name == "degrees") continue;  // GeoTIFFs and netCDF files of GDAL in degrees are refused
    writeWithGdal(inputs.path(name + "_t.tif"), "GTiff", text);
    writeWithGdal(inputs.path(name + "_n.nc"), "netCDF", text);
  }
  for (const Output& output : outputs) {
    const TemporaryFolder folder;
    expectTheSameAfter(output, inputs, folder);
  }
}

// Takes two steps: .asc files to each format, then these results to each format again, which makes
// 36 pairs. An error that shows only when the program reads its own output is found here.
TEST(Projections, PassOnFromWhatWasWritten) {
  const TemporaryFolder first;
  for (const auto& [name, text] : systems)
    writeWithGdal(first.path(name + ".asc"), "AAIGrid", text);
  for (const Output& written : outputs) {
    // A new folder for each first format keeps its results from mixing with those of another.
    const TemporaryFolder folder, inputs;
    expectTheSameAfter(written, first, folder);
    for (const std::string& name : folder.names()) {
      // The folder also holds the copied .asc inputs. Results of -asc are told from them by _conv;
      // for the other formats, whatever isn't .asc is taken, including the .prj files beside the
      // grids.
      const bool isOutput =
          written.extension == ".asc" ? name.find("_conv.") != name.npos : !name.ends_with(".asc");
      // GDAL writes GeoTIFFs in degrees that are refused.
      if (isOutput && !(written.option == "-cog" && name.starts_with("degrees")))
        fs::copy(folder.path(name), inputs.path(name));
    }
    for (const Output& output : outputs) {
      const TemporaryFolder second;
      expectTheSameAfter(output, inputs, second);
    }
  }
}

TEST(Projections, OfNetcdfFilesMayStandInAttributesAlone) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.nc"), "netCDF", "EPSG:28356");
  std::string bytes = folder.read("a.nc");
  // Changing one letter hides the attribute from readers, crs_wkt becoming xrs_wkt, and keeps the
  // length of the file and all positions in it.
  for (const std::string name : {"crs_wkt", "spatial_ref"})
    if (const std::size_t at = bytes.find(name); at != bytes.npos) bytes[at] = 'x';
  folder.write("a.nc", bytes);
  // Read after the change, so this is what GDAL itself finds in the remaining attributes.
  const OGRSpatialReference before = systemOf(folder.path("a.nc"));
  for (const Output& output : outputs) {
    ASSERT_EQ(
        runIn(folder, "cellmorph", {"-b", "-conv", output.option, "-out", "b", "a.nc"}).status, 0);
    EXPECT_TRUE(areSame(systemOf(folder.path("b" + output.extension)), before)) << output.option;
  }
}

// A .prj file has no numbers of systems and no order of axes.
TEST(Projections, FromPrjFilesHaveTheirNumbersInFilesThatGdalWrites) {
  const TemporaryFolder folder;
  // Each round writes a.asc and a.tif over those of the last, so a result that wasn't replaced
  // would show the former code.
  for (const char* code : {"28356", "2193", "2180", "2443"}) {
    writeWithGdal(folder.path("a.asc"), "AAIGrid", std::string("EPSG:") + code);
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-cog", "a.asc"}).status, 0);
    // A missing code is a null pointer, which EXPECT_STREQ reports as a difference.
    EXPECT_STREQ(systemOf(folder.path("a.tif")).GetAuthorityCode(nullptr), code);
  }
}

// The input has a system of its own, zone 33, which the one given with -a_srs has to replace.
TEST(Projections, AreThoseThatAreGiven) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.tif"), "GTiff", "EPSG:32633");
  writeWithGdal(folder.path("site.asc"), "AAIGrid", "EPSG:28356");
  for (const Output& output : outputs) {
    // For GeoPackages the system is typed out in five fields parted by bars, the last being the
    // WKT; the other formats get the name of a .prj file.
    const std::string text =
        output.option == "-gpkg" ? "Site|28356|EPSG|28356|" + folder.read("site.prj") : "site.prj";
    ASSERT_EQ(runIn(folder, "cellmorph",
                    {"-b", "-conv", output.option, "-a_srs", text, "-out", "b", "a.tif"})
                  .status,
              0);
    const OGRSpatialReference given = systemOf(folder.path("site.asc"));
    EXPECT_TRUE(systemOf(folder.path("b" + output.extension)).IsSame(&given)) << output.option;
  }
}

TEST(Projections, TypedOutForGeoPackagesHaveNoEffectOnOtherFormats) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.tif"), "GTiff", "EPSG:32633");
  // The first text has all five fields and is passed over with a warning. The second lacks the WKT
  // and is an error even though the output is no GeoPackage.
  const std::pair<std::string, int> cases[] = {{"Site|28356|EPSG|28356|PROJCS[\"Site\"]", 0},
                                               {"Site|28356|EPSG", 1}};
  for (const auto& [text, status] : cases) {
    const ProgramResult result =
        runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "-a_srs", text, "a.tif"});
    EXPECT_EQ(result.status, status) << result.output;
    EXPECT_TRUE(result.printed(status == 0 ? "WARNING" : "ERROR")) << result.output;
  }
  // The grid keeps the system of its input, not the "Site" that was typed.
  EXPECT_STREQ(systemOf(folder.path("a.asc")).GetAttrValue("PROJCS"), "WGS 84 / UTM zone 33N");
}

TEST(Projections, MayBeGivenByAMifLayerButByNoOtherFile) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.tif"), "GTiff", "EPSG:32633");
  writeWithGdal(folder.path("site.asc"), "AAIGrid", "EPSG:28356");
  // Makes site.tif, one of the files that are refused below.
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "site.asc"}).status, 0);
  folder.write("code.prj", "EPSG:28356\n");
  folder.write("site.mif",
               "Version 300\nCoordSys Earth Projection 8, 116, \"m\", 153, 0, 0.9996, 500000, "
               "10000000\nColumns 1\n  A Integer\nData\n");
  for (const char* format : {"-flt", "-gpkg"}) {
    const auto convert = [&](const char* given) {
      return runIn(folder, "cellmorph",
                   {"-b", "-conv", format, "-a_srs", given, "-out", "b", "a.tif"});
    };
    // A bare code, a .prj file that holds just a code, and two grids that do have a system: all
    // are refused, and no output is left behind.
    for (const char* given : {"EPSG:28356", "code.prj", "site.asc", "site.tif"}) {
      EXPECT_EQ(convert(given).status, 1) << given;
      EXPECT_FALSE(folder.has("b.flt") || folder.has("b.gpkg")) << given;
    }
    ASSERT_EQ(convert("site.mif").status, 0);
    // Skips the hyphen: "-flt" gives "b.flt".
    const std::string output = std::string("b.") + (format + 1);
    // The meridian of the layer; that of zone 33, the input's own, would be 15.
    EXPECT_EQ(systemOf(folder.path(output)).GetProjParm("central_meridian"), 153) << output;
    // Otherwise the second format would find the first one's output where it expects none.
    std::filesystem::remove(folder.path(output));
  }
}

TEST(Projections, OfOneInputAreNoneOfOthers) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("leeds.tif"), "GTiff", "EPSG:27700");
  writeWithGdal(folder.path("york.asc"), "AAIGrid", "EPSG:27700");  // in other words
  writeWithGdal(folder.path("sydney.tif"), "GTiff", "EPSG:28356");
  writeWithGdal(folder.path("perth.asc"), "AAIGrid", "EPSG:28350");
  // Leaves perth.asc without a system. It is converted after leeds.tif in the same run and must
  // not take over that one's.
  fs::remove(folder.path("perth.prj"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "leeds.tif", "perth.asc"}).status,
            0);
  EXPECT_TRUE(folder.has("leeds.prj"));
  EXPECT_FALSE(folder.has("perth.prj"));

  // Grids that are combined share the first one.
  const auto combine = [&](const std::string& last) {
    // The first grid has no system, so the others are compared with leeds.tif, the first that has
    // one. york.asc has the same system in the words of a .prj file, which must not count as
    // different.
    return runIn(folder, "cellmorph",
                 {"-b", "-max", "-out", "all.tif", "perth.asc", "leeds.tif", "york.asc", last});
  };
  EXPECT_FALSE(combine("leeds.tif").printed("WARNING - leeds"));
  EXPECT_TRUE(combine("sydney.tif")
                  .printed("WARNING - leeds.tif and sydney.tif have different projections."));
  // This is the output of the run with sydney.tif, so a differing grid at the end doesn't change
  // the system.
  EXPECT_TRUE(areSame(systemOf(folder.path("all.tif")), systemOf(folder.path("leeds.tif"))));
}

TEST(Projections, StandBesideTheirGridInAnyLetterCase) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("dem.asc"), "AAIGrid", "EPSG:28356");
  // On file systems that tell letter cases apart, dem.prj is gone now.
  fs::rename(folder.path("dem.prj"), folder.path("DEM.Prj"));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "dem.asc"}).status, 0);
  OGRSpatialReference expected;
  expected.importFromEPSG(28356);
  EXPECT_TRUE(systemOf(folder.path("dem.tif")).IsSame(&expected));
}

// The new grid has no system, but dem.prj would be read as its own. The program leaves that file
// alone and has to name it in a warning.
TEST(Projections, OfAnOlderGridAreNamedWhenTheyStay) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  folder.write("dem.prj", "PROJCS[\"Older\"]");
  for (const char* format : {"-asc", "-flt"}) {
    const ProgramResult run =
        runIn(folder, "cellmorph", {"-b", "-conv", format, "-out", "dem", "a.asc"});
    EXPECT_EQ(run.status, 0);
    EXPECT_TRUE(run.printed("WARNING") && run.printed("dem.prj")) << run.output;
  }
  EXPECT_EQ(folder.read("dem.prj"), "PROJCS[\"Older\"]");
}

// Gives an empty text for an empty or unknown name. The text is copied before GDAL's own is freed.
std::string wktOfSystem(const std::string& name) {
  OGRSpatialReference system;
  if (name.empty() || system.SetFromUserInput(name.c_str()) != OGRERR_NONE) return "";
  char* text = nullptr;
  system.exportToWkt(&text);
  const std::string wkt = text;
  CPLFree(text);
  return wkt;
}

// A .prj file can belong to several files of one name. It stays if it belongs to another file,
// with a warning if its system differs from the output's; beside an earlier result, site.flt, it
// is replaced. If it belongs to the input and another system is given, the output moves to
// site_2.flt. Where there is no .prj file yet, one is written.
TEST(Projections, OfOtherFilesOfTheirNameStay) {
  const struct {
    std::string other, system;  // that of site.prj
    std::vector<std::string> arguments;
    std::string output;
    bool stays = true;      // site.prj
    bool isWarned = false;  // that it isn't the output's
  } cases[] = {
      {"site.shp", "EPSG:28355", {"-asc", "site.tif"}, "site.asc", true, true},
      {"site.shp", "", {"-flt", "site.tif"}, "site.flt", false},
      {"site.shp", "EPSG:28356", {"-asc", "site.tif"}, "site.asc"},
      {"site.BIL", "EPSG:28355", {"-asc", "site.tif"}, "site.asc", true, true},
      {"site.flt", "EPSG:28355", {"-asc", "site.tif"}, "site.asc", false},  // an earlier result
      {"site.asc", "EPSG:28355", {"-flt", "site.asc", "-a_srs", "new.prj"}, "site_2.flt"},
      {"site.asc", "", {"-flt", "site.asc", "-a_srs", "new.prj"}, "site.flt", false},
  };
  OGRSpatialReference expected;
  expected.importFromEPSG(28356);
  for (const auto& [other, system, arguments, output, stays, isWarned] : cases) {
    const TemporaryFolder folder;
    writeWithGdal(folder.path("site.tif"), "GTiff", "EPSG:28356");
    folder.write("new.prj", wktOfSystem("EPSG:28356"));
    folder.write(other, asciiGrid({"1 2"}));
    if (!system.empty()) folder.write("site.prj", wktOfSystem(system));
    // Taken once before the first run, so later runs are held against the original state too.
    const std::string before = folder.read("site.prj");
    std::vector<std::string> all = {"-b", "-conv"};
    all.insert(all.end(), arguments.begin(), arguments.end());
    // Repeated because the first run leaves an output and perhaps a .prj file, which must not
    // change the name, the warning or the system in the next.
    for (int run = 1; run <= 3; ++run) {
      const ProgramResult result = runIn(folder, "cellmorph", all);
      const std::string what = other + " " + system + " " + std::to_string(run);
      EXPECT_EQ(result.status, 0) << what;
      EXPECT_EQ(result.printed("          That file stays as it is."), isWarned) << what;
      // Where the warning is due, GDAL reads the output with the other file's .prj and so finds
      // the wrong system; elsewhere it has to be the right one.
      EXPECT_EQ(areSame(systemOf(folder.path(output)), expected), !isWarned) << what;
      EXPECT_EQ(folder.read("site.prj") == before, stays) << what;
    }
  }
}

// The same rule holds when the name comes from -out and not from the input: site.prj belongs to
// site.shp.
TEST(Projections, OfOtherFilesStayUnderTypedNames) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.tif"), "GTiff", "EPSG:28356");
  folder.write("site.shp", "x");
  folder.write("site.prj", wktOfSystem("EPSG:28355"));
  const ProgramResult run =
      runIn(folder, "cellmorph", {"-b", "-conv", "a.tif", "-out", "site.asc"});
  EXPECT_TRUE(run.printed("WARNING - \"site.asc\" hasn't the projection of \"site.shp\""));
  EXPECT_EQ(folder.read("site.prj"), wktOfSystem("EPSG:28355"));
}

TEST(Projections, AreNotMadeUp) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "a.asc"}).status, 0);
  EXPECT_TRUE(systemOf(folder.path("a.tif")).IsEmpty());
  // Goes on from the a.tif just made, so a system invented in either step would leave an a.prj
  // here.
  const ProgramResult run = runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.tif"});
  EXPECT_FALSE(run.printed("WARNING")) << run.output;
  EXPECT_FALSE(folder.has("a.prj"));
}

TEST(Projections, AreNotLookedForInFormatsThatCannotBeRead) {
  const TemporaryFolder folder;
  // The content is no grid of any kind, so the error rests on the extension.
  folder.write("a.gis", "x");
  const ProgramResult run = runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.gis"});
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("ERROR 0631 - GIS GRID Format is not currently supported as an input"));
}

// Other programs set PROJ_LIB to a folder of their own.
TEST(Projections, PassWithDataOfAnotherProgram) {
  const TemporaryFolder folder;
  writeWithGdal(folder.path("a.tif"), "GTiff", "EPSG:28356");
  const OGRSpatialReference before = systemOf(folder.path("a.tif"));
  for (const Output& output : outputs) {
    // The program inherits this variable and is led to a folder without PROJ's database.
    setenv("PROJ_LIB", folder.path().c_str(), 1);
    const ProgramResult run =
        runIn(folder, "cellmorph", {"-b", "-conv", output.option, "-out", "b", "a.tif"});
    // Has to come before systemOf, as GDAL in this process would be led to the same folder.
    unsetenv("PROJ_LIB");
    EXPECT_EQ(run.status, 0) << run.output;
    EXPECT_TRUE(systemOf(folder.path("b" + output.extension)).IsSame(&before)) << output.option;
  }
}

}  // namespace
}  // namespace vortan::test
