// Tables of cross-sections, their lines, and the matrices of bottom orifices.
#include <gtest/gtest.h>

#include <algorithm>
#include <future>
#include <set>
#include <sstream>

#include "tools/drainlay/support.h"

namespace vortan::test {
namespace {

class DrainlaySections : public testing::Test, protected Drainlay {
 protected:
  // One conduit with that cross-section.
  ProgramResult convertSection(const std::string& xsection, const std::string& more = "") {
    return convert("[CONDUITS]\nC1 A B 50 0.03\n[XSECTIONS]\nC1 " + xsection + "\n" + more);
  }
  // "3.inp", whose sections are 3 wide. Their names are the same in each.
  void writeNetwork(const std::string& width) {
    folder.write(width + ".inp",
                 "[JUNCTIONS]\nA 10\nB 8\n[COORDINATES]\nA 0 0\nB 100 0\n"
                 "[CONDUITS]\nC1 A B 50 0.03\nC2 A B 50 0.03\n[ORIFICES]\nO1 A B BOTTOM 0 0.6\n"
                 "[XSECTIONS]\nC1 RECT_OPEN 1 " +
                     width + "\nC2 ARCH 1 " + width + " 0\nO1 RECT_CLOSED 1 " + width + "\n");
  }
};

// The rows with single blanks in place of the widths of their columns.
std::string narrow(std::string text) {
  for (std::size_t at; (at = text.find("  ")) != text.npos;) text.erase(at, 1);
  return text;
}

TEST_F(DrainlaySections, TransectsBecomeTablesAndLinesAcrossTheirChannels) {
  const ProgramResult result = convert(
      "[CONDUITS]\nC1 A B 50 0.03\nC2 B A 50 0.03\n"
      "[XSECTIONS]\nC1 IRREGULAR Creek\nC2 irregular creek 0 0 0 1\n"
      "[TRANSECTS]\nNC 0.06 0.05 0.03\nX1 Creek 5 300 304 0 0 0 0 0 0\n"
      "GR 5 299 1 300\nGR 1 300 1 300 5 305\n"
      // Half as wide and 10 deeper; 0 keeps a roughness.
      "NC 0 0 0.04\nX1 1 2 2 6 0 0 0 0.5 -10\nGR 15 0 15 10\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_EQ(folder.read("xs/Creek.csv"),
            "X, Z, N\n"
            "    299.0000000,      5.0000000,      0.0600000\n"
            "    300.0000000,      1.0000000,      0.0300000\n"
            "    300.0000100,      1.0000000,      0.0300000\n"
            "    300.0000200,      1.0000000,      0.0300000\n"
            "    305.0000000,      5.0000000,      0.0500000\n");
  EXPECT_EQ(narrow(folder.read("xs/1.csv")),
            "X, Z, N\n 0.0000000, 5.0000000, 0.0600000\n 5.0000000, 5.0000000, 0.0500000\n");
  EXPECT_TRUE(result.printed("WARNING: Unable to find xsection for transect: 1\n"));
  EXPECT_EQ(crossLines("1d_xs_net.inp_transects.mif"),
            (Lines{"Creek.csv|XZ|N|||||||0|-99999|0|LINESTRING (50 -50,50 50)",
                   "Creek.csv|XZ|N|||||||0|-99999|0|LINESTRING (50 50,50 -50)"}));
}

TEST_F(DrainlaySections, RoughnessMustBeKnown) {
  const std::string points = "X1 T1 2 2 6 0 0 0 0 0 0\nGR 5 0 5 10\n";
  const ProgramResult banks =
      convertSection("IRREGULAR T1", "[TRANSECTS]\nNC 0 0.05 0.03\n" + points);
  EXPECT_TRUE(banks.printed("[TRANSECTS] Left bank mannings not defined. Transect name:T1\n"));
  EXPECT_EQ(narrow(folder.read("xs/T1.csv")),
            "X, Z, N\n 0.0000000, 5.0000000, 0.0300000\n 10.0000000, 5.0000000, 0.0500000\n");
  const ProgramResult channel = convertSection("IRREGULAR T1", "[TRANSECTS]\n" + points);
  EXPECT_EQ(channel.status, 1);
  EXPECT_TRUE(channel.printed("Main channel mannings not defined. Transect name:T1\n"));
}

TEST_F(DrainlaySections, OpenAndClosedShapesGetTables) {
  const struct {
    std::string xsection, rows, layer, record;
  } cases[] = {
      {"RECT_OPEN 1.5 4 0 0 1",
       "H, W, N\n 0.0000000, 4.0000000, 0.0300000\n"
       " 1.5000000, 4.0000000, 0.0300000\n",
       "1d_xs_net.inp_transects.mif", "HW|N|||||||0|-99999|0"},
      {"TRAPEZOIDAL 2 3 1.5 2 1",
       "H, W, N\n 0.0000000, 3.0000000, 0.0300000\n"
       " 2.0000000, 10.0000000, 0.0300000\n",
       "1d_xs_net.inp_transects.mif", "HW|N|||||||0|-99999|0"},
      {"TRIANGULAR 2 3 0 0 1",
       "H, W, N\n 0.0000000, 0.0010000, 0.0300000\n"
       " 2.0000000, 3.0000000, 0.0300000\n",
       "1d_xs_net.inp_transects.mif", "HW|N|||||||0|-99999|0"},
      {"RECT_TRIANGULAR 2 3 0.5 0 1",
       "! RECT_TRIANGULAR conduit\nH, W\n 0.0000000, 0.0000000\n 0.5000000, 3.0000000\n"
       " 2.0000000, 3.0000000\n 2.0010000, 0.0000000\n",
       "1d_hw_net.inp.mif", "HW||H|W|||||0|0|0"},
      {"RECT_TRIANGULAR 2 3 2 0 1",
       "! RECT_TRIANGULAR conduit\nH, W\n 0.0000000, 0.0000000\n 2.0000000, 3.0000000\n"
       " 2.0010000, 0.0000000\n",
       "1d_hw_net.inp.mif", "HW||H|W|||||0|0|0"},
  };
  for (const auto& c : cases) {
    const ProgramResult result = convertSection(c.xsection);
    EXPECT_EQ(result.status, 0) << result.output;
    EXPECT_EQ(narrow(folder.read("xs/C1.csv")), c.rows);
    EXPECT_EQ(crossLines(c.layer), Lines{"C1.csv|" + c.record + "|LINESTRING (50 -50,50 50)"});
  }
}

TEST_F(DrainlaySections, ArchesHaveStandardSizes) {
  const std::string metric = "[OPTIONS]\nFLOW_UNITS LPS\n";
  const struct {
    std::string xsection, options, crown, message;
  } cases[] = {
      {"ARCH 9 9 1 0 1", "", "0.9166667, 0.0000000, 1.1000000",
       "C1 Arch Geometry Properties Set To Size Code ID: 1\n    Full Height:    0.9167 ft\n"
       "    Max Width:      1.5000 ft\n    Full Area:      1.1000 ft2\n"},
      {"ARCH 0 0 102.7 0 1", metric, "4.0132000, 0.0000000, 19.6025414", "ID: 102\n"},
      {"ARCH 38 0 0 0 1", "", "5.5833333, 0.0000000, 37.0000000",
       "WARNING: C1 Arch Conduit has a width of 0... assuming geom1 parameter is size code\n"},
      {"ARCH 3 4 0 0 1", "", "3.0000000, 0.0000000, 9.4548000", ""},
      {"ARCH 3 4 103 0 1", "", "3.0000000, 0.0000000, 9.4548000", "unknown size code: 103\n"},
  };
  for (const auto& c : cases) {
    const ProgramResult result = convertSection(c.xsection, c.options);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
    const std::string table = narrow(folder.read("xs/C1.csv"));
    EXPECT_TRUE(table.starts_with("! ARCH conduit\nH, W, A\n 0.0000000, 0.0000000, 0.0000000\n"));
    EXPECT_TRUE(table.ends_with(" " + c.crown + "\n")) << table;
  }
  EXPECT_EQ(crossLines("1d_hw_net.inp.mif"),
            Lines{"C1.csv|HW|A|H|W|A||||0|0|0|LINESTRING (50 -50,50 50)"});
}

// A cell of a matrix by the texts of its row and column.
std::string cellOf(const std::string& matrix, const std::string& row, const std::string& column) {
  const auto fields = [](std::string line) {
    Lines found;
    for (std::size_t comma; (comma = line.find(',')) != line.npos; line.erase(0, comma + 1))
      found.push_back(narrow(" " + line.substr(0, comma)));
    found.push_back(narrow(" " + line));
    return found;
  };
  std::istringstream lines(matrix);
  std::string line;
  std::getline(lines, line);
  std::getline(lines, line);
  const Lines levels = fields(line);
  const auto at = std::ranges::find(levels, " " + column) - levels.begin();
  while (std::getline(lines, line)) {
    const Lines cells = fields(line);
    if (cells[0] == " " + row && at < std::ssize(cells)) return cells[static_cast<std::size_t>(at)];
  }
  return "none";
}

TEST_F(DrainlaySections, BottomOrificesHaveMatrices) {
  const auto flows = [&](const std::string& orifice, const std::string& xsection,
                         const std::string& options = "") {
    const ProgramResult result =
        convert("[ORIFICES]\nO/1 " + orifice + "\n[XSECTIONS]\nO/1 " + xsection + "\n" + options);
    EXPECT_EQ(result.status, 0) << result.output;
    return folder.read("matrix_flow/O_1_Q.csv");
  };
  const std::string square = flows("B A BOTTOM 0 0.6 NO 0", "RECT_CLOSED 1 1");
  EXPECT_TRUE(
      square.starts_with("! O/1 BOTTOM Orifice channel Flow Matrix\n"
                         "1, 0.00, 0.10, 0.20, 0.30, 0.36, 0.40, 0.50,"));
  const struct {
    const char *row, *column, *flow;
  } cells[] = {{"0.00", "0.10", " 0.42"}, {"0.00", "0.30", " 2.19"}, {"0.10", "0.30", " 2.02"},
               {"0.00", "1.00", " 4.81"}, {"0.50", "2.00", " 5.89"}, {"2.00", "0.50", " -5.89"},
               {"9.00", "9.00", " 0.00"}};
  for (const auto& c : cells) EXPECT_EQ(cellOf(square, c.row, c.column), c.flow) << c.row;
  EXPECT_TRUE(folder.read("matrix_flow/O_1_A.csv")
                  .starts_with("! O/1 BOTTOM Orifice channel Area Matrix\n, 0.00,"));
  EXPECT_EQ(cellOf(folder.read("matrix_flow/O_1_A.csv"), "0.00", "9.00"), " 1.00");

  // A gate lets nothing back. The crest lies 2 above the invert behind it, which is a level
  // already.
  const std::string gated = flows("A B BOTTOM 0 0.6 YES 0", "RECT_CLOSED 1 1");
  EXPECT_EQ(cellOf(gated, "2.00", "0.50"), " 0.00");
  EXPECT_EQ(std::ranges::count(gated, '\n'), 22);
  // 0.22 and 0.362 print as levels of their own, 0.3613 beside it doesn't.
  EXPECT_EQ(std::ranges::count(flows("B A BOTTOM 2.22 0.6", "RECT_CLOSED 1 1"), '\n'), 23);
  EXPECT_EQ(std::ranges::count(flows("B A BOTTOM 2.362 0.6", "RECT_CLOSED 1 1"), '\n'), 22);

  const std::string metric =
      flows("B A BOTTOM 0 0.6", "CIRCULAR 0.2", "[OPTIONS]\nFLOW_UNITS CMS\n");
  EXPECT_EQ(cellOf(metric, "0.00", "1.00"), " 0.0835");  // 0.6 * 0.0314 * sqrt(19.62)
}

// The model's control file may name them.
TEST_F(DrainlaySections, LayersOfSectionsThatAreGoneBecomeEmpty) {
  for (const std::string option : {"-mif", "-shp"}) {
    const std::string ending = option == "-mif" ? ".mif" : "_L.shp";
    const std::string open = "1d_xs_net.inp_transects" + ending, closed = "1d_hw_net.inp" + ending;
    folder.write("Header.prj", "LOCAL_CS[\"grid\"]\n");
    ASSERT_EQ(convert(pipe, option).status, 0);
    EXPECT_FALSE(folder.has("xs/" + open) || folder.has("xs/" + closed));
    for (const std::string shape : {"RECT_OPEN 1 2", "ARCH 3 4 0", "CIRCULAR 1", "CIRCULAR 1"}) {
      ASSERT_EQ(convert("[CONDUITS]\nC1 A B 50 0.03\n[XSECTIONS]\nC1 " + shape, option).status, 0);
      EXPECT_EQ(crossLines(open).size(), shape.starts_with("RECT") ? 1U : 0U) << shape;
      if (shape.starts_with("RECT")) continue;
      EXPECT_EQ(crossLines(closed).size(), shape.starts_with("ARCH") ? 1U : 0U) << shape;
    }
  }
  folder.write("xs/1d_hw_net.inp.mif", "COLUMNS 1\nSurveyor Char(9)\nDATA\n");
  ASSERT_EQ(convert(pipe).status, 0);
  EXPECT_EQ(folder.read("xs/1d_hw_net.inp.mif"), "COLUMNS 1\nSurveyor Char(9)\nDATA\n");
}

TEST_F(DrainlaySections, TablesOfOthersStay) {
  const std::string surveyed = "X, Z\n0, 5.31\n4, 1.07\n9, 5.12\n";
  folder.write("xs/C1.csv", surveyed);
  for (const std::string width : {"3", "4"}) writeNetwork(width);
  for (const char* input : {"3.inp", "4.inp", "3.inp", "4.inp"})
    ASSERT_EQ(runIn(folder, "drainlay", {input}).status, 0);

  EXPECT_EQ(folder.read("xs/C1.csv"), surveyed);
  const auto tableOf = [&](const std::string& layer) {
    const std::string line = crossLines(layer).at(0);
    return line.substr(0, line.find('|'));
  };
  EXPECT_EQ(tableOf("1d_xs_3.inp_transects_L.shp"), "C1_2.csv");
  EXPECT_EQ(tableOf("1d_xs_4.inp_transects_L.shp"), "C1_3.csv");
  EXPECT_EQ(tableOf("1d_hw_3.inp_L.shp"), "C2.csv");
  EXPECT_EQ(tableOf("1d_hw_4.inp_L.shp"), "C2_2.csv");
  EXPECT_EQ(cellOf(folder.read("matrix_flow/O1_A.csv"), "0.00", "9.00"), " 3.00");
  EXPECT_EQ(cellOf(folder.read("matrix_flow/O1_A_2.csv"), "0.00", "9.00"), " 4.00");
}

TEST_F(DrainlaySections, RunsAtTheSameTimeShareNoTables) {
  std::vector<std::future<ProgramResult>> runs;
  for (const std::string width : {"3", "4", "5", "6"}) {
    writeNetwork(width);
    runs.push_back(std::async(
        std::launch::async, [this, width] { return runIn(folder, "drainlay", {width + ".inp"}); }));
  }
  for (auto& run : runs) EXPECT_EQ(run.get().status, 0);
  std::set<std::string> tables;
  for (const char* name : {"C1", "C1_2", "C1_3", "C1_4"})
    tables.insert(folder.read("xs/" + std::string(name) + ".csv"));
  EXPECT_EQ(tables.size(), 4u);
  EXPECT_FALSE(tables.contains(""));
}

}  // namespace
}  // namespace vortan::test
