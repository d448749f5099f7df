// What GDAL does: grids that it reads and writes, and projections from one form into another. It
// brings more than a hundred libraries, so all of it (gdal/) is a module that is loaded when a run
// needs it.
#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/gdal/module.h"
#include "host/module.h"

namespace vortan {
namespace {

const GdalModule& gdalModule() {
  std::string reason;
  const void* found = findInModule("vortan_gdal.so", "vortanGdalModule", reason);
  if (!found) throw GridError(joined("ERROR - GDAL can't be used: ", reason));
  return *static_cast<const GdalModule*>(found);
}

}  // namespace

std::unique_ptr<GridReader> openGdalInput(const std::string& file) {
  return gdalModule().openInput(file);
}
std::unique_ptr<GridWriter> openGdalOutput(const std::string& file) {
  return gdalModule().openOutput(file);
}
GridProjection translatedProjection(const GridProjection& projection) {
  return gdalModule().translated(projection);
}

}  // namespace vortan
