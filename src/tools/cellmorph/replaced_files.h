// A third grid name on the command line is the output. It may have been an input all the same: the
// shell writes out wildcards, and three grids may match. So what stands there is kept.
#pragma once

#include <string>

namespace vortan::cellmorph {

// Keeps an existing file, and its .hdr for .flt, as NAME.bak, and says so.
void keepReplacedFile(const std::string& name);

}  // namespace vortan::cellmorph
