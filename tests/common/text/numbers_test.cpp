#include "common/text/numbers.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <random>

namespace vortan {
namespace {

// Values where a rounding or a conversion goes wrong first: exact ties, powers of two and ten and
// their neighbours, the ends of the range.
std::vector<double> awkwardValues() {
  std::vector<double> values = {0.0,
                                0.5,
                                1.5,
                                2.5,
                                0.125,
                                0.375,
                                0.0005,
                                0.0015,
                                1e22,
                                1e23,
                                4503599627370496.5,
                                1.005,
                                9.9995,
                                999.9995,
                                5e-324,
                                2.2250738585072011e-308,
                                2.2250738585072014e-308,
                                1e15 + 0.5,
                                std::numeric_limits<double>::max()};
  for (int exponent = -1074; exponent < 1024; ++exponent)
    values.push_back(std::ldexp(1.0, exponent));
  for (int exponent = -323; exponent < 309; ++exponent)
    values.push_back(std::strtod(("1e" + std::to_string(exponent)).c_str(), nullptr));
  const std::size_t count = values.size();
  for (std::size_t i = 0; i < count; ++i) {
    values.push_back(std::nextafter(values[i], 0));
    values.push_back(std::nextafter(values[i], 1e308));
  }
  return values;
}

void expectAsPrintf(double value, int decimals) {
  char expected[400], text[400];
  const int size = std::snprintf(expected, sizeof expected, "%.*f", decimals, value);
  const char* end = writeDecimals(text, value, decimals);
  ASSERT_EQ(std::string_view(text, end), std::string_view(expected, static_cast<std::size_t>(size)))
      << "decimals " << decimals;
}

TEST(Numbers, DecimalsRoundAsPrintfDoes) {
  for (const double value : awkwardValues())
    for (const int decimals : {0, 1, 3, 6, 17, 19, 20, 30}) {
      expectAsPrintf(value, decimals);
      expectAsPrintf(-value, decimals);
    }
  std::mt19937_64 random(1);
  for (int i = 0; i < 200000; ++i) {
    const double any = std::bit_cast<double>(random());
    if (std::isfinite(any)) expectAsPrintf(any, i % 12);
    const double usual = static_cast<double>(static_cast<std::int64_t>(random() >> 20)) / 1024e4;
    expectAsPrintf(usual, i % 8);
    expectAsPrintf(static_cast<double>(static_cast<float>(usual)), i % 8);
    // Halves, quarters, eighths: exact ties at one decimal less.
    expectAsPrintf(static_cast<double>(random() >> 40) / 8, i % 4);
  }
}

template <typename Real>
void expectAsStrtod(const std::string& text) {
  const Real expected = sizeof(Real) == sizeof(float)
                            ? static_cast<Real>(std::strtof(text.c_str(), nullptr))
                            : static_cast<Real>(std::strtod(text.c_str(), nullptr));
  Real value = -1;
  const char* end = parseNumber(text.data(), text.data() + text.size(), value);
  ASSERT_EQ(end, text.data() + text.size()) << text;
  ASSERT_EQ(std::signbit(value), std::signbit(expected)) << text;
  ASSERT_EQ(value, expected) << text;
}

void expectAsStrtod(const std::string& text) {
  expectAsStrtod<float>(text);
  expectAsStrtod<double>(text);
}

TEST(Numbers, TextIsReadToTheLastBit) {
  char text[400];
  for (const double value : awkwardValues())
    for (const char* format : {"%.17g", "%.16e", "%.20f", "-%.3f", "%.40e"}) {
      std::snprintf(text, sizeof text, format, value);
      expectAsStrtod(text);
    }
  std::mt19937_64 random(2);
  for (int i = 0; i < 200000; ++i) {
    const double any = std::bit_cast<double>(random());
    if (!std::isfinite(any)) continue;
    std::snprintf(text, sizeof text, "%.*e", i % 25, any);
    expectAsStrtod(text);
    std::snprintf(text, sizeof text, "%.*f", i % 12, static_cast<double>(random() >> i % 60) / 1e6);
    expectAsStrtod(text);
    // Just at, below and above the middle between two neighbours.
    const float single = std::bit_cast<float>(static_cast<std::uint32_t>(random()) >> 2);
    const double middle =
        (static_cast<double>(single) + static_cast<double>(std::nextafter(single, 1e38f))) / 2;
    std::snprintf(text, sizeof text, "%.*e", 15 + i % 30, middle);
    expectAsStrtod(text);
  }
}

}  // namespace
}  // namespace vortan
