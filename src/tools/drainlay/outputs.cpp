/*
 * Warns about a subject once for each kind of warning, and makes output folders or ends the run.
 */
#include "tools/drainlay/outputs.h"

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan::drainlay {

void Conversion::warnAndPause(std::string_view warning, std::string_view subject) {
  // The map and its sets hold views alone, so the texts of both have to outlive the Conversion.
  std::set<std::string_view>& subjects = warnings[warning];
  if (!subjects.insert(subject).second) return;
  const std::string text = joined(warning, subject);
  subjects.size() == 1 ? vortan::warnAndPause(text) : msgWrite(1, text);
}

std::string Conversion::makeFolder(std::string_view name, std::string_view failure) const {
  const std::string made = joined(folder, name, "/");
  std::string reason;
  if (!pathCreateFolder(made, true, reason)) failRun(failure, reason);
  return made;
}

}  // namespace vortan::drainlay
