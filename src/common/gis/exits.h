// The fatal end of a run: closes every GIS layer that is still open, then ends the run.
#pragma once

#include <string_view>

namespace vortan {

// Every caller has written its message before.
[[noreturn]] void gisExits();

// The two usual ways there. A message, one empty line before it:
[[noreturn]] void endRunWithMessage(std::string_view text, std::string_view line2 = {},
                                    std::string_view line3 = {});
// "Should not be here [routine] - please contact ...":
[[noreturn]] void endRunWithInternalError(std::string_view routine);

}  // namespace vortan
