#include "tools/cellmorph/remap/remap.h"

#include <algorithm>
#include <cmath>
#include <random>

#include "tools/cellmorph/grid_cases.h"

namespace vortan::test {
namespace {

using namespace cellmorph;

// Cells of another width than those of asciiGrid, from the same corner.
std::string ground(const std::vector<std::string>& rows, const std::string& cellSize = "5") {
  std::string text = asciiGrid(rows, "-9999");
  return text.replace(text.find("cellsize 10"), 11, "cellsize " + cellSize);
}

class Remap : public GridCases {};

TEST_P(Remap, Gives) {
  folder.write("slope_h.asc", asciiGrid({"10 20 -999", "10 20 -999"}));
  folder.write("slope_V.asc", asciiGrid({"1 0 0", "1 3 0"}, "0"));
  folder.write("hill.asc",
               ground({"0 0 0 0 0 0", "0 0 18 0 0 0", "0 -9999 0 0 0 0", "0 0 0 0 0 0"}));
  folder.write("pond.asc", asciiGrid({"10 -999 -999"}));
  folder.write("pond_max.asc", asciiGrid({"1 1 -999"}));
  folder.write("wall.asc", ground({"0 0 0 9 0 0", "0 0 12 0 0 0"}));
  folder.write("hole.asc", ground({"0 0 -9999 0 0 0"}));
  folder.write("channel.asc", ground({"5 -9999 -9999 -9999 -9999"}, "0.3"));
  folder.write("bed.asc", ground({"0 0 0 0 0"}, "0.3"));
  folder.write("plain.asc", asciiGrid({"0 0 0", "0 0 0"}));
  check();
}

const GridCase cases[] = {
    {"LevelsByTriangles",
     {"-bd10", "-remap", "-wl", "slope_h.asc", "-dem", "hill.asc"},
     "slope_h_remap_h.asc",
     "- - - - - -|- 12.5 - 20 - -|- - 17.5 20 - -|- - - - - -"},
    {"LevelsAtTheOutermostCentres",
     {"-remap", "-wl", "slope_V.asc", "-dem", "plain.asc", "-decimal0"},
     "slope_V_remap_h.asc",
     "1 - -|1 3 -"},
    {"Depths",
     {"-remap", "-wl", "slope_h.asc", "-dem", "hill.asc", "-bd10", "-tin", "-ext", "none.asc"},
     "slope_h_remap_d.asc",
     "- - - - - -|- 12.5 - 20 - -|- - 17.5 20 - -|- - - - - -"},
    {"NearestValues",
     {"-remap", "slope_V.asc", "-wl", "slope_h.asc", "-dem", "hill.asc"},
     "slope_V_remap.asc",
     "- - - - - -|- 1 - 3 - -|- - 3 3 - -|- - - - - -"},
    {"WaterThatRunsOutward",
     {"-remap", "-bd20", "-wl", "pond.asc", "-dem", "wall.asc"},
     "pond_remap_d.asc",
     "10 10 10 1 10 10|10 10 - 10 10 10"},
    {"WaterWithoutALimit",
     {"-remap", "-bd1e30", "-wl", "pond.asc", "-dem", "wall.asc"},
     "pond_remap_d.asc",
     "10 10 10 1 10 10|10 10 - 10 10 10"},
    {"WaterWithinTheBuffer",
     {"-remap", "-bd10", "-wl", "pond.asc", "-dem", "wall.asc"},
     "pond_remap_h.asc",
     "10 10 10 10 - -|10 10 - 10 - -"},
    {"WaterWithinABufferOfWholeCells",
     {"-remap", "-bd0.9", "-wl", "channel.asc", "-dem", "bed.asc"},
     "channel_remap_h.asc",
     "5 5 5 5 -"},
    {"WaterWithinTheExtent",
     {"-remap", "-fb0.5", "-wl", "pond.asc", "-dem", "wall.asc", "-ext", "pond_max.asc"},
     "pond_remap_h.asc",
     "10.5 10.5 10.5 10.5 - -|10.5 10.5 - 10.5 - -"},
    {"WaterAtAHoleInTheGround",
     {"-remap", "-idw_npt3", "-wl", "pond.asc", "-dem", "hole.asc"},
     "pond_remap_h.asc",
     "10 10 - - - -"},
    {"LevelsOnTheWay",
     {"-remap", "-bd10", "-wl", "pond.asc", "-dem", "hole.asc"},
     "pond_h_IDW.asc",
     "10 10 -"},
};
INSTANTIATE_TEST_SUITE_P(All, Remap, testing::ValuesIn(cases), nameOfCase);

struct Files {
  std::vector<std::string> arguments;
  std::vector<std::string> grids;
};

TEST(RemapFiles, AreNamedAfterTheInputs) {
  const Files runs[] = {
      {{"-wl", "run_h.asc", "run_V.asc"},
       {"run_h_remap_h.tif", "run_h_remap_d.tif", "run_V_remap.tif"}},
      {{"-wl", "run_h.asc", "-out", "result.flt"}, {"run_h_remap_h.flt", "run_h_remap_d.flt"}},
      {{"-wl", "run_h.asc", "-bd5000", "run_V.asc", "other/run_V.asc", "-nc"},
       {"NETCDF:run_h_remap.nc:run_h_remap_d", "NETCDF:run_h_remap.nc:run_V_remap",
        "NETCDF:run_h_remap.nc:run_V_remap_2", "run_h_working.nc", "run_h_working_iter.nc"}},
      {{"-wl", "run_h.asc", "run_V.asc", "-gpkg"},
       {"GPKG:run_h_remap.gpkg:run_h_remap_h", "GPKG:run_h_remap.gpkg:run_V_remap"}},
      {{"-wl", "run.gpkg >> run_h", "run.gpkg >> run_V", "-bd5000", "-gpkg"},
       {"GPKG:run_remap.gpkg:run_h_remap_h", "GPKG:run_remap.gpkg:run_V_remap",
        "GPKG:run_working.gpkg:run_h_h_IDW", "GPKG:run_working.gpkg:run_h_d2_iter100"}},
  };
  // Water runs west, one cell in each step.
  std::string levels, cells = "0";
  for (int i = 0; i < 60; ++i) levels += "-999 ";
  for (int i = 0; i < 121; ++i) cells += " 0";
  for (const auto& [arguments, grids] : runs) {
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder.path("other"));
    for (const char* name : {"run_h.asc", "run_V.asc", "other/run_V.asc"})
      folder.write(name, asciiGrid({levels + "5"}));
    folder.write("ground.asc", ground({cells}));
    const auto run = [&](std::vector<std::string> words) {
      words.insert(words.begin(), "-b");
      const ProgramResult result = runIn(folder, "cellmorph", words);
      EXPECT_EQ(result.status, 0) << result.output;
    };
    run({"-conv", "-tif", "ground.asc"});
    run({"-conv", "-out", "run.gpkg >> run_h", "run_h.asc"});
    run({"-conv", "-out", "run.gpkg >> run_V", "run_V.asc"});

    std::vector<std::string> words = {"-remap", "-dem", "ground.tif"};
    words.insert(words.end(), arguments.begin(), arguments.end());
    run(words);
    const std::filesystem::path before = std::filesystem::current_path();
    std::filesystem::current_path(folder.path());
    for (const std::string& grid : grids) EXPECT_NO_THROW(readGridFile(grid));
    std::filesystem::current_path(before);
  }
}

TEST(RemapFiles, OfAWildcardAreRemappedUnlessTheyHoldLevelsOrDepths) {
  const TemporaryFolder folder;
  for (const char* name : {"a.asc", "a_h_max.asc", "a_D_max.asc", "a_V_max.asc"})
    folder.write(name, asciiGrid({"1 2", "1 2"}));
  folder.write("ground.txt", ground({"0 0 0", "0 0 0"}));
  ASSERT_EQ(runIn(folder, "cellmorph",
                  {"-b", "-remap", "-asc", "-wl", "a.asc", "-dem", "ground.txt", "*.asc"})
                .status,
            0);
  EXPECT_EQ(folder.names(), (std::vector<std::string>{
                                "a.asc", "a_D_max.asc", "a_V_max.asc", "a_V_max_remap.asc",
                                "a_h_max.asc", "a_remap_d.asc", "a_remap_h.asc", "ground.txt"}));
}

TEST(RemapErrors, LeaveWhatCanBeDone) {
  const TemporaryFolder folder;
  folder.write("h.asc", asciiGrid({"1 2", "1 2"}));
  folder.write("V.asc", asciiGrid({"1 2", "1 2"}));
  folder.write("wide.asc", asciiGrid({"1 2 3", "1 2 3"}));
  folder.write("torn.asc", asciiGrid({"1 2", "1 x"}));
  folder.write("ground.asc", ground({"0 0 0", "0 0 0"}));
  const ProgramResult result = runIn(
      folder, "cellmorph",
      {"-b", "-remap", "-wl", "h.asc", "-dem", "ground.asc", "wide.asc", "torn.asc", "V.asc"});
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(result.printed("\n  torn.asc: ERROR"));
  EXPECT_TRUE(result.printed("  wide.asc: ERROR - dimensions of grids do not match"))
      << result.output;
  EXPECT_EQ(rowsOf(folder.path("V_remap.asc")), "- 1 2|- - -");
}

// ---- Quick searches find what slow ones do

Grid randomGrid(std::mt19937& random, unsigned wetShare) {
  GridHeader header;
  header.rows = 1 + static_cast<std::int64_t>(random() % 20);
  header.columns = 1 + static_cast<std::int64_t>(random() % 90);
  header.dx = header.dy = 2.5;
  Grid grid(header, noValue);
  for (float& cell : grid.values)
    if (random() % 100 < wetShare) cell = static_cast<float>(random() % 1000);
  return grid;
}

// Calls visit(row, column, cell) for all cells, in order.
template <typename Visit>
void forCells(const GridHeader& grid, Visit visit) {
  for (std::int64_t row = 0; row < grid.rows; ++row)
    for (std::int64_t column = 0; column < grid.columns; ++column)
      visit(row, column, static_cast<std::size_t>(row * grid.columns + column));
}

TEST(RemapBuffer, HoldsCellsUpToItsDistance) {
  std::mt19937 random(3);
  for (int trial = 0; trial < 60; ++trial) {
    const Grid grid = randomGrid(random, 3);
    const float distance = static_cast<float>(random() % 60) / 4;
    CellFlags expected(grid.values.size());
    forCells(grid, [&](std::int64_t row, std::int64_t column, std::size_t cell) {
      forCells(grid, [&](std::int64_t r, std::int64_t c, std::size_t other) {
        const auto apart = static_cast<float>(std::hypot(r - row, c - column));
        if (hasValue(grid.values[other]) && apart * 2.5F <= distance) expected[cell] = 1;
      });
    });
    ASSERT_EQ(remap_buffer_cells(grid, distance), expected) << "trial " << trial;
  }
}

TEST(RemapIdw, TakesTheNearestCellsOfAGrowingSquare) {
  struct Found {
    double squared;
    float value;
  };
  std::mt19937 random(5);
  for (int trial = 0; trial < 60; ++trial) {
    const Grid grid = randomGrid(random, trial % 3 == 0 ? 1 : 20);
    const std::int64_t points = 1 + static_cast<std::int64_t>(random() % 14);
    const GridCells result = remap_idw(grid, CellFlags(grid.values.size(), 1), points);
    forCells(grid, [&](std::int64_t row, std::int64_t column, std::size_t cell) {
      if (hasValue(grid.values[cell])) return;
      std::vector<Found> found;
      const auto least = static_cast<std::int64_t>(std::sqrt(static_cast<double>(points)));
      for (std::int64_t radius = least; radius < 100 && std::ssize(found) < points; ++radius) {
        found.clear();
        forCells(grid, [&](std::int64_t r, std::int64_t c, std::size_t other) {
          if (std::max(std::abs(r - row), std::abs(c - column)) <= radius &&
              hasValue(grid.values[other]))
            found.push_back({std::pow(r - row, 2) + std::pow(c - column, 2), grid.values[other]});
        });
      }
      std::ranges::stable_sort(found, {}, &Found::squared);
      // Which of equal distances comes last is another matter.
      const auto most = static_cast<std::size_t>(points);
      if (found.size() > most && found[most - 1].squared == found[most].squared) return;
      found.resize(std::min(found.size(), most));
      double sum = 0, weights = 0;
      for (const auto& [squared, value] : found) {
        sum += value / squared;
        weights += 1 / squared;
      }
      if (found.empty())
        ASSERT_FALSE(hasValue(result[cell]));
      else
        ASSERT_FLOAT_EQ(result[cell], static_cast<float>(sum / weights)) << "trial " << trial;
    });
  }
}

TEST(RemapOutward, WetsTheSameCellsInEachStepAsALookAtAll) {
  std::mt19937 random(7);
  for (int trial = 0; trial < 100; ++trial) {
    const Grid grid = randomGrid(random, 65);
    WetGround wet{grid.values, UnsetVector<std::uint8_t>(grid.values.size(), 0)};
    for (std::uint8_t& cell : wet.isWet) cell = random() % 50 == 0;
    std::vector<std::uint8_t> slow(wet.isWet.begin(), wet.isWet.end());
    std::vector<std::int64_t> expected, counts;
    while (expected.size() < 5 && (expected.empty() || expected.back() > 0)) {
      expected.push_back(0);
      forCells(grid, [&](std::int64_t row, std::int64_t column, std::size_t cell) {
        const auto width = static_cast<std::size_t>(grid.columns);
        const bool hasWetNeighbour =
            (column > 0 && slow[cell - 1]) || (column + 1 < grid.columns && slow[cell + 1]) ||
            (row > 0 && slow[cell - width]) || (row + 1 < grid.rows && slow[cell + width]);
        if (slow[cell] || !hasWetNeighbour || !hasValue(grid.values[cell])) return;
        slow[cell] = 1;
        ++expected.back();
      });
    }
    runOutward(wet, grid.columns, 5,
               [&](std::int64_t, std::int64_t count) { counts.push_back(count); });
    ASSERT_EQ(counts, expected) << "trial " << trial;
    ASSERT_TRUE(std::ranges::equal(wet.isWet, slow)) << "trial " << trial;
  }
}

}  // namespace
}  // namespace vortan::test
