/*
 * Decides whether an output may change a .prj file that other files share with it. Both checks
 * first look for another file of the output's name, then compare the output's projection with the
 * text of the existing .prj through the caller's isSame. One returns a reason to refuse the name,
 * the other writes warnings and tells whether the .prj stays; neither touches the file itself.
 */
#include "common/gis/shared_prj.h"

#include "common/files/claims.h"
#include "common/files/paths.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// A grid that the run reads, a layer or an image with the same .prj file. Other grids may be
// earlier results, which a corrected projection is for as well.
std::string findOther(const std::string& output) {
  // Without a .prj file of this name there is nothing to share, whatever else lies beside the
  // output.
  if (findExactFile(prjNameFor(output)).empty()) return "";
  for (const std::string_view extension : {".asc", ".txt", ".dem", ".flt"}) {
    // One extension at a time, so that a "site.asc" which the run doesn't read doesn't hide a
    // "site.flt" which it does.
    std::string grid = findBeside(output, {extension});
    if (!grid.empty() && isInput(grid)) return grid;
  }
  return findBeside(output, {".shp", ".bil", ".bip", ".bsq"});
}

std::string whyElsewhere(const std::string& output, const std::string& other,
                         const std::string& projection, const SameSystem& isSame) {
  if (projection.empty() || isSame(projection, readPrjOf(output))) return "";
  return joined("hasn't the projection of \"", other, "\", which has the same .prj file");
}

}  // namespace

std::string whyInputLiesElsewhere(const std::string& output, const std::string& projection,
                                  const SameSystem& isSame) {
  const std::string other = findOther(output);
  // Asked again because the last search in findOther returns a layer or image without checking
  // that the run reads it.
  return isInput(other) ? whyElsewhere(output, other, projection, isSame) : "";
}

bool mustLeavePrj(const std::string& output, const std::string& projection,
                  const SameSystem& isSame) {
  if (projection.empty()) {
    if (!readPrjOf(output).empty())
      msgWrite(1,
               joined("WARNING - ", output, " has no projection, but an older ", prjNameFor(output),
                      " stays."),
               "          Other programs will use it.");
    return true;
  }
  const std::string other = findOther(output);
  if (other.empty()) return false;
  const std::string reason = whyElsewhere(output, other, projection, isSame);
  if (!reason.empty())
    msgWrite(1, joined("WARNING - \"", output, "\" ", reason, "."),
             "          That file stays as it is.");
  // The file stays even where both systems are the same; the comparison only decides about the
  // warning.
  return true;
}

std::string prjNameFor(const std::string& file) { return pathStripExtension(file) + ".prj"; }

std::string readPrjOf(const std::string& file) {
  const std::string prj = findExactFile(prjNameFor(file));
  return prj.empty() ? "" : readPrjFile(prj);
}

}  // namespace vortan
