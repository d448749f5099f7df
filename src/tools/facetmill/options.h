// What the command line asks for, and what the outputs say about the run.
#pragma once

#include <string>

#include "common/files/run.h"

namespace vortan::facetmill {

struct FACETMILL_RUN {
  bool batchMode = false;
  bool toSms = false, to12d = false, toTri = false;  // the first of them counts
  bool withMif = false;
  std::string inputName;
  std::string coordSysLine;  // of .tri files and of MIF/MID layers
};

FACETMILL_RUN facetmill_parse_arguments(const Arguments& arguments);

}  // namespace vortan::facetmill
