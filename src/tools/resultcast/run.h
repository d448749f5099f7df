// resultcast's main routine.
#pragma once

#include "common/files/run.h"

namespace vortan::resultcast {

void run(const Arguments& arguments);

}  // namespace vortan::resultcast
