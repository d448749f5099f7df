// stormseries's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::stormseries {

void run(const Arguments& arguments);

}  // namespace vortan::stormseries
