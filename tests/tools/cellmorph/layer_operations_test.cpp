#include "tools/cellmorph/layer_operations.h"

namespace vortan::test {
namespace {

TEST_F(LayerOperations, SayWhatTheyPassedOverWhenNothingWasDone) {
  writeMapInfoLayer(
      folder, "others", {"Z Float", "dZ Float", "Width Float", "Options Char(20)"},
      {{"Rect 110 210 150 250", "0,0,0,\"\""}, {"Multipoint 2\n110 210\n120 220", "0,0,0,\"\""}});
  const std::vector<std::string> before = folder.names();
  const struct {
    const char *option, *wanted;
  } cases[] = {{"-trim", "regions"}, {"-na", "regions"},    {"-cp", "points"},
               {"-lp", "lines"},     {"-brkline", "lines"}, {"-linetopolygon", "lines"}};
  for (const auto& c : cases) {
    std::vector<std::string> arguments{c.option, "others.mif", "dem.asc"};
    if (arguments[0] == "-linetopolygon") arguments[2] = "others.mif";
    const ProgramResult result = run(arguments);
    EXPECT_EQ(result.status, 1) << c.option;
    EXPECT_TRUE(result.printed(std::string("ERROR - No ") + c.wanted +
                               " found in others.mif\n"
                               "        Passed over: 1 MULTIPOINT, 1 RECT"))
        << result.output;
    EXPECT_EQ(folder.names(), before);
  }
}

TEST_F(LayerOperations, WriteBesideALayerThatIsNamedInAnotherCase) {
  std::filesystem::create_directory(folder.path("gis"));
  writeMapInfoLayer(folder, "gis/Gauges", {"Z Float", "Name Char(9)"}, {{"Point 120 220", "1,a"}});
  for (int runs = 0; runs < 2; ++runs)
    EXPECT_EQ(run({"-cp", "GIS\\gauges.mif", "dem.asc"}).status, 0);
  EXPECT_TRUE(folder.has("gis/Gauges_Res.mif"));
  EXPECT_FALSE(folder.has("GIS"));
}

}  // namespace
}  // namespace vortan::test
