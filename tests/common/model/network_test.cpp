#include "common/model/network.h"

#include <gtest/gtest.h>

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
}

}  // namespace
}  // namespace vortan::test
