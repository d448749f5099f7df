// stationpack's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::stationpack {

void run(const Arguments& arguments);

}  // namespace vortan::stationpack
