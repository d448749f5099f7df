/*
 * Checks how attribute values are written to a layer, how they are guarded by the types of their
 * fields, and how a CSV line is cut into fields. Fields are numbered from 1 in the order of their
 * definitions. The attribute tests run in a session apart from the test's own process, so their
 * results come back as an exit status, printed text or a file.
 */
#include "library/gis/attributes.h"

#include <gtest/gtest.h>

#include "common/files/session.h"
#include "support/layers.h"

namespace vortan::test {

TEST(Attributes, HoldWhatLayersHold) {
  const std::vector<GisField> fields{
      {"Name", GisFieldType::character, 20}, {"Id", GisFieldType::largeInteger},
      {"Level", GisFieldType::real},         {"Cost", GisFieldType::decimal, 12, 2},
      {"Wet", GisFieldType::logical},        {"Day", GisFieldType::date}};
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [&] {
    int layer = gisOpenLayer("a.gpkg", LayerMode::output, "P");
    gisWriteHeader(layer, {.fields = fields});
    GENERICATTRIBUTES values(fields);
    values.setText(1, "O'Hara, \"north\"");
    values.setInteger(2, 123456789012);
    values.setDouble(3, 2.3456789);
    // The decimal field has 2 places, so 2.345678 is stored as 2.35, while the real field above
    // keeps its digits.
    values.setDouble(4, 2.345678);
    values.setLogical(5, true);
    values.setText(6, "20240301");
    gisWriteRecordGA(layer, {.kind = GisKind::point, .points = {{1, 2}}}, values);
    // After clear the same object serves for another record, whose six fields are then written
    // empty.
    values.clear();
    gisWriteRecordGA(layer, {.kind = GisKind::point, .points = {{3, 4}}}, values);
    gisCloseLayer(layer);
  });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(featuresOf(folder.path("a.gpkg")),
            (std::vector<std::string>{
                "O'Hara, \"north\"|123456789012|2.3456789|2.35|1|2024/03/01|POINT (1 2)",
                "||||||POINT (3 4)"}));
}

TEST(Attributes, AreCheckedByTheirTypes) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    GENERICATTRIBUTES values({{"Id", GisFieldType::integer}, {"Level", GisFieldType::real}});
    values.setInteger(1, -42);
    values.setDouble(2, 2.345678);
    values.setPrecision(2, 2);
    EXPECT_EQ(values.getDoubleRounded(2), 2.35);
    EXPECT_EQ(values.getAsText(1) + values.getAsText(2), "-422.35");
    // Text that is no number is reported as error 0663 and leaves the old value, so 2.35 is still
    // read below.
    values.setText(2, "no number");
    EXPECT_EQ(values.getDoubleRounded(1), std::nullopt);
    EXPECT_EQ(values.getInteger(3), std::nullopt);
    EXPECT_EQ(values.getDoubleRounded(2), 2.35);
    EXPECT_EQ(values.getPrecision(2), 2);
    values.setPrecision(2, 0);
    // Halves round away from zero: 2.5 gives 3 and -2.5 gives -3, not the even neighbours 2 and
    // -2.
    for (const auto& [value, rounded] : {std::pair(2.5, 3.0), {-2.5, -3.0}, {0.49, 0.0}}) {
      values.setDouble(2, value);
      EXPECT_EQ(values.getDoubleRounded(2), rounded);
    }
    EXPECT_EQ(values.getPrecision(1), std::nullopt);
    // A failed EXPECT in here is not seen by the outer test, so the outcome leaves as the status.
    // 7 also tells a run that got this far from one that ended earlier with 0 or 1.
    std::exit(testing::Test::HasFailure() ? 1 : 7);
  });
  EXPECT_EQ(result.status, 7) << result.output;
  for (const char* message : {"ERROR 0663 - Trying to write incorrect attribute for field 2",
                              "ERROR 0664 - Trying to read incorrect attribute for field 1",
                              "ERROR 0664 - Trying to read precision for non-float field 1",
                              "[ValidateField nFields] for field 3"})
    EXPECT_TRUE(result.printed(message)) << result.output;
}

// A field comes back with the comma before it, and with its quotes. Position 0 still finds the
// first field, a position past the end finds nothing, and commas between quotes do not split.
TEST(Csv, FindsTheFieldAtAPosition) {
  const struct {
    const char* line;
    int position;
    const char* field;
  } cases[] = {{"a,bb,c", 0, "a"},   {"a,bb,c", 1, "a"},
               {"a,bb,c", 2, ",bb"}, {"a,bb,c", 5, ",bb"},
               {"a,bb,c", 6, ",c"},  {"a,bb,c", 9, ""},
               {"", 1, ""},          {"1,\"x \"\"y\"\", z\",2", 9, ",\"x \"\"y\"\", z\""}};
  for (const auto& row : cases)
    EXPECT_EQ(csvFieldAtPosition(row.line, row.position), row.field) << row.line << row.position;
}

}  // namespace vortan::test
