#include "library/control/control_lines.h"

#include <gtest/gtest.h>

namespace vortan::test {

TEST(ControlLines, GiveColumnsOfNumbers) {
  bool found[4];
  float values[4];
  EXPECT_TRUE(ctlParseRealColumns("1.5,x,\t2 ", found, values).success);
  EXPECT_TRUE(found[0] && !found[1] && found[2] && !found[3]);
  EXPECT_EQ(values[2], 2.0f);
  EXPECT_EQ(values[3], -99.0f);
  EXPECT_FALSE(ctlParseRealColumns("1 5,2", found, values).success);
}

TEST(ControlLines, AreRecognised) {
  EXPECT_TRUE(ctlHasReadGis("read gis zone == a.shp"));
  EXPECT_FALSE(ctlHasReadGis("Read MID zone == a.mid"));
  EXPECT_TRUE(ctlHasReadMid("Read MID zone == a.mid", "Zone"));
  EXPECT_FALSE(ctlHasWriteGis("Write GIS Zone", "Code"));
  EXPECT_FALSE(ctlHasValue(" none "));
  EXPECT_TRUE(ctlHasValue("nonesuch"));
  EXPECT_EQ(ctlParseBuildId("VORTAN 2027-03-AB"), 20270302);
  EXPECT_EQ(ctlParseBuildId("VORTAN 2027-03"), 20270300);
  EXPECT_EQ(ctlParseBuildId("VORTAN 20"), -99);
}

}  // namespace vortan::test
