// Row numbers that show how far a loop has come: eight characters each, on one unfinished line.
#pragma once

#include <cstdint>

namespace vortan {

// The multiples of `step` from row `from` towards row `to`, which is left out.
void printRowProgress(std::int64_t from, std::int64_t to, std::int64_t step);

}  // namespace vortan
