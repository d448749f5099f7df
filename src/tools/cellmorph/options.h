// The command line: the table of options, its reading and the checks that follow.
#pragma once

#include <string_view>

#include "common/files/run.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

Settings readArguments(const Arguments& arguments);
// The option that chooses an operation, as the user types it: "-max".
std::string_view optionOf(Operation operation);

}  // namespace vortan::cellmorph
