#include "grid/progress.h"

#include <string>

#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan {

void printRowProgress(std::int64_t from, std::int64_t to, std::int64_t step) {
  std::string text;
  const std::int64_t direction = from < to ? 1 : -1;
  for (std::int64_t row = from; row != to; row += direction) {
    if (row % step == 0) appendFixed(text, row, 8);
  }
  print(text);
}

}  // namespace vortan
