#include "library/text/bits.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "common/text/bytes.h"

namespace vortan {
namespace {

using Eight = std::array<std::uint8_t, 8>;

TEST(Bytes, StandInTheWantedOrder) {
  const unsigned char one[] = {1, 0, 0, 0};
  EXPECT_EQ(fromBytes<std::int32_t>(one), 1);
  EXPECT_EQ(fromBytes<std::int32_t>(one, ByteOrder::little), 1);
  EXPECT_EQ(fromBytes<std::int32_t>(one, ByteOrder::big), 16777216);
  std::array<unsigned char, 8> bytes;
  toBytes(bytes.data(), 1.0, ByteOrder::big);
  EXPECT_EQ(bytes, (std::array<unsigned char, 8>{0x3f, 0xf0}));
  EXPECT_EQ(fromBytes<double>(bytes.data(), ByteOrder::big), 1.0);

  std::string copy = "____";
  copy_bytes_ordered("abc", copy.data(), 3, ByteOrder::big);
  EXPECT_EQ(copy, "cba_");
  copy_bytes_ordered("abc", copy.data(), 2, ByteOrder::little);
  EXPECT_EQ(copy, "aba_");
}

TEST(Bits, ValuesInArrays) {
  Eight bits;
  integer4_to_bits(5, bits);
  EXPECT_EQ(bits, (Eight{0, 0, 0, 0, 0, 1, 0, 1}));
  signed_integer4_to_bits(-3, bits);
  EXPECT_EQ(bits, (Eight{1, 1, 1, 1, 1, 1, 0, 1}));
  signed_integer4_to_bits(-128, bits);
  EXPECT_EQ(bits, (Eight{1}));
  EXPECT_EQ(bits_to_integer4(bits), 128);
  EXPECT_EQ(to_signed_int4(128, 8), -128);
  EXPECT_EQ(to_signed_int4(127, 8), 127);
  EXPECT_EQ(to_unsigned_int4(-1, 8), 255);
  EXPECT_EQ(to_signed_int8(0x80000000, 32), INT32_MIN);
  EXPECT_EQ(to_unsigned_int8(-1, 32), 0xffffffff);
}

TEST(Bits, PackingAndUnpackingGoOppositeWays) {
  std::array<std::uint8_t, 2> bytes;
  bits_to_bytes(std::array<std::uint8_t, 9>{1, 0, 0, 0, 0, 0, 0, 0, 1}, bytes);
  EXPECT_EQ(bytes, (std::array<std::uint8_t, 2>{1, 1}));
  Eight bits;
  bytes_to_bits(std::array<std::uint8_t, 1>{1}, bits);
  EXPECT_EQ(bits, (Eight{0, 0, 0, 0, 0, 0, 0, 1}));
}

TEST(Bits, AValueTooLargeIsReported) {
  std::array<std::uint8_t, 3> bits;
  testing::internal::CaptureStdout();
  integer4_to_bits(7, bits);
  signed_integer4_to_bits(-4, bits);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  testing::internal::CaptureStdout();
  signed_integer4_to_bits(4, bits);
  EXPECT_NE(testing::internal::GetCapturedStdout().find("too small to store integer, value=4"),
            std::string::npos);
}

}  // namespace
}  // namespace vortan
