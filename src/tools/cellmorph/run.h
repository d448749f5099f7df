// cellmorph's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::cellmorph {

void run(const Arguments& arguments);

}  // namespace vortan::cellmorph
