// How a run ends early, beside gisExits and its companions (common/gis/exits.h). All with status 1.
#pragma once

#include <string_view>

namespace vortan::cellmorph {

// Show the message, wait for Enter where the name says so, and end the run.
[[noreturn]] void endRun(std::string_view message);
[[noreturn]] void endRunAfterPause(std::string_view message, std::string_view line2 = {});
// Shows the message, waits for Enter and goes on.
void warnAndPause(std::string_view message);

}  // namespace vortan::cellmorph
