#include "library/text/crc32.h"

#include <gtest/gtest.h>

#include <array>

namespace vortan {

TEST(Crc32, IsThatOfThePublicTools) {
  EXPECT_EQ(crc32_string("123456789"), 0xCBF43926u);
  EXPECT_EQ(crc32_string("56789", crc32_string("", crc32_string("1234"))), 0xCBF43926u);
  // python3 -c 'import struct, zlib; print(hex(zlib.crc32(struct.pack("<3f", 1, 2.5, -3))))'
  EXPECT_EQ(crc32_array(std::span<const float>(std::array{1.0f, 2.5f, -3.0f})), 0x581a10a7u);
}

}  // namespace vortan
