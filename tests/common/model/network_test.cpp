#include "common/model/network.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace vortan::test {
namespace {

using Names = std::vector<std::string>;

TEST(NetworkIds, DifferAlthoughLongNamesAreCut) {
  EXPECT_EQ(networkIds(Names{"Nepean River East", "Nepean River West", "nepean riv_2", "Mill Creek",
                             "Nepean River North"}),
            (Names{"Nepean River", "Nepean Riv_3", "nepean riv_2", "Mill Creek", "Nepean Riv_4"}));
  EXPECT_EQ(networkIds(Names{"Übergangsküs", "Mill Creek", "Mill Race"},
                       std::vector<std::size_t>{11, 6, 6}),
            (Names{"Übergangsk", "Mill C", "Mill R"}));  // no half letter

  Names junctions;
  for (int i = 100; i < 300; ++i) junctions.push_back("Junction_00" + std::to_string(i));
  const Names ids = networkIds(junctions);
  EXPECT_EQ(ids[0], "Junction_001");
  EXPECT_EQ(ids[1], "Junction_0_2");
  EXPECT_EQ(ids[98], "Junction__99");
  EXPECT_EQ(ids[99], "Junction_100");
  EXPECT_EQ(std::set<std::string>(ids.begin(), ids.end()).size(), ids.size());
}

}  // namespace
}  // namespace vortan::test
