/*
 * Reads lines of loosely separated values, in the manner of Fortran's list-directed input, and
 * checks what each value type accepts. Blanks or a comma separate values, a count with a star
 * repeats one, and a slash ends the line early. A reader is asked value after value and answers
 * with read, empty, error or end; readFree does this for several variables or a range at once.
 */
#include "common/text/free_format.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

namespace vortan {
namespace {

// All values of a line: "-" for an empty one, "!" for an error.
template <typename Value, typename Show>
std::string readAll(std::string_view line, Show show) {
  FreeFormatReader reader(line);
  std::string all;
  // The limit is needed because a slash makes the reader answer "empty" without end, so a line
  // such as "a/b" would never stop.
  for (int i = 0; i < 8; ++i) {
    Value value{};
    const FreeValue result = reader.next(value);
    if (result == FreeValue::end) return all + "end";
    if (result == FreeValue::error) return all + "!";
    all += (result == FreeValue::empty ? "-" : show(value)) + "|";
  }
  return all;
}

// A comma closes the value before it, so "a," holds one value and "a,," two. A repeat count
// without a value gives empty ones: "2*,a" is two empties and then a. Just the first count is
// taken, so "2*3*a" gives the text "3*a" twice, and a count of zero is ordinary text.
TEST(FreeFormat, Texts) {
  const struct {
    std::string_view line, expected;
  } cases[] = {
      {"", "end"},
      {" \t\r\n", "end"},
      {"a b\tc", "a|b|c|end"},
      {" a , b ,c\r\n", "a|b|c|end"},
      {"a,,b, ,c", "a|-|b|-|c|end"},
      {",a,", "-|a|end"},
      {"a,,", "a|-|end"},
      {"'a, b'/ \"c/d\",", "a, b|-|-|-|-|-|-|-|"},
      {"\"a, b/c\" 'd'", "a, b/c|d|end"},
      {"'it''s' \"\"\"q\"\"\" \"it's\" ''", "it's|\"q\"|it's||end"},
      {"it's a\"b\"", "it's|a\"b\"|end"},  // a quote inside a value is an ordinary character
      {"'open, b", "!"},
      {"'open''", "!"},
      {"2*a b", "a|a|b|end"},
      {"2*'a b',c", "a b|a b|c|end"},
      {"2*,a 2* b", "-|-|a|-|-|b|end"},
      {"2*3*a b", "3*a|3*a|b|end"},
      {"2*", "-|-|end"},
      {"0*a a*2 *", "0*a|a*2|*|end"},
      {"a/b", "a|-|-|-|-|-|-|-|"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(readAll<std::string>(c.line, [](const std::string& text) { return text; }),
              c.expected)
        << c.line;
}

// A number must fill its whole item and fit its type: "12abc" and 2147483648 are errors, not 12 or
// a wrapped value. Quotes mark a text, so '2' is refused as a number.
TEST(FreeFormat, Integers) {
  const struct {
    std::string_view line, expected;
  } cases[] = {
      {"1 -2,+3", "1|-2|3|end"},
      {"007/8", "7|-|-|-|-|-|-|-|"},
      {"3*5 6", "5|5|5|6|end"},
      {"3*5,,6", "5|5|5|-|6|end"},
      {"2147483647 -2147483648", "2147483647|-2147483648|end"},
      {"2147483648", "!"},
      {"-99999999999999999999", "!"},
      {"1.5", "!"},
      {"12abc", "!"},
      {"1 '2'", "1|!"},
      {"+-1", "!"},
      {"-", "!"},
      {"1e3", "!"},
      {"2*x", "!"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(readAll<int>(c.line, [](int value) { return std::to_string(value); }), c.expected)
        << c.line;
  std::int64_t large = 0;
  EXPECT_TRUE(readFree("-9223372036854775808", large));
  EXPECT_EQ(large, INT64_MIN);
  EXPECT_FALSE(readFree("9223372036854775808", large));
}

// An exponent may lack its letter only with a decimal point before it and exactly three digits
// behind the sign. That keeps "1-2", "5-100" and dates from being read as numbers.
TEST(FreeFormat, Reals) {
  const struct {
    std::string_view text;
    double expected;
  } cases[] = {
      {"1.5", 1.5},
      {"-.5e3", -500},
      {"+7", 7},
      {"12.", 12},
      {"1D+2", 100},
      {"1.5d-1", 0.15},
      {"2q0", 2},
      {"1.25E3,", 1250},
      {"1.25E3/", 1250},
      {"0.1234-102", 0.1234e-102},  // exponents of three digits leave no room for the letter
      {"-0.5+100", -0.5e100},
      {"1e-400", 0},
      {"Infinity", INFINITY},
      {"-inf", -INFINITY},
      {"3*1.5", 1.5},
  };
  for (const auto& c : cases) {
    // On an error the variable keeps its old value, which the second loop checks. Too small a
    // number becomes 0, but one too large is an error.
    double value = -1;
    EXPECT_EQ(FreeFormatReader(c.text).next(value), FreeValue::read) << c.text;
    EXPECT_EQ(value, c.expected) << c.text;
  }
  float nan = 0;
  EXPECT_TRUE(readFree("NaN", nan) && std::isnan(nan));

  for (const std::string_view text :
       {"abc",   ".",     "-",     "e5",     "1.5x",     "1.5e", "1e+",
        "1.2.3", "1-2",   "5-100", "1.5-10", "1.5-1000", "0x10", "2024-03-01",
        "12:30", "Nancy", "info",  "1e400",  "'1.5'",    "--1",  "1;2"}) {
    double value = -1;
    EXPECT_EQ(FreeFormatReader(text).next(value), FreeValue::error) << text;
    EXPECT_EQ(value, -1) << text;
  }
  float single = -1;
  // The limit is that of the target type: 1e39 fits a double but no float.
  EXPECT_FALSE(readFree("1e39", single));
  EXPECT_EQ(single, -1);
}

TEST(FreeFormat, MixedLine) {
  std::string name;
  int count = 0;
  double level = 7, slope = 0;
  // The empty third value counts as success and leaves level at 7. Text behind the last variable
  // isn't looked at.
  EXPECT_TRUE(readFree("\"Main St, N\", 3,,1.5D-3 ignored", name, count, level, slope));
  EXPECT_EQ(name, "Main St, N");
  EXPECT_EQ(count, 3);
  EXPECT_EQ(level, 7);
  EXPECT_EQ(slope, 0.0015);
  // Here the line ends before level gets a value, which is a failure, unlike an empty value.
  EXPECT_FALSE(readFree("a 1", name, count, level));

  FreeFormatReader reader("../gis/a.mif, 2*b.shp 'my file.shp' 5");
  // In a file name the slash and the star are ordinary characters, where next would end the line
  // or repeat the value.
  EXPECT_EQ(reader.nextFileName(name), FreeValue::read);
  EXPECT_EQ(name, "../gis/a.mif");
  EXPECT_EQ(reader.nextFileName(name), FreeValue::read);
  EXPECT_EQ(name, "2*b.shp");
  EXPECT_EQ(reader.nextFileName(name), FreeValue::read);
  EXPECT_EQ(name, "my file.shp");
  // The position is just behind the closing quote, so next can go on with the 5.
  EXPECT_EQ(reader.position(), 35u);
  EXPECT_EQ(reader.next(count), FreeValue::read);
  EXPECT_EQ(count, 5);
}

// A range takes as many numbers as it holds, by whatever way they are written.
TEST(FreeFormat, Ranges) {
  const struct {
    const char* text;
    bool isWhole;
    std::vector<double> values;
  } cases[] = {{"1 2.5 -3 4e1 5", true, {1, 2.5, -3, 40}}, {"1, 2.5 3*7", true, {1, 2.5, 7, 7}},
               {"1 2.5 ,, 4", true, {1, 2.5, 0, 4}},       {"1 2.5 / 3 4", true, {1, 2.5, 0, 0}},
               {"1 2.5 3", false, {1, 2.5, 3, 0}},         {"1 2.5x 3 4", false, {1, 0, 0, 0}}};
  for (const auto& row : cases) {
    std::vector<double> values(4);
    // A repeat count may run past the end of the range: of "3*7" two values are used. A slash
    // leaves the rest as it was and still succeeds. A short or faulty line fails but keeps the
    // values read before the fault.
    EXPECT_EQ(readFree(row.text, values), row.isWhole) << row.text;
    EXPECT_EQ(values, row.values) << row.text;
  }
}

}  // namespace
}  // namespace vortan
