// Whether a file is as new as the one that it was made from.
#pragma once

#include <string_view>

namespace vortan {

// True when the first file is at least as new as the second, or the difference is only worth a
// WARNING. False: the files were closed and are to be opened and checked again.
bool ENTEX_CHECK_SAVE_DATE(std::string_view first, std::string_view second, bool isError,
                           int messageUnit, int& firstUnit, int& secondUnit);

}  // namespace vortan
