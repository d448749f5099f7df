// Files tell how much they hold, and a harmful one tells any number: it is compared with the file's
// size before memory is taken.
#pragma once

#include <cstdint>

namespace vortan {

// Whether the file may hold so many bytes. What was never written takes no room in it, so up to a
// size that every computer has room for, all is possible.
constexpr bool canHold(std::uintmax_t fileSize, double bytes) {
  constexpr double roomForAll = 1 << 28;
  constexpr double highestRatio = 1032;  // of Deflate
  return bytes <= roomForAll || bytes / highestRatio <= static_cast<double>(fileSize);
}

}  // namespace vortan
