// Grids for tests: small ASCII grids as text, and any grid file read back with GDAL.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "support/program.h"

namespace vortan::test {

// An ESRI ASCII grid at (100, 200) with cells of 10. `rows`: its lines, the northern one first.
std::string asciiGrid(const std::vector<std::string>& rows, const std::string& noData = "-999");

struct GridFile {
  int columns = 0;
  int rows = 0;
  double xll = 0.0;
  double yll = 0.0;
  double cellSize = 0.0;
  double noData = 0.0;
  std::vector<float> cells;  // the northern row first; cells without data hold `empty`

  static constexpr float empty = -1e9F;
};
GridFile readGridFile(const std::string& path);
// The cells alone: what most tests look at.
std::vector<float> cellsOf(const std::string& path);
// Those of a grid in memory, where cells without data are NaN and can't be compared.
std::vector<float> comparable(std::span<const float> cells);
// The same as text that shows the grid's shape: "1 2.5|- 4", where "-" is a cell without data.
std::string rowsOf(const std::string& path);

// Of a grid that cellmorph refuses: the rows of the copy that its advice leads to. What was printed
// when there is no advice, or when it doesn't help.
std::string rowsAfterAdvice(const TemporaryFolder& folder, const std::string& grid);

}  // namespace vortan::test
