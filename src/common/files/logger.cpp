#include "common/files/logger.h"

#include "common/files/registry.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

void LOGGERTYPE::configureLogger(int unit, bool echo, bool keep) {
  unit_ = unit;
  echo_ = echo;
  keep_ = keep;
}

void LOGGERTYPE::flushLine(std::string_view line) {
  line = strTrimRight(line);
  if (unit_ > 0) fileUnit(unit_).writeLine(line);
  if (echo_) printLine(line);
  if (keep_) keptText_.append(line).append("\n");
}

LOGGERTYPE& sharedLogger() {
  static LOGGERTYPE logger;
  return logger;
}

}  // namespace vortan
