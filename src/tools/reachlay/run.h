// reachlay's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::reachlay {

void run(const Arguments& arguments);

}  // namespace vortan::reachlay
