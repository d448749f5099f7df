#include "grid/grid_files.h"

#include <string>
#include <vector>

#include "common/text/numbers.h"
#include "grid/layers.h"

namespace vortan {

void write_grid_file(int format, std::string_view name, Grid grid, std::string_view projection,
                     int decimals, int width) {
  std::vector<std::string> options{"WIDTH=" + strFromInt(width)};
  if (decimals >= 0) options.push_back("DECIMAL_PRECISION=" + strFromInt(decimals));
  grid.projection.wkt = projection;
  OpenGrid output = gridOpenLayer(name, LayerMode::output, format);
  gridWriteHeader(output, grid);
  gridWriteFromArray_real4(output, grid.values, options);
  output.close();
}

}  // namespace vortan
