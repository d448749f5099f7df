#include "library/text/crc32.h"

#include <zlib.h>

namespace vortan {

std::uint32_t crc32_string(std::string_view bytes, std::uint32_t before) {
  // Without data the library gives the first sum, not the one so far.
  if (bytes.empty()) return before;
  const auto* data = reinterpret_cast<const Bytef*>(bytes.data());
  return static_cast<std::uint32_t>(crc32_z(before, data, bytes.size()));
}

}  // namespace vortan
