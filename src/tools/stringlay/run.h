// stringlay's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::stringlay {

void run(const Arguments& arguments);

}  // namespace vortan::stringlay
