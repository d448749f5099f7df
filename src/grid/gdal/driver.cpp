// Grids that GDAL reads and writes: every format that it has.
#include <filesystem>

#include "common/files/claims.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/projection.h"
#include "common/gis/shared_prj.h"
#include "common/gpkg/table.h"
#include "common/messages/c_string_array.h"
#include "common/text/text.h"
#include "grid/gdal/datasets.h"
#include "grid/gdal/library.h"
#include "grid/gdal/module.h"
#include "grid/gdal/projection.h"
#include "grid/gdal_options.h"
#include "grid/prj_file.h"

namespace vortan {
namespace {

// The static local runs gdal_startup on the first call only, even when several threads arrive at
// once; later calls cost nothing.
void startGdal() { static const RESULT_T startup = gdal_startup(); }

// Reads one band at a time. readHeader picks the band, works out which way the raster lies and
// goes back to the first block; readRows then hands out the next rows on each call. So readHeader
// has to come first, and again before another layer is read.
class GdalReader : public GridReader {
 public:
  explicit GdalReader(const std::string& file) : file_(findInputFile(file)) {
    if (file_.empty()) file_ = file;  // GDAL has other names, too: of databases and servers
    open(file_);
  }

  std::vector<GridLayer> layers() override {
    // A file that merely lists several grids has no bands of its own and gives an empty list.
    std::vector<GridLayer> bands(static_cast<std::size_t>(dataset_->GetRasterCount()));
    // GDAL counts bands from 1.
    for (std::size_t i = 0; i < bands.size(); ++i) bands[i].band = static_cast<std::int64_t>(i) + 1;
    return bands;
  }

  GridHeader readHeader(const GridLayer& layer) override {
    // Any other name means a grid inside the file, which GDAL opens by a longer name: layer depth
    // of a.nc becomes NETCDF:"a.nc":"depth". A dataset without bands is opened that way too, as
    // there is nothing to read in it directly.
    const bool isOwnLayer = layer.name.empty() || layer.name == pathBaseName(file_);
    if (!isOwnLayer || dataset_->GetRasterCount() == 0)
      open(joined(gdal_driver_name_for_extension(pathExtension(file_)), ":\"", file_, "\":\"",
                  layer.name, "\""));
    const GdalMessages messages;
    // Fetched after open, which may have replaced the dataset and with it the bands. A number that
    // the dataset doesn't have gives nullptr, which the check below turns into an error.
    band_ = dataset_->GetRasterBand(static_cast<int>(layer.band.value_or(1)));
    // GDAL's six numbers: 0 and 3 are the x and y of the raster's first corner, 1 and 5 the steps
    // from column to column and from row to row, 2 and 4 the rotation.
    double place[6];
    messages.check(band_ && dataset_->GetGeoTransform(place) == CE_None,
                   "ERROR 0355 - reading GDAL raster GeoTransform");
    if (place[2] != 0 || place[4] != 0)
      throw GridError("ERROR 0632 - VORTAN doesn't yet support rotated grids");
    GridHeader header;
    header.rows = band_->GetYSize();
    header.columns = band_->GetXSize();
    header.dx = std::abs(place[1]);
    header.dy = std::abs(place[5]);
    // Steps can have either sign. Usually x grows and y falls, as the first row is the northern
    // one; the two flags mark the other cases, and the cell sizes above stay positive.
    isMirrored_ = place[1] < 0;
    isFromSouth_ = place[5] > 0;
    // The lower left corner is wanted, but GDAL gives that of the first cell. With y = 1000, a
    // step of -10 and 30 rows, yll is 1000 - 300 = 700; with a step of +10 it is 1000 as it
    // stands. A mirrored x is moved in the same way.
    header.xll = place[0] + (isMirrored_ ? place[1] * band_->GetXSize() : 0);
    header.yll = place[3] + (isFromSouth_ ? 0 : place[5] * band_->GetYSize());
    header.noData = gdalNoData(*band_);
    if (const OGRSpatialReference* projection = dataset_->GetSpatialRef())
      header.projection.wkt = gdalWkt(*projection, ProjectionForm::text);
    nextRow_ = 0;
    return header;
  }

  // Blocks come from the north downwards, but inside a block the southern row is first. The size
  // of cells sets how many rows are read, so it must be a multiple of the columns.
  void readRows(std::span<float> cells) override {
    const int columns = band_->GetXSize();
    const int rows = static_cast<int>(std::ssize(cells) / columns);
    // Of 10 rows, a first block of 4 starts at raster row 0 when the north is first, and at 10 - 0
    // - 4 = 6 when the south is.
    const int first = isFromSouth_ ? band_->GetYSize() - nextRow_ - rows : nextRow_;
    nextRow_ += rows;
    // Where the raster's first cell goes, and how far it is from there to the next ones.
    const GSpacing cell = isMirrored_ ? -4 : 4;
    // In bytes, and negative when the north is first: raster row 0 then goes to the last row of
    // cells and the next ones before it. GSpacing has 64 bits, so wide grids don't overflow an
    // int.
    const GSpacing row = GSpacing{4} * columns * (isFromSouth_ ? 1 : -1);
    float* const start = cells.data() + (isMirrored_ ? columns - 1 : 0) +
                         (isFromSouth_ ? 0 : std::ssize(cells) - columns);
    const GdalMessages messages;
    const CPLErr result = band_->RasterIO(GF_Read, 0, first, columns, rows, start, columns, rows,
                                          GDT_Float32, cell, row);
    messages.check(
        result == CE_None,
        joined("ERROR 0356 - Unable to read grid data while reading grid from filename: ", file_));
    // Works on the numbers as stored, so it has to follow the read and run once for each block.
    gdalUnpack(*band_, cells);
  }

 private:
  // Replaces the dataset, so a band taken from the former one is no longer valid.
  void open(const std::string& name) {
    const GdalMessages messages;
    // Without the verbose flag, GDAL would give no reason for some files that it can't open.
    dataset_.reset(GDALDataset::Open(name.c_str(), GDAL_OF_RASTER | GDAL_OF_VERBOSE_ERROR));
    messages.check(dataset_ != nullptr, "GDAL unable to read GRID");
    for (const std::string& text : messages.warnings()) warn(text);
  }

  std::string file_;
  GDALDatasetUniquePtr dataset_;
  // Belongs to dataset_ and is nullptr until readHeader has run.
  GDALRasterBand* band_ = nullptr;
  bool isMirrored_ = false, isFromSouth_ = false;
  int nextRow_ = 0;
};

// Writes each grid as GDAL's copy of a dataset in memory. GeoPackages are changed in place; other
// formats go to the name that output_ gives for writing, and close puts them in their final place.
// Without close, those aren't finished.
class GdalWriter : public GridWriter {
 public:
  explicit GdalWriter(const std::string& file)
      : file_(file),
        driverName_(gdal_grid_driver_from_path(file)),
        driver_(GetGDALDriverManager()->GetDriverByName(driverName_.c_str())) {
    if (!driver_)
      throw GridError(joined("ERROR 0357 - Unable to obtain GDAL driver: ", driverName_));
    std::string reason;
    const std::string folder = pathFolder(file);
    if (!folder.empty() && !pathCreateFolder(folder, true, reason))
      throw GridError(joined("ERROR - Could not create folder: ", folder, "\n", reason));
  }

  void write(const GridHeader& header, const GridLayer& layer, std::span<const float> cells,
             const GRID_PARAMS_TYPE&) override {
    const std::string name = layer.name.empty() ? pathBaseName(file_) : layer.name;
    // Comes before claimName, which passes prj_ on to the claims of the formats with a .prj file.
    if (hasPrjFile())
      prj_.wkt = gdalWkt(gdalProjection(header.projection), ProjectionForm::prjFile);
    // The first write claims the name; later ones find it set and keep it.
    if (!isGpkg() && output_.name().empty()) output_ = OutputFile::withSideFiles(claimName(name));

    const std::string failed = joined("ERROR 0354 - Error from GDAL library, writing ", fileName());
    // Checked before the old table of a GeoPackage is taken out, so a missing projection database
    // doesn't cost the user that grid.
    if (!header.projection.empty()) requireProjections(failed);
    const GdalMessages messages;
    // Refers to cells without copying them; both are needed until the copy is made.
    const GDALDatasetUniquePtr source = gdal_grid_memory_dataset(header, cells);
    setStatistics(*source->GetRasterBand(1));
    if (driverName_ == "NETCDF")
      source->GetRasterBand(1)->SetMetadataItem("NETCDF_VARNAME", name.c_str());
    if (!header.projection.empty() && !source->GetSpatialRef())
      warn(joined("WARNING - GDAL doesn't understand the projection, which is left out: ",
                  fileName()));
    // claimTable removes the former grid here, just before CreateCopy adds the new one under the
    // name it returns.
    C_STRING_ARRAY options(gdalCreationOptions(driverName_, isGpkg() ? claimTable(name) : ""));
    const std::string& file = isGpkg() ? file_ : output_.writeName();
    // The false means not strict: a driver may store what comes closest when its format can't hold
    // everything.
    GDALDatasetUniquePtr copy(driver_->CreateCopy(file.c_str(), source.get(), false,
                                                  options.buildPointers(), nullptr, nullptr));
    if (copy) gdal_grid_build_overviews(*copy, header);
    // Remembered because reset clears the pointer. The check waits until the dataset is closed, so
    // that errors from the last writing count as well.
    const bool isWhole = copy != nullptr;
    copy.reset();  // much is written now
    messages.check(isWhole, failed);
    for (const std::string& text : messages.warnings()) warn(text);
  }

  std::string fileName() const override { return output_.name().empty() ? file_ : output_.name(); }

  void close() override {
    // Nothing to finish: a GeoPackage, or no grid has been written.
    if (output_.name().empty()) return;
    if (hasPrjFile()) {  // it may be that of others, too
      // A .prj file that GDAL made beside the grid is dropped, and prj_ is written for the final
      // name instead. It is no error when there is none to remove.
      std::filesystem::remove(prjNameFor(output_.writeName()));
      writePrjFile(output_.name(), prj_);
    }
    std::string reason;
    if (!output_.commit(reason))
      throw GridError(
          joined("ERROR - File \"", output_.name(), "\" could not be replaced: ", reason, "."));
  }

 private:
  bool isGpkg() const { return driverName_ == "GPKG"; }
  bool hasPrjFile() const { return driverName_ == "AAIGrid" || driverName_ == "EHdr"; }

  // By the rules of the suite's own writers.
  std::string claimName(const std::string& layer) const {
    if (driverName_ == "AAIGrid") return claimAscOutput(file_, prj_);
    if (driverName_ == "EHdr") return claimFltOutput(file_, prj_);
    if (driverName_ == "NETCDF") return claimNcOutput(file_, {layer});
    // Besides GRIB, what gets this far is GTiff and COG, which share the rules for .tif files;
    // GeoPackages use claimTable.
    return driverName_ == "GRIB" ? claimOutputName(file_) : claimTifOutput(file_);
  }
  // Takes the table out of the file that the grid replaces.
  std::string claimTable(const std::string& name) const {
    const auto table =
        gpkgOpenTable(DataName(file_, name), "", LayerMode::output, GpkgKind::raster);
    gpkgReplaceTable(*table);
    // Closed before GDAL opens the same file for the new grid.
    gpkgCloseTable(*table);
    return table->name;
  }

  // Of the grid that is copied: later changes would spoil the order of a cloud-optimised file.
  static void setStatistics(GDALRasterBand& band) {
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);  // there may be no data
    double least, most, mean, deviation;
    // The false asks for exact figures from all cells. GDAL keeps them with the source band, from
    // which CreateCopy takes its metadata.
    band.ComputeStatistics(false, &least, &most, &mean, &deviation, nullptr, nullptr);
  }

  // Those of a cloud-optimised file are made with it.
  void gdal_grid_build_overviews(GDALDataset& grid, const GridHeader& header) {
    // Runs only when overviews are asked for outright; the default leaves them to the driver.
    if (gdal_get_overviews() != Overviews::on || driverName_ == "COG") return;
    if (driverName_ != "GTiff") {
      // Remembers that the warning was given, so that it isn't repeated for every grid.
      static bool isSaid = false;
      static const RunSettings ofRun(isSaid);
      if (!isSaid)
        warn(joined("Check 0360 - GDAL Raster Overviews are not supported for output driver ",
                    driverName_, ". Overviews will not be written."));
      isSaid = true;
      return;
    }
    std::vector<int> levels = gdal_overview_levels(header.columns, header.rows);
    if (levels.empty()) return;
    // Overviews get the compression of the grid itself.
    C_STRING_ARRAY options(gdal_compression_options(driverName_));
    // Hides errors from the messages that write collects. Failing here therefore gives a warning,
    // and the grid is kept.
    const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
    if (grid.BuildOverviews(gdal_get_overview_resample().c_str(), static_cast<int>(levels.size()),
                            levels.data(), 0, nullptr, nullptr, nullptr,
                            options.buildPointers()) != CE_None)
      warn(joined("WARNING 0361 - GDAL unable to build overviews for ", fileName(), ": ",
                  CPLGetLastErrorMsg()));
  }

  std::string file_;
  std::string driverName_;
  // Owned by GDAL's driver manager, so it isn't deleted here.
  GDALDriver* driver_;
  GridProjection prj_;  // for the .prj file of formats that have one
  OutputFile output_;   // but for GeoPackages: they may hold much else, and others have them open
};

// With GDAL ready.
template <typename Driver, typename Base>
std::unique_ptr<Base> opened(const std::string& file) {
  // Has to precede the constructor: GdalWriter looks up its driver there, and none is known until
  // GDAL has registered them.
  startGdal();
  return std::make_unique<Driver>(file);
}
std::string translated(const GridProjection& projection, ProjectionForm form) {
  startGdal();
  return gdalTranslate(projection, form);
}
// Doesn't throw for files that GDAL can't open: they give "", like grids without a projection.
std::string readProjection(const std::string& name) {
  startGdal();
  const CPLErrorHandlerPusher quiet(CPLQuietErrorHandler);
  const GDALDatasetUniquePtr grid(GDALDataset::Open(name.c_str(), GDAL_OF_RASTER));
  const OGRSpatialReference* const system = grid ? grid->GetSpatialRef() : nullptr;
  return system ? gdalWkt(*system, ProjectionForm::text) : "";
}
bool areSame(const GridProjection& a, const GridProjection& b) {
  startGdal();
  return gdalIsSame(a, b);
}
// Turns the exception of a text that GDAL can't use into "".
std::string readOldProjection(const std::string& text) {
  try {
    return translated({{.wkt = text}}, ProjectionForm::text);
  } catch (const GridError&) {
    return "";
  }
}

}  // namespace
}  // namespace vortan

constinit const vortan::OldProjectionReader vortanReadOldProjection = vortan::readOldProjection;
// The entries must keep the order of the fields in GdalModule. Being constinit, the table is ready
// before any code of the module runs.
constinit const vortan::GdalModule vortanGdalModule = {
    vortan::opened<vortan::GdalReader, vortan::GridReader>,
    vortan::opened<vortan::GdalWriter, vortan::GridWriter>, vortan::translated,
    vortan::readProjection, vortan::areSame};
