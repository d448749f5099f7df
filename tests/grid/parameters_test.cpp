/*
 * Checks that texts such as A=1;2;3 become keys with lists of values, and how flags and numbers
 * are looked up among them.
 */
#include "grid/parameters.h"

#include <gtest/gtest.h>

namespace vortan {
namespace {

TEST(GridParameters, AreKeysWithValues) {
  const std::vector<std::string> texts{" ", "int=YES", "A=1;2;3", "INT=no", "B=x"};
  const GRID_PARAMS_TYPE list = gridParamsParse(texts);
  // The blank text is skipped; int and INT both stay.
  ASSERT_EQ(list.size(), 4u);
  EXPECT_EQ(list[1].values, (std::vector<std::string>{"1", "2", "3"}));
  EXPECT_FALSE(gridParamIsYes(list, "INT"));  // the last one counts
  // The first of 1;2;3.
  EXPECT_EQ(gridParamNumber(list, "A"), 1);
  EXPECT_EQ(gridParamNumber(list, "C", 7), 7);
  EXPECT_ANY_THROW(gridParamNumber(list, "B"));
}

}  // namespace
}  // namespace vortan
