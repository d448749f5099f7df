// drainlay's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::drainlay {

void run(const Arguments& arguments);

}  // namespace vortan::drainlay
