// Earlier names of the ends of a run, for code that hasn't been moved to common/files/run.h yet.
#pragma once

#include "common/files/run.h"

namespace vortan {

[[noreturn]] inline void gisExits() { failRun(); }
[[noreturn]] inline void endRunWithMessage(std::string_view text, std::string_view line2 = {},
                                           std::string_view line3 = {}) {
  failRun(text, line2, line3);
}
[[noreturn]] inline void endRunWithInternalError(std::string_view routine) {
  shouldNotBeHere(routine);
}

}  // namespace vortan
