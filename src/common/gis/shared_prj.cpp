#include "common/gis/shared_prj.h"

#include "common/files/claims.h"
#include "common/files/paths.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// A layer, an image, or a grid that the run reads. Other grids may be earlier results, which a
// corrected projection is for as well.
std::string findOther(const std::string& output) {
  std::string other = findBeside(output, {".shp", ".bil", ".bip", ".bsq"});
  if (!other.empty() || findExactFile(prjNameFor(output)).empty()) return other;
  for (const std::string_view extension : {".asc", ".txt", ".dem", ".flt"}) {
    other = findBeside(output, {extension});
    if (!other.empty() && isInput(other)) return other;
  }
  return "";
}

}  // namespace

std::string whyPrjIsOfOthers(const std::string& output, const std::string& projection,
                             const SameSystem& isSame) {
  if (projection.empty()) return "";  // it has no place of its own
  const std::string other = findOther(output);
  if (other.empty() || isSame(projection, readPrjOf(output))) return "";
  return joined("hasn't the projection of \"", other, "\", which has the same .prj file");
}

bool leavePrjToOthers(const std::string& output, const std::string& projection,
                      const SameSystem& isSame) {
  if (findOther(output).empty()) return false;
  const std::string reason = whyPrjIsOfOthers(output, projection, isSame);
  if (!reason.empty())
    msgWrite(1, joined("WARNING - \"", output, "\" ", reason, "."),
             "          That file stays as it is.");
  return true;
}

std::string prjNameFor(const std::string& file) { return pathStripExtension(file) + ".prj"; }

std::string readPrjOf(const std::string& file) {
  const std::string prj = findExactFile(prjNameFor(file));
  return prj.empty() ? "" : readPrjFile(prj);
}

}  // namespace vortan
