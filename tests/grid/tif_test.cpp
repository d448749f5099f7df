/*
 * Makes small GeoTIFFs, runs cellmorph on them in a temporary folder and checks the cells, place,
 * projection or message that come out. Most images go through GDAL: a test names only the fields
 * of Image that differ from a readable default, and writeImage turns them into a file. Where GDAL
 * wouldn't write the tags in question, convertWithTags builds the file from single tags instead.
 * GDAL also serves as the judge of the GeoTIFFs that cellmorph writes.
 */
#include <gdal_priv.h>
#include <gtest/gtest.h>

#include <array>

#include "grid/tiff/image.h"
#include "support/grids.h"
#include "support/program.h"

namespace vortan::test {
namespace {

// A projected system in metres, unlike EPSG:4326 in degrees, which is refused.
constexpr const char* projected = "EPSG:28356";

// The defaults describe a file that is read without complaint. Cases use designated initializers,
// which must follow the order of the fields, so moving a field breaks them.
struct Image {
  std::vector<float> cells = {1, 2, 3, 4, 5, -999};  // three columns, the northern row first
  // GDAL's order: western edge, cell width, turn, northern edge, turn, cell height. The height is
  // negative when rows run southwards, so two rows from 220 end at 200. All zeros mean that no
  // place is written.
  std::array<double, 6> place = {100, 10, 0, 220, 0, -10};
  std::string options{};
  GDALDataType type = GDT_Float32;
  int bands = 1;
  std::string projection = projected;
  // An empty text writes no no-data value, which leaves -999 an ordinary number unless something
  // else hides it.
  std::string noData = "-999";
  std::string areaOrPoint = "Area";
  // GDAL reads a cell as stored * scale + offset. The values in cells are the stored ones.
  double scale = 1, offset = 0;
  std::string mask{};  // "YES": in the file, "NO": in another beside it; the last cell is hidden
};

// The file is complete only when this returns, as the dataset is written out and closed by its
// destructor. A failed ASSERT leaves just this function, not the test that called it.
void writeImage(const std::string& path, const Image& image) {
  GDALAllRegister();
  // The text is split at blanks, so "COMPRESS=LZW PREDICTOR=3" becomes two options.
  const CPLStringList options(CSLTokenizeString(image.options.c_str()));
  const GDALDatasetUniquePtr file(GetGDALDriverManager()->GetDriverByName("GTiff")->Create(
      path.c_str(), 3, 2, image.bands, image.type, options.List()));
  ASSERT_TRUE(file);
  std::array<double, 6> place = image.place;
  if (place[1] != 0) file->SetGeoTransform(place.data());
  if (!image.projection.empty()) {
    OGRSpatialReference system;
    system.SetFromUserInput(image.projection.c_str());
    file->SetSpatialRef(&system);
  }
  // With Point GDAL ties the centre of the corner cell instead of its corner. The same place is
  // then told by other tags, which a reader has to shift by half a cell.
  file->SetMetadataItem("AREA_OR_POINT", image.areaOrPoint.c_str());
  GDALRasterBand* const band = file->GetRasterBand(1);
  if (!image.noData.empty()) band->SetNoDataValue(std::stod(image.noData));
  std::vector<float> cells = image.cells;
  // GDAL converts the floats to the type of the band. A byte can't hold -999, so the cases with
  // bytes hide that cell by a mask or an alpha band. Bands after the first get no values here.
  ASSERT_EQ(band->RasterIO(GF_Write, 0, 0, 3, 2, cells.data(), 3, 2, GDT_Float32, 0, 0), CE_None);
  if (image.scale != 1) band->SetScale(image.scale);
  if (image.offset != 0) band->SetOffset(image.offset);
  std::array<unsigned char, 6> isSeen = {255, 255, 255, 255, 255, 0};
  GDALRasterBand* const last = file->GetRasterBand(image.bands);
  // Only ALPHA=YES makes the last band an alpha band. In an image of one band, last is the band
  // with the values and must not be overwritten.
  if (last->GetColorInterpretation() == GCI_AlphaBand) {
    ASSERT_EQ(last->RasterIO(GF_Write, 0, 0, 3, 2, isSeen.data(), 3, 2, GDT_Byte, 0, 0), CE_None);
  }
  if (image.mask.empty()) return;
  // The option must be set while the mask band is created, as it decides between a mask inside the
  // file and one beside it. The earlier setting returns when this object goes.
  const CPLConfigOptionSetter inside("GDAL_TIFF_INTERNAL_MASK", image.mask.c_str(), false);
  ASSERT_EQ(file->CreateMaskBand(GMF_PER_DATASET), CE_None);
  ASSERT_EQ(
      band->GetMaskBand()->RasterIO(GF_Write, 0, 0, 3, 2, isSeen.data(), 3, 2, GDT_Byte, 0, 0),
      CE_None);
}

TEST(GeoTiff, LiesWhereGdalShowsIt) {
  // All of these cover the same ground, x from 100 to 130 and y from 200 to 220, so one corner is
  // expected for all. Only the order of the cells differs.
  const Image images[] = {
      {},
      {.options = "PROFILE=GeoTIFF"},  // with its no-data value in a file beside it
      {.areaOrPoint = "Point"},
      {.place = {100, 10, 0, 200, 0, 10}},    // rows from the south
      {.place = {130, -10, 0, 220, 0, -10}},  // columns from the east
      {.place = {130, -10, 0, 200, 0, 10}, .areaOrPoint = "Point"},
  };
  for (const Image& image : images) {
    const TemporaryFolder folder;
    writeImage(folder.path("a.tif"), image);
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.tif"}).status, 0);
    const GridFile grid = readGridFile(folder.path("a.asc"));
    EXPECT_EQ(std::tuple(grid.xll, grid.yll, grid.cellSize), std::tuple(100, 200, 10));
    const bool fromSouth = image.place[5] > 0, fromEast = image.place[1] < 0;
    // The text has the northern row first and - for an empty cell. With rows from the south and
    // columns from the east the first stored cell, 1, is in the south-east, which gives "- 5 4|3 2
    // 1".
    EXPECT_EQ(rowsOf(folder.path("a.asc")), fromSouth  ? fromEast ? "- 5 4|3 2 1" : "4 5 -|1 2 3"
                                            : fromEast ? "3 2 1|- 5 4"
                                                       : "1 2 3|4 5 -");
  }
}

// A file whose tags other programs write differently.
GridFile convertWithTags(std::vector<double> scale, std::vector<double> tie,
                         const std::string& noData) {
  const TemporaryFolder folder;
  TIF_HEADER_TYPE tags = tifImageHeader(2, 3, 2, {tiffPlain});
  // These tags are added in ascending order, as TIFF wants them within a directory.
  tags.entries.push_back({tagModelPixelScale, tiffDouble, {}, std::move(scale)});
  tags.entries.push_back({tagModelTiepoint, tiffDouble, {}, std::move(tie)});
  // TIFF counts the closing zero byte as part of a text.
  tags.entries.push_back({tagGdalNoData, tiffAscii, {}, {}, noData + '\0'});
  FileUnit file;
  EXPECT_TRUE(file.open(folder.path("a.tif"), FileUnit::Access::replace));
  // The southern row comes first here, so 0, -999 and the lowest float are the southern cells.
  tifWriteData_real4(file, tags, std::vector<float>{0, -999, -3.4028235e38F, 1, 2, 3});
  EXPECT_TRUE(file.close());
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.tif"}).status, 0);
  return readGridFile(folder.path("a.flt"));
}

TEST(GeoTiff, MayBeTiedAnywhere) {
  // The point 0.5 columns and 1.5 rows into the image lies at (105, 205). The corner follows as
  // 105 - 0.5 * 10 = 100 and 205 + 1.5 * 10 = 220, less two rows of 10 = 200. The sign of the
  // height in the scale must not matter.
  for (const double dy : {10, -10}) {
    const GridFile grid = convertWithTags({10, dy, 0}, {0.5, 1.5, 0, 105, 205, 0}, "-999");
    EXPECT_EQ(std::tuple(grid.xll, grid.yll), std::tuple(100, 200)) << dy;
  }
}

TEST(GeoTiff, KeepsValidCellsAndNoLargestNumbersWhateverTheNoDataTextSays) {
  constexpr float none = GridFile::empty;
  using Cells = std::vector<float>;
  // The .flt has the northern row first, so its three cells are skipped.
  const auto southernRow = [](const std::string& noData) {
    const Cells cells = convertWithTags({10, 10, 0}, {0, 0, 0, 100, 220, 0}, noData).cells;
    return Cells(cells.begin() + 3, cells.end());
  };
  // The lowest float is empty in all four cases, but -999 only when the text names it. A text that
  // is no number must not empty other cells.
  EXPECT_EQ(southernRow("-999"), (Cells{0, none, none}));
  EXPECT_EQ(southernRow("-3.40282346638529e+38"), (Cells{0, -999, none}));
  EXPECT_EQ(southernRow("********************"), (Cells{0, -999, none}));
  EXPECT_EQ(southernRow("nan"), (Cells{0, -999, none}));
}

std::string projectionOf(const std::string& path) {
  const GDALDatasetUniquePtr file(GDALDataset::Open(path.c_str(), GDAL_OF_RASTER));
  // "no file" tells a file that can't be opened from one without a projection, for which GDAL
  // gives an empty text.
  return file ? file->GetProjectionRef() : "no file";
}

TEST(GeoTiff, CarriesTheProjectionOn) {
  // The second system has no EPSG code, so it can't be carried on as a number alone and its
  // parameters have to be kept.
  for (const std::string system :
       {projected,
        "+proj=tmerc +lat_0=1 +lon_0=152.5 +k=0.9997 +x_0=55000 +ellps=GRS80 +units=m"}) {
    const TemporaryFolder folder;
    folder.write("a.asc", asciiGrid({"1 2 3", "4 5 6"}));
    writeImage(folder.path("b.tif"),
               {.place = {100, 10, 0, 220, 0, -10}, .projection = system, .areaOrPoint = "Point"});
    // The first input has no projection, so the one in the output can only come from the second.
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-max", "-tif", "-out", "c.tif", "a.asc", "b.tif"})
                  .status,
              0);
    EXPECT_EQ(projectionOf(folder.path("c.tif")), projectionOf(folder.path("b.tif")));
    // Without this, two empty projections would pass as equal.
    EXPECT_NE(projectionOf(folder.path("c.tif")), "");
  }
}

TEST(GeoTiff, MayHaveItsProjectionBesideIt) {
  const TemporaryFolder folder;
  writeImage(folder.path("a.tif"), {.projection = ""});
  OGRSpatialReference system;
  system.SetFromUserInput(projected);
  // The file is opened for reading only, so GDAL puts the projection into a .aux.xml. That is
  // written when the temporary dataset goes at the end of this statement.
  GDALDatasetUniquePtr(GDALDataset::Open(folder.path("a.tif").c_str()))->SetSpatialRef(&system);
  ASSERT_EQ(folder.names(), (std::vector<std::string>{"a.tif", "a.tif.aux.xml"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "-out", "b.tif", "a.tif"}).status,
            0);
  EXPECT_NE(projectionOf(folder.path("b.tif")).find("\"28356\""), std::string::npos);
}

TEST(GeoTiff, HoldsZerosWhereGdalLeavesThemOut) {
  // With BLOCKYSIZE=1 each row is a strip of its own, so GDAL can leave out the row of zeros by
  // itself. Those cells must be 0, or empty when 0 is the no-data value.
  for (const std::string noData : {"", "0", "-999"}) {
    const TemporaryFolder folder;
    writeImage(
        folder.path("a.tif"),
        {.cells = {0, 0, 0, 4, 5, 6}, .options = "SPARSE_OK=TRUE BLOCKYSIZE=1", .noData = noData});
    ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.tif"}).status, 0);
    EXPECT_EQ(rowsOf(folder.path("a.asc")), noData == "0" ? "- - -|4 5 6" : "0 0 0|4 5 6");
  }
}

TEST(GeoTiff, IsPackedAsAskedFor) {
  GDALAllRegister();
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2 3", "4 5 6"}));
  // An option that can't be met brings a warning, not a failure: the file is still written, packed
  // with DEFLATE where the wish gave no usable method.
  const struct {
    std::vector<std::string> options;
    const char *compression, *warning;
  } cases[] = {{{"COMPRESS=LZW", "PREDICTOR=1", "NUM_THREADS=2"}, "LZW", ""},
               {{"COMPRESS=NONE", "TILED=YES"}, "", "WARNING - Tiles need -cog"},
               {{"BIGTIFF=YES"}, "DEFLATE", "WARNING - Only large files are BigTIFFs"},
               {{"COMPRESS=JPEG", "TILED=NO"}, "DEFLATE", "WARNING - Compression method not"}};
  for (const auto& c : cases) {
    std::vector<std::string> arguments = {"-b", "-conv", "-tif", "a.asc"};
    for (const std::string& option : c.options) arguments.insert(arguments.end(), {"-CO", option});
    const ProgramResult result = runIn(folder, "cellmorph", arguments);
    EXPECT_EQ(result.status, 0);
    EXPECT_TRUE(result.printed(c.warning)) << result.output;
    const GDALDatasetUniquePtr file(GDALDataset::Open(folder.path("a.tif").c_str()));
    ASSERT_TRUE(file);
    // GDAL gives a null pointer for a file without compression, which counts as "" below.
    const char* const compression = file->GetMetadataItem("COMPRESSION", "IMAGE_STRUCTURE");
    EXPECT_STREQ(compression ? compression : "", c.compression);
    EXPECT_EQ(rowsOf(folder.path("a.tif")), "1 2 3|4 5 6");
  }
}

TEST(GeoTiff, IsRefusedWithTheReason) {
  // Each image departs from the readable default in what its message names. The last one has two
  // obstacles, and its message must lead to gdalwarp, as its degrees need another projection.
  const struct {
    Image image;
    std::string message;
  } cases[] = {
      {{.place = {100, 10, 1, 220, 1, -10}}, "ERROR 0632 - VORTAN doesn't yet support rotated"},
      {{.place = {}, .projection = ""}, "ERROR 0633 - Header in GeoTIFF is incomplete"},
      {{.type = GDT_Float64}, "ERROR 0634 - VORTAN currently only supports 32 bit data precision"},
      {{.options = "COMPRESS=LZMA"},
       "or no commpression in GeoTIFF. Compression type found: 34925"},
      {{.bands = 2}, "Number of samples per pixel found: 2"},
      {{.options = "COMPRESS=LZW PREDICTOR=3"}, "or no predictor. Predictor found: 3"},
      {{.type = GDT_Int32}, "Current TIF is using: signed 32-bit integer"},
      {{.type = GDT_UInt16}, "unsigned 16-bit integer\n   This makes a copy"},
      {{.projection = "EPSG:4326"}, "GeoTIFF is using a geographic coordinate reference system"},
      {{.options = "COMPRESS=LZW PREDICTOR=3", .projection = "EPSG:4326"}, ": gdalwarp -t_srs "},
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    writeImage(folder.path("a.tif"), c.image);
    const ProgramResult result = runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.tif"});
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(c.message)) << c.message << result.output;
    // A refused image leaves no output behind, not even an empty one.
    EXPECT_EQ(folder.names(), std::vector<std::string>{"a.tif"});
  }
}

TEST(GeoTiff, ThatIsRefusedCanBeReadAfterWhatIsAdvised) {
  // Neither place fits a grid as it stands: cells of 10 by 12 aren't square, and the other counts
  // in degrees.
  const std::array<double, 6> oblong = {100, 10, 0, 224, 0, -12}, degrees = {153, 1, 0, -27, 0, -1};
  // Follows the advice printed for a refused image and reads the result. Scale and offset must be
  // worked in, so a stored 1 with 0.5 and 10 gives 1 * 0.5 + 10 = 10.5, while the hidden cell
  // stays empty. Cells of 10 by 20 become squares of 10, so each row appears twice.
  const struct {
    Image image;
    std::string rows;  // of the copy; "": cells lie elsewhere
  } cases[] = {
      {{.type = GDT_Int16}, "1 2 3|4 5 -"},
      {{.type = GDT_Int16, .scale = 0.5, .offset = 10}, "10.5 11 11.5|12 12.5 -"},
      {{.scale = 0.5}, "0.5 1 1.5|2 2.5 -"},
      {{.options = "PROFILE=GeoTIFF", .scale = 0.5}, "0.5 1 1.5|2 2.5 -"},
      {{.offset = 10}, "11 12 13|14 15 -"},
      {{.noData = "", .mask = "YES"}, "1 2 3|4 5 -"},
      {{.noData = "", .mask = "NO"}, "1 2 3|4 5 -"},
      {{.noData = "", .scale = 0.5, .mask = "YES"}, "0.5 1 1.5|2 2.5 -"},
      {{.type = GDT_Byte, .bands = 2, .noData = "", .mask = "YES"}, "1 2 3|4 5 -"},
      {{.options = "ALPHA=YES", .type = GDT_Byte, .bands = 2, .noData = ""}, "1 2 3|4 5 -"},
      {{.options = "PROFILE=BASELINE"}, "1 2 3|4 5 -"},  // its place is told beside it
      {{.options = "PROFILE=BASELINE ALPHA=YES", .type = GDT_Byte, .bands = 2, .noData = ""},
       "1 2 3|4 5 -"},
      {{.place = {100, 10, 0, 240, 0, -20},
        .options = "ALPHA=YES",
        .type = GDT_Byte,
        .bands = 2,
        .noData = ""},
       "1 2 3|1 2 3|4 5 -|4 5 -"},
      {{.place = oblong}, ""},
      {{.place = oblong, .type = GDT_Float64, .bands = 2}, ""},
      {{.place = {100, 10, 1, 220, 1, -10}}, ""},
      {{.place = {100, 10, 1, 220, 1, -10}, .bands = 3}, ""},
      {{.place = degrees, .bands = 2, .projection = "EPSG:4326"}, ""},
      {{.place = degrees, .projection = "EPSG:4326", .scale = 0.5}, ""},
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    writeImage(folder.path("a.tif"), c.image);
    const std::string rows = rowsAfterAdvice(folder, "a.tif");
    // Where the copy has its cells elsewhere their values aren't fixed here, and it is enough that
    // no error is reported.
    if (c.rows.empty())
      EXPECT_EQ(rows.find("ERROR"), std::string::npos) << rows;
    else
      EXPECT_EQ(rows, c.rows);
  }
}

TEST(GeoTiff, HasItsNoDataValueWithAPoint) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1 2 3"}));
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "a.asc"}).status, 0);
  // The length 6 takes in the zero byte, so the text has to end right after the point.
  EXPECT_NE(folder.read("a.tif").find(std::string("-999.\0", 6)), std::string::npos);
}

// Here both the no-data value and a mask inside the file hide the last cell, and the mask must not
// get the image refused.
TEST(GeoTiff, MayHaveAMaskBesideItsNoDataValue) {
  const TemporaryFolder folder;
  writeImage(folder.path("a.tif"), {.mask = "YES"});
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.tif"}).status, 0);
  EXPECT_EQ(rowsOf(folder.path("a.asc")), "1 2 3|4 5 -");
}

TEST(GeoTiff, IsReadWhenWhatFollowsItIsDamaged) {
  const TemporaryFolder folder;
  writeImage(folder.path("a.tif"), {.noData = ""});
  std::string bytes = folder.read("a.tif");
  const auto numberAt = [&](std::size_t at) { return static_cast<unsigned char>(bytes[at]); };
  // Bytes 4 to 7 of a TIFF tell where its first directory is, lowest byte first. Two of them are
  // enough for a file as small as this.
  const std::size_t directory = numberAt(4) + 256U * numberAt(5);
  // A directory is a count of 2 bytes, 12 bytes for each entry and 4 bytes for the place of the
  // next. With 10 entries the byte changed is 2 + 120 + 3 = 125 after its start. As the highest of
  // the four it sends the place far beyond the end of the file.
  bytes.at(directory + 2 + 12U * numberAt(directory) + 3) = 0x7F;  // the place of the next one
  folder.write("a.tif", bytes);
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "a.tif"}).status, 0);
  EXPECT_EQ(cellsOf(folder.path("a.asc"))[1], 2);
}

TEST(GeoTiff, LetsOthersBeConvertedWhenItIsRefused) {
  const TemporaryFolder folder;
  writeImage(folder.path("a.tif"), {.type = GDT_Int16});
  writeImage(folder.path("b.tif"), {});
  // The refused image comes first, so b.flt shows that the run went on after it. The status is
  // still 1.
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-flt", "a.tif", "b.tif"}).status, 1);
  EXPECT_TRUE(folder.has("b.flt"));
  EXPECT_EQ(runIn(folder, "cellmorph", {"-b", "-conv", "-tif", "a.tif", "b.tif"}).status, 1);
  // The output has the extension of the input here, so _conv keeps it from replacing b.tif.
  EXPECT_TRUE(folder.has("b_conv.tif"));
}

}  // namespace
}  // namespace vortan::test
