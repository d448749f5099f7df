/*
 * Checks the place, angle and length of the label of an object, the angle in degrees.
 */
#include "library/gis/object_label.h"

#include <gtest/gtest.h>

namespace vortan {

TEST(GisObject, LabelStandsInTheMiddle) {
  const struct {
    GIS_OBJECT_TYPE object;
    Point position;
    float angle, length;
  } cases[] = {
      {{GisKind::line, {{0, 0}, {3, 4}}}, {1.5, 2}, 53.130102f, 5},
      {{GisKind::polyline, {{0, 0}, {10, 0}, {10, 10}}}, {10, 0}, 0, 20},
      {{GisKind::polyline, {{0, 0}, {10, 0}, {10, 30}}}, {10, 10}, 90, 40},
      {{GisKind::region, {{0, 0}, {0, 4}, {4, 4}, {4, 0}, {0, 0}}}, {2, 2}, 0, 0},
      {{GisKind::point, {{7, 8}}}, {7, 8}, 0, 0},
  };
  for (const auto& row : cases) {
    const GisLabel label = gisObjectLabel(row.object);
    EXPECT_EQ(label.position, row.position);
    EXPECT_FLOAT_EQ(label.angle, row.angle);
    EXPECT_FLOAT_EQ(label.length, row.length);
  }
}

}  // namespace vortan
