#include "grid/prj_file.h"

#include "common/files/open_file.h"
#include "common/gis/shared_prj.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "grid/formats.h"

namespace vortan {
namespace {

bool isSame(const std::string& a, const std::string& b) {
  return isSameProjection({{.wkt = a}}, {{.wkt = b}});
}

}  // namespace

std::string whyInputLiesElsewhere(const std::string& grid, const GridProjection& projection) {
  return whyInputLiesElsewhere(grid, projection.wkt, isSame);
}

void writePrjFile(const std::string& grid, const GridProjection& projection) {
  if (mustLeavePrj(grid, projection.wkt, isSame)) return;
  const std::string name = prjNameFor(grid), older = readPrjOf(grid);
  if (!older.empty() && !isSame(projection.wkt, older))
    msgWrite(1,
             joined("WARNING - ", name, " held another projection. It is now that of ", grid, "."));
  OpenFile file("O ", name);
  file->writeLine(projection.wkt);
  file.close();
}

}  // namespace vortan
