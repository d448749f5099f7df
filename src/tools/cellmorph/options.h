// The command line: the table of options, its reading and the checks that follow.
#pragma once

#include "common/files/run.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

Settings readArguments(const Arguments& arguments);

}  // namespace vortan::cellmorph
