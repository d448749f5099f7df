// facetmill's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::facetmill {

void run(const Arguments& arguments);

}  // namespace vortan::facetmill
