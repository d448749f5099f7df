// Grids that GDAL reads and writes. It brings more than a hundred libraries, so its driver (gdal/)
// is a module that is loaded with the first of these grids.
#include "common/text/text.h"
#include "grid/formats.h"
#include "grid/gdal/module.h"
#include "host/module.h"

namespace vortan {
namespace {

const GdalModule& gdalModule(std::string_view kind = "ERROR - ") {
  std::string reason;
  const void* found = findInModule("vortan_gdal.so", "vortanGdalModule", reason);
  if (!found) throw GridError(joined(kind, "GDAL can't be used: ", reason));
  return *static_cast<const GdalModule*>(found);
}

}  // namespace

std::unique_ptr<GridReader> openGdalInput(const std::string& file) {
  return gdalModule().openInput(file);
}
std::unique_ptr<GridWriter> openGdalOutput(const std::string& file) {
  return gdalModule().openOutput(file);
}
std::string translateByGdal(const GridProjection& projection, ProjectionForm form) {
  // The grids of a run mostly have the same one.
  static struct {
    GridProjection projection;
    ProjectionForm form = ProjectionForm::none;
    std::string wkt;
  } last;
  if (projection != last.projection || form != last.form)
    last = {projection, form, gdalModule("").translate(projection, form)};
  return last.wkt;
}
std::string readProjectionByGdal(const std::string& name) {
  return gdalModule("").readProjection(name);
}
bool isSameProjection(const GridProjection& a, const GridProjection& b) {
  if (a.empty() || b.empty()) return a.empty() == b.empty();
  if (a.wkt == b.wkt && a.coordSys == b.coordSys && a.geoKeys == b.geoKeys) return true;
  try {
    return gdalModule().isSame(a, b);
  } catch (const GridError&) {
    return false;
  }
}

}  // namespace vortan
