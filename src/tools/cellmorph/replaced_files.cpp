#include "tools/cellmorph/replaced_files.h"

#include <filesystem>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::cellmorph {
namespace {

namespace fs = std::filesystem;

// A second name for the same file: the new output takes the first one only when it is whole.
void keepFile(const std::string& name) {
  if (!fs::is_regular_file(name)) return;
  std::string kept = name + ".bak";
  for (int number = 2; fs::exists(kept); ++number) kept = joined(name, ".bak", strFromInt(number));
  std::error_code failure;
  fs::create_hard_link(name, kept, failure);
  if (failure) fs::copy_file(name, kept, failure);
  if (failure)
    failRun(joined("ERROR - Unable to keep ", name, " as ", kept, ": ", failure.message()));
  printLine("\n", name, " exists already. It is kept as ", kept);
}

}  // namespace

void keepReplacedFile(const std::string& name) {
  keepFile(name);
  if (pathExtension(name) == ".flt") keepFile(pathStripExtension(name) + ".hdr");
}

}  // namespace vortan::cellmorph
