/*
 * Copies input files into a folder tree below the registry's copy root and writes file names on
 * the lists of inputs and outputs. copyInputFile() hands the file and its companions to copyOne(),
 * which asks ENTEX_COPY_DESTINATION() for the target and thereby gets its folder made. A failure
 * on that way ends the run. The lists are independent of the copying.
 */
#include "common/files/copy_tree.h"

#include <filesystem>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view advice = "             Check permissions and/or sufficient disk space.";
std::string inQuotes(std::string_view path) { return joined("             \"", path, "\""); }

void copyOne(const std::string& name) {
  std::string copy = name;
  // Changes its argument in place, hence the second string: name is still needed as the source.
  ENTEX_COPY_DESTINATION(copy);
  std::error_code failure;
  fs::copy_file(name, copy, fs::copy_options::overwrite_existing, failure);
  // Dates are compared between the files of a layer, so the copies keep them.
  if (!failure) fs::last_write_time(copy, fs::last_write_time(name, failure), failure);
  if (!failure) return;
  failRun("ERROR 0006 - Could not copy the file below while making a copy of the input files.",
          advice, inQuotes(name));
}

}  // namespace

void ENTEX_COPY_DESTINATION(std::string& path) {
  path = pathNormalise(path);
  // Must come before the root is put in front: "root/../dem.asc" would lie outside of it.
  if (path.starts_with("../")) path = pathCanonical(path);  // stay below the root
  pathCopyTreeName(path);
  path = joined(pathWithSeparator(entexRegistry().copyRootFolder), path);
  const std::string folder = pathFolder(path);
  std::string message;
  if (folder.empty() || pathCreateFolder(folder, true, message)) return;
  failRun("ERROR 0005 - Could not make the folder below while making a copy of the input files.",
          advice, inQuotes(folder));
}

void copyInputFile(const std::string& name) {
  copyOne(name);
  for (const std::string_view extension : {".hdr", ".flt", ".prj"}) {
    const std::string companion = findInputFile(joined(pathStripExtension(name), extension));
    // For "dem.flt" the loop meets the file itself, which has been copied already.
    if (!companion.empty() && companion != name) copyOne(companion);
  }
}

void ENTEX_LIST_FILE(std::string_view name, std::string_view mode) {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  const auto list = [&](char letter, int unit) {
    // A unit below 1 means that there is no such list. The letters count in upper case, and "IO"
    // writes on both.
    if (unit >= 1 && mode.find(letter) != std::string_view::npos) {
      fileUnit(unit).writeLine(strTrim(name));
    }
  };
  if (!registry.listFiles) return;
  list('I', registry.inputListUnit);
  list('O', registry.outputListUnit);
}

}  // namespace vortan
