/*
 * Checks number formatting and parsing, largely by comparing them with the C library on difficult
 * and on random values. Two helpers carry this: one writes a value and compares the text with
 * printf, the other parses a text and compares the bits with strtod and strtof, and the first
 * one's result can be fed to the second. Tables of expected results cover the rules that the C
 * library doesn't have, such as the choice of decimals, padding, fields of a line and fixed
 * columns.
 */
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
  // From the smallest subnormal number to the largest power of two that is finite.
  for (int exponent = -1074; exponent < 1024; ++exponent)
    values.push_back(std::ldexp(1.0, exponent));
  // strtod gives the double nearest to each power of ten, which repeated multiplication would not.
  for (int exponent = -323; exponent < 309; ++exponent)
    values.push_back(std::strtod(("1e" + std::to_string(exponent)).c_str(), nullptr));
  // The count is taken beforehand because the loop appends to the same vector; it would otherwise
  // never end.
  const std::size_t count = values.size();
  for (std::size_t i = 0; i < count; ++i) {
    // One neighbour lies toward zero and the other toward 1e308. For the largest double both steps
    // go down, so no infinity gets in.
    values.push_back(std::nextafter(values[i], 0));
    values.push_back(std::nextafter(values[i], 1e308));
  }
  return values;
}

// What writeDecimals writes is what printf writes.
std::string_view expectAsPrintf(double value, int decimals) {
  // The returned view points into this buffer and holds until the next call. The longest text here
  // has a sign, 309 digits, a point and 30 decimals, 341 characters.
  static char text[400];
  char expected[400];
  const int size = std::snprintf(expected, sizeof expected, "%.*f", decimals, value);
  const std::string_view written(text, writeDecimals(text, value, decimals));
  EXPECT_EQ(written, std::string_view(expected, static_cast<std::size_t>(size))) << decimals;
  return written;
}

// What parseNumber reads has the bits of what strtod and strtof read.
void expectAsStrtod(std::string_view text) {
  // strtod needs a terminating null, which a view doesn't promise; parseNumber gets the end
  // instead.
  const std::string terminated(text);
  const char* const end = text.data() + text.size();
  double value = -1;
  EXPECT_EQ(parseNumber(text.data(), end, value), end) << text;
  // Comparing bits tells -0 from 0, which == would not: "-0.000" must keep its sign.
  EXPECT_EQ(std::bit_cast<std::uint64_t>(value),
            std::bit_cast<std::uint64_t>(std::strtod(terminated.c_str(), nullptr)))
      << text;
  float single = -1;
  // The float is parsed from the text itself, since going through a double can round twice. Texts
  // beyond its range must give infinity, as strtof does.
  EXPECT_EQ(parseNumber(text.data(), end, single), end) << text;
  EXPECT_EQ(std::bit_cast<std::uint32_t>(single),
            std::bit_cast<std::uint32_t>(std::strtof(terminated.c_str(), nullptr)))
      << text;
}

TEST(Numbers, AwkwardValuesAreExact) {
  char text[400];
  for (const double value : awkwardValues()) {
    for (const int decimals : {0, 1, 3, 15, 16, 30}) expectAsPrintf(value, decimals);
    expectAsPrintf(-value, 6);
    // The formats give fewer digits than a double needs, just enough, and far more, so that both
    // short and very long texts are parsed.
    for (const char* format : {"%.17g", "%.16e", "%.20f", "-%.3f", "%.40e"}) {
      std::snprintf(text, sizeof text, format, value);
      expectAsStrtod(text);
    }
  }
}

TEST(Numbers, UsualValuesAreExact) {
  // A fixed seed gives the same values in each run, so a failure can be repeated.
  std::mt19937_64 random(1);
  for (int i = 0; i < 400'000 && !HasFailure(); ++i) {
    const std::uint64_t bits = random();
    // The shift keeps the sign and leaves 15 to 44 bits, so the values reach from small fractions
    // to about 880,000 with seven decimals.
    const double any = static_cast<double>(static_cast<std::int64_t>(bits) >> (20 + i % 30)) / 1e7;
    expectAsStrtod(expectAsPrintf(any, i % 10));
    expectAsStrtod(expectAsPrintf(static_cast<float>(any), i % 7));
    // Eighths are exact ties at up to two decimals.
    expectAsStrtod(expectAsPrintf(static_cast<double>(bits >> 44) / 8, i % 3));
  }
}

TEST(Numbers, AllMagnitudesAreExact) {
  char text[400];
  std::mt19937_64 random(2);
  for (int i = 0; i < 50'000 && !HasFailure(); ++i) {
    // Random bits spread over the whole range of exponents, where random numbers from an interval
    // would crowd at its upper end. Infinities and NaN are skipped.
    const double any = std::bit_cast<double>(random());
    if (!std::isfinite(any)) continue;
    expectAsPrintf(any, i % 31);
    std::snprintf(text, sizeof text, "%.*e", i % 25, any);
    expectAsStrtod(text);
    // Just at, below and above the middle between two neighbours in single precision.
    const float single = std::bit_cast<float>(static_cast<std::uint32_t>(random()) >> 2);
    // Two cleared top bits keep single at or above 0 and below 2. The sum of two neighbouring
    // floats is exact in double, and so is its half.
    const float next = std::nextafter(single, 1e38f);
    // With few digits the text falls beside the middle, with many it hits it.
    std::snprintf(text, sizeof text, "%.*e", 5 + i % 40,
                  (static_cast<double>(single) + static_cast<double>(next)) / 2);
    expectAsStrtod(text);
  }
}

TEST(Numbers, DecimalsByMagnitude) {
  // strFromReal keeps about four digits and drops zeros at the end but not the point, so 999.96
  // becomes "1000.". Padding with zeros stops at 20 characters, goes before the sign of a real and
  // is left out for negative integers. shortestText gives 0.1f as "0.1", where strFromRealFine
  // shows digits beyond the precision of a float.
  const struct {
    std::string result;
    std::string_view expected;
  } cases[] = {
      {strFromReal(0.005f), "0.005"},
      {strFromReal(0.01f), "0.01"},
      {strFromReal(0.012345678f), "0.01235"},
      {strFromReal(0.1f), "0.1"},
      {strFromReal(999.96f), "1000."},
      {strFromReal(1234.4f), "1234."},
      {strFromReal(-0.5f), "-0.5"},
      {strFromReal(0), "0."},
      {strFromReal(100), "100."},
      {strFromReal(1e25f), "1e+25"},
      {strFromRealFine(0.5f), "0.5"},
      {strFromRealFine(12.3456f), "12.34560013"},
      {strFromDouble(0.1), "0.1"},
      {strFromDouble(123456789), "123456789."},
      {strFromDouble(1234.5678901234), "1234.56789"},
      {strFromDouble(NAN), "nan"},
      {strFromRealDp(1, 0), "1."},
      {strFromRealDp(2.5f, 3), "2.500"},
      {strFromDoubleDp(12345678901234568.0, 3), "1.2345678901234568e+16"},
      {strFromDoubleDp(123456, 15), "123456"},
      {strFromRealPadded(1.5f, 2, 6), "001.50"},
      {strFromRealPadded(-1.5f, 2, 6), "0-1.50"},
      {strFromInt(INT32_MIN), "-2147483648"},
      {strFromInt8(INT64_MIN), "-9223372036854775808"},
      {strFromIntPadded(42, 5), "00042"},
      {strFromIntPadded(42, 25), "00000000000000000042"},
      {strFromIntPadded(-42, 5), "-42"},
      {strFromIntPadded(42, 0), "42"},
      {shortestText(0.1f), "0.1"},
      {shortestText(100000.0), "100000"},
      {shortestText(1e16), "1e+16"},
      {shortestText(1e-5), "1e-05"},
      {shortestText(-0.0001), "-0.0001"},
  };
  for (const auto& c : cases) EXPECT_EQ(c.result, c.expected);
}

// Just the first value counts and the rest is ignored: "12 abc" is 12, and the comma makes "17,5"
// 17. A failure, also on an empty value as in "/5", leaves the variable alone.
TEST(Numbers, OneValueOfAText) {
  int whole = -1;
  EXPECT_FALSE(strReadInt("", whole));
  EXPECT_FALSE(strReadInt("/5", whole));
  EXPECT_FALSE(strReadInt("1.5", whole));
  EXPECT_EQ(whole, -1);
  EXPECT_TRUE(strReadInt(" 17 ", whole));
  EXPECT_EQ(whole, 17);
  EXPECT_TRUE(strReadInt("12 abc", whole));
  EXPECT_EQ(whole, 12);
  double real = -1;
  EXPECT_FALSE(strReadDouble("abc", real));
  EXPECT_TRUE(strReadDouble("17,5", real));
  EXPECT_EQ(real, 17);
}

// Here the text must be one finite number and nothing else, apart from blanks around it. Repeat
// counts, a second value, infinities and overflow give no value, while a Fortran exponent is fine:
// "-.5D1" is -5.
TEST(Numbers, ATextThatIsANumber) {
  const std::pair<std::string_view, std::optional<double>> cases[] = {
      {" 12 ", 12}, {"+1.5", 1.5}, {"-.5D1", -5}, {"", {}},    {" ", {}},    {"1 2", {}},
      {"12x", {}},  {"3*1", {}},   {"+-1", {}},   {"nan", {}}, {"-inf", {}}, {"1e999", {}}};
  for (const auto& [text, expected] : cases) EXPECT_EQ(wholeNumber<double>(text), expected) << text;
  EXPECT_EQ(wholeNumber<int>("+17"), 17);
  EXPECT_EQ(wholeNumber<int>("1.0"), std::nullopt);
  EXPECT_EQ(wholeNumber<int>("2147483648"), std::nullopt);
  EXPECT_EQ(wholeNumber<std::int64_t>("-2147483649"), -2147483649);
  EXPECT_EQ(wholeNumber<float>("1e39"), std::nullopt);
}

TEST(Numbers, FieldsOfALine) {
  const struct {
    int number;
    bool good;
    float expected;
  } cases[] = {{0, true, 1.5f}, {1, true, 1.5f}, {2, true, 2},    {3, false, 0},
               {4, false, 0},   {5, false, 0},   {6, true, 1000}, {7, false, 0}};
  for (const auto& c : cases) {
    // A missing, empty or faulty field sets the variable to 0, unlike strReadInt, which leaves it
    // alone. Fields count from 1, and number 0 also gives the first.
    float value = -1;
    EXPECT_EQ(strCsvFieldReal("1.5,2,abc,,1 2, 1e3 ", c.number, value), c.good) << c.number;
    EXPECT_EQ(value, c.expected) << c.number;
  }
  int whole = -1;
  EXPECT_TRUE(strCsvFieldInt("a, 2", 2, whole));
  EXPECT_EQ(whole, 2);
  EXPECT_FALSE(strCsvFieldInt("1.5", 1, whole));
  EXPECT_EQ(whole, 0);
}

TEST(Numbers, Tests) {
  // This is a rough test that doesn't look at the whole text: "-x" and an empty text pass, yet
  // "+5" doesn't.
  EXPECT_TRUE(strLooksNumeric("   .5") && strLooksNumeric("") && strLooksNumeric("-x"));
  EXPECT_FALSE(strLooksNumeric("+5"));
  EXPECT_TRUE(strIsDigits(" 0042 "));
  EXPECT_FALSE(strIsDigits("4 2") || strIsDigits(" "));
  for (const std::string_view text : {"12.5", ".5", "7.", " 12 "})
    EXPECT_TRUE(is_number_text(text)) << text;
  for (const std::string_view text : {"1e3", "-2", ".", "", "1.2.3", "1 2"})
    EXPECT_FALSE(is_number_text(text)) << text;
  // An empty value between commas counts, but not one before a leading comma. Text that is no
  // number ends the count and makes it negative: "1 2 x" gives -2. With nothing before it the
  // result is 0, the same as for an empty line. An exclamation mark or a hash starts a remark.
  const struct {
    std::string_view line;
    int expected;
  } cases[] = {{"1, 2 3", 3}, {"1,,2", 3},      {",1", 1}, {"1 2 ! note", 2},
               {"1 2 x", -2}, {"1 , 2\t3#", 3}, {"x", 0},  {"", 0}};
  for (const auto& c : cases) EXPECT_EQ(strCountNumbers(c.line), c.expected) << c.line;
}

// Numbers are set to the right in their width and never cut. One that leaves no room gets a blank
// before it if it would otherwise run into the number before, which isn't needed after a comma.
TEST(Numbers, FixedFields) {
  std::string line;
  appendFixed(line, 1.25, 8, 2);
  appendFixed(line, -1234.5678, 8, 3);  // needs 9 characters
  appendFixed(line, 42, 2);             // fills its field: a blank keeps it apart
  appendFixed(line, 7, 4);
  line += ',';
  appendFixed(line, 123456.0, 4, 1);
  appendFixed(line, 12.0, 5, 0);
  appendFixed(line, NAN, 5, 2);
  appendFixed(line, -INFINITY, 5, 2);
  EXPECT_EQ(line, "    1.25 -1234.568 42   7,123456.0  12.  nan -inf");
  line = "|";
  appendFixed(line, 2.5, 40, 1);
  EXPECT_EQ(line, "|" + std::string(37, ' ') + "2.5");
  line = "T";
  // A width of 0 writes the number directly behind the text, with neither padding nor a blank.
  appendFixed(line, 5, 0);
  EXPECT_EQ(line, "T5");
}

// Metres keep their usual decimals, as tables have always had them.
TEST(Numbers, ShortLengthsHaveMoreDecimals) {
  // Below 0.01 a length gets three decimals beyond its first digit: 0.0004 has its first digit at
  // the fourth place, thus 7. The result is at least the usual number and ends at 15 for tiny
  // lengths. 0.01F is slightly below 0.01 as a double but must count as 0.01. Zero and NaN keep
  // the usual decimals.
  const struct {
    double length;
    int usual, expected;
  } cases[] = {{50, 3, 3},    {0.01, 2, 2},   {static_cast<double>(0.01F), 4, 4},
               {0.005, 3, 6}, {0.0004, 3, 7}, {1e-5, 2, 8},
               {0.005, 8, 8}, {1e-30, 3, 15}, {0, 3, 3},
               {NAN, 3, 3}};
  for (const auto& c : cases) EXPECT_EQ(decimalsFor(c.length, c.usual), c.expected) << c.length;
  // The difference isn't exactly 0.05, as doubles near 500,000 are coarser; such an error must not
  // add decimals.
  EXPECT_EQ(decimalsForSteps(500'000.05 - 500'000, 3), 3);
  EXPECT_EQ(decimalsForSteps(0.04, 3), 6);
}

// Most numbers take a fast way of their own.
TEST(Numbers, FixedFieldsHoldWhatPrintfWrites) {
  std::mt19937 random(1);
  for (int i = 0; i < 200'000; ++i) {
    const auto digits = static_cast<std::int32_t>(random());
    // An integer divided by a power of two often is an exact tie, where rounding matters.
    const double value = std::ldexp(digits, -static_cast<int>(random() % 45));
    const int width = 8 + static_cast<int>(random() % 12);
    const int decimals = 1 + static_cast<int>(random() % 8);
    char expected[64];
    std::snprintf(expected, sizeof expected, "%*.*f", width, decimals, value);
    // The comma keeps appendFixed from adding a blank before a number wider than its field, which
    // printf wouldn't do.
    std::string line = ",";
    appendFixed(line, value, width, decimals);
    ASSERT_EQ(line, std::string(",") + expected);
  }
}

}  // namespace
}  // namespace vortan
