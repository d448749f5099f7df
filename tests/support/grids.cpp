#include "support/grids.h"

#include <gdal_priv.h>

#include <algorithm>
#include <cmath>
#include <sstream>
#include <stdexcept>

namespace vortan::test {

std::string asciiGrid(const std::vector<std::string>& rows, const std::string& noData) {
  const auto columns = std::ranges::count(rows.at(0), ' ') + 1;
  std::string text = "ncols " + std::to_string(columns) + "\nnrows " + std::to_string(rows.size()) +
                     "\nxllcorner 100\nyllcorner 200\ncellsize 10\nNODATA_value " + noData + "\n";
  for (const std::string& row : rows) text += row + "\n";
  return text;
}

GridFile readGridFile(const std::string& path) {
  GDALAllRegister();
  const GDALDatasetUniquePtr file(GDALDataset::Open(path.c_str(), GDAL_OF_RASTER));
  if (!file) throw std::runtime_error("GDAL can't open " + path);
  GridFile grid;
  grid.columns = file->GetRasterXSize();
  grid.rows = file->GetRasterYSize();
  double place[6];
  file->GetGeoTransform(place);
  grid.cellSize = place[1];
  grid.xll = place[0];
  grid.yll = place[3] + grid.rows * place[5];

  GDALRasterBand* const band = file->GetRasterBand(1);
  grid.noData = band->GetNoDataValue();
  grid.cells.resize(static_cast<std::size_t>(grid.columns) * static_cast<std::size_t>(grid.rows));
  if (band->RasterIO(GF_Read, 0, 0, grid.columns, grid.rows, grid.cells.data(), grid.columns,
                     grid.rows, GDT_Float32, 0, 0) != CE_None)
    throw std::runtime_error("GDAL can't read " + path);
  std::ranges::replace(grid.cells, static_cast<float>(grid.noData), GridFile::empty);
  return grid;
}

std::vector<float> cellsOf(const std::string& path) { return readGridFile(path).cells; }

std::vector<float> comparable(std::span<const float> cells) {
  std::vector<float> copy(cells.begin(), cells.end());
  std::ranges::replace_if(
      copy, [](float cell) { return std::isnan(cell); }, GridFile::empty);
  return copy;
}

std::string rowsOf(const std::string& path) {
  const GridFile grid = readGridFile(path);
  std::ostringstream text;
  int column = 0;
  for (const float value : grid.cells) {
    if (value == GridFile::empty)
      text << '-';
    else
      text << value;
    text << (++column % grid.columns == 0 ? '|' : ' ');
  }
  std::string rows = text.str();
  rows.pop_back();
  return rows;
}

std::string rowsAfterAdvice(const TemporaryFolder& folder, const std::string& grid) {
  const ProgramResult refused = runIn(folder, "cellmorph", {"-b", "-conv", "-asc", grid});
  if (refused.status != 1 || !followAdvice(folder, refused)) return refused.output;
  const ProgramResult read = runIn(folder, "cellmorph", {"-b", "-conv", "-asc", "copy.tif"});
  return read.status == 0 ? rowsOf(folder.path("copy.asc")) : read.output;
}

}  // namespace vortan::test
