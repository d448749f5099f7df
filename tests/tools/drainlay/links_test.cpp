// Conduits, weirs, orifices and junctions in the network's layers.
#include <gtest/gtest.h>

#include "tools/drainlay/support.h"

namespace vortan::test {
namespace {

class DrainlayLinks : public testing::Test, protected Drainlay {};

// The geometry that ends an expected row: straight from node A at 0 0 to node B at 100 0.
const std::string line = "|LINESTRING (0 0,100 0)";

// Closed rectangles swap their numbers, as the file gives the height first and the layer the
// width: 1.2 2.5 becomes 2.5|1.2. Open and irregular sections drop the roughness, arches keep it
// but get no sizes, and DUMMY and CUSTOM also lose their length. The fifth number after the shape
// is the count of barrels, 1 if missing.
TEST_F(DrainlayLinks, ConduitsBecomeChannelsByTheirShapes) {
  const struct {
    std::string xsection;
    std::string type, lengthAndRoughness, sizes;
  } cases[] = {
      {"CIRCULAR 0.6 0 0 0 1", "C", "50|0.0125", "0.6|0|1"},
      {"circular 0.6", "C", "50|0.0125", "0.6|0|1"},
      {"FORCE_MAIN 0.6 120 0 0 2", "C", "50|0.0125", "0.6|0|2"},
      {"RECT_CLOSED 1.2 2.5 0 0 3", "R", "50|0.0125", "2.5|1.2|3"},
      {"RECT_OPEN 1.2 2.5 0 0 3", "S", "50|0", "0|0|1"},
      {"IRREGULAR T1", "S", "50|0", "0|0|1"},
      {"IRREGULAR T1 0 0 0 3", "S", "50|0", "0|0|3"},
      {"ARCH 1.2 2 0 0 2", "I", "50|0.0125", "0|0|2"},
      {"RECT_TRIANGULAR 2 3 0.5 0 2", "I", "50|0.0125", "0|0|2"},
      {"DUMMY", "X", "0|0.018", "0|0|1"},
      {"CUSTOM 1.5 Curve1 0 0 2", "?", "0|0.018", "0|0|1"},
  };
  for (const auto& c : cases) {
    // A flap gate adds U to the type. The rows c1 yes and C1 NO show that case doesn't matter in
    // names and that a later NO doesn't take the gate back.
    for (const bool hasGate : {false, true}) {
      const ProgramResult result =
          convert("[CONDUITS]\nC1 A B 50 0.0125 0 0\n[XSECTIONS]\nC1 " + c.xsection +
                  (hasGate ? "\n[LOSSES]\nc1 0 0 0 yes\nC1 0 0 0 NO\n" : "\n"));
      ASSERT_EQ(result.status, 0) << result.output;
      EXPECT_EQ(links(),
                Lines{"C1|" + c.type + (hasGate ? "U" : "") + "|F|T|" + c.lengthAndRoughness +
                      "|-99999|-99999|0|0|||0|" + c.sizes + "|0|0|0|0|C1" + line})
          << c.xsection;
    }
  }
}

// The level is the upstream node's plus the crest's height: A at 10 and 1.5 give 11.5, and a star
// counts as 0, so Pond gives 5. For a section 1 high and 10 wide, the width of a V-notch becomes
// its angle, 2 atan(5) = 157.38 degrees, and that of a side weir 10^0.83 = 6.761.
TEST_F(DrainlayLinks, WeirsTakeTheirLevelFromAnyNode) {
  const std::string nodes =
      "[STORAGE]\nPond 5 3 0 FUNCTIONAL 1000 0 0\n[COORDINATES]\nPond 0 0\n"
      "[XSECTIONS]\nW1 RECT_OPEN 1 10 0 0\n";
  const struct {
    std::string weir;
    std::string type, level, width, coefficient;
  } cases[] = {
      {"A B TRANSVERSE 1.5 3.33", "WR", "11.5", "10", "3.33"},
      {"A B TRANSVERSE 1.5 3.33 YES 0 0 YES * * ; a comment of some words", "WRU", "11.5", "10",
       "3.33"},
      {"Pond B V-NOTCH * 1.4 NO", "WV", "5", "157.38", "0"},
      {"A B TRAPEZOIDAL 0 1.4 NO 0", "WT", "10", "10", "0"},
      {"A B ROADWAY 0 1.4 NO 0 0 YES 8 GRAVEL Curve1", "WR?", "10", "10", "0"},
      {"A B SIDEFLOW 0 1.4 YES", "WRU?", "10", "6.761", "1.4"},
      {"A B LABYRINTH 0 1.4", "W?", "-99999", "0", "0"},
  };
  // Types that end in a question mark have no full counterpart. LABYRINTH is unknown and gets
  // neither a level nor a width.
  for (const auto& c : cases) {
    const ProgramResult result = convert(nodes + "[WEIRS]\nW1 " + c.weir + "\n");
    ASSERT_EQ(result.status, 0) << result.output;
    EXPECT_EQ(links(), Lines{"W1|" + c.type + "|F|F|0|0|" + c.level + "|" + c.level + "|0|0|||0|" +
                             c.width + "|0|1|" + c.coefficient + "|0|0|0|W1" + line})
        << c.weir;
  }
  EXPECT_TRUE(convert(nodes + "[WEIRS]\nW1 A B ROADWAY 0 1.4\n").printed("denoted with [?]"));
}

// The level is A's 10 plus the offset 0.5. The coefficient 0.65 goes into the last of three
// columns for a circle but into the middle one for a rectangle. A BOTTOM orifice refers to two
// tables in matrix_flow instead.
TEST_F(DrainlayLinks, OrificesAreMarkedForTheUser) {
  const struct {
    std::string orifice, xsection;
    std::string values;
  } cases[] = {
      {"SIDE 0.5 0.65 NO 0", "CIRCULAR 0.3", "C?|F|F|0.01|0.01|10.5|-99999|0|0|||0|0|0|1|1|0.65"},
      {"SIDE 0.5 0.65 YES 0", "RECT_CLOSED 1 2",
       "RU?|F|F|0.01|0.01|10.5|-99999|0|0|||0|0|0|1|0.65|1"},
      {"BOTTOM 0 0.6", "CIRCULAR 0.3",
       "M?|F|F|0|0|10|-99999|0|0|matrix_flow\\O1_Q.csv | matrix_flow\\O1_A.csv||0|0|0|1|1|1"},
  };
  for (const auto& c : cases) {
    const ProgramResult result =
        convert("[ORIFICES]\nO1 A B " + c.orifice +
                "\nLost A Nowhere BOTTOM 0 0.6\n[XSECTIONS]\nO1 " + c.xsection + "\n");
    ASSERT_EQ(result.status, 0) << result.output;
    // The orifice Lost ends at a node that isn't on the map. It is reported and left out, and the
    // run goes on with O1.
    EXPECT_TRUE(result.printed("Unable to find coordinates for ds node Nowhere orifice Lost\n"));
    EXPECT_EQ(links(), Lines{"O1|" + c.values + "|0|0|O1" + line}) << c.orifice;
  }
}

// With LINK_OFFSETS ELEVATION the number is the level itself, so 11.5 isn't added to A's 10. A
// star or 0 falls back to the level of the node.
TEST_F(DrainlayLinks, OffsetsCanBeElevations) {
  const struct {
    std::string offset, level;
  } cases[] = {{"11.5", "11.5"}, {"*", "10"}, {"0", "10"}};
  for (const auto& c : cases) {
    const ProgramResult result =
        convert("[OPTIONS]\nLINK_OFFSETS ELEVATION\n[WEIRS]\nW1 A B TRANSVERSE " + c.offset +
                " 1.8\n[XSECTIONS]\nW1 RECT_OPEN 1 2\n");
    ASSERT_EQ(result.status, 0) << result.output;
    EXPECT_TRUE(links()[0].starts_with("W1|WR|F|F|0|0|" + c.level + "|" + c.level + "|"))
        << links()[0];
  }
}

// A conduit gets -99999 at an end that is a junction, and a level at an outfall or storage. Sea
// lies at -1.5, so an offset of 1 gives -0.5 as a depth and 1 as an elevation. Pond gives its own
// 5, as C2 has no offsets.
TEST_F(DrainlayLinks, ConduitsBringTheLevelsOfNodesThatArentJunctions) {
  const std::pair<std::string, std::string> cases[] = {{"DEPTH", "-0.5"}, {"ELEVATION", "1"}};
  for (const auto& [offsets, outlet] : cases) {
    const ProgramResult result = convert(
        "[OPTIONS]\nLINK_OFFSETS " + offsets +
        "\n[OUTFALLS]\nSea -1.5 FREE NO\n[STORAGE]\nPond 5 3 0 FUNCTIONAL 1000 0 0\n"
        "[COORDINATES]\nSea 9 9\nPond 0 9\n[CONDUITS]\nC1 B Sea 9 0.013 0 1\nC2 Pond A 9 0.013\n"
        "[XSECTIONS]\nC1 CIRCULAR 1\nC2 CIRCULAR 1\n");
    ASSERT_EQ(result.status, 0) << result.output;
    EXPECT_TRUE(links()[0].starts_with("C1|C|F|T|9|0.013|-99999|" + outlet + "|")) << links()[0];
    EXPECT_TRUE(links()[1].starts_with("C2|C|F|T|9|0.013|5|-99999|")) << links()[1];
    // These offsets did reach the layer, so the check for lost ones must stay silent.
    EXPECT_FALSE(result.printed("CHECK - Offsets")) << result.output;
  }
}

TEST_F(DrainlayLinks, FollowTheirVertices) {
  // C1 has its vertices spread over the section and in both cases of its name, yet they must join
  // in the order of the file. C2 repeats both of its end nodes and one point between them.
  const ProgramResult result = convert(
      "[CONDUITS]\nC1 A B 50 0.013\nC2 A B 50 0.013\nC3 B A 50 0.013\n"
      "[XSECTIONS]\nC1 CIRCULAR 1 0 0 0 1\nC2 CIRCULAR 1 0 0 0 1\nC3 CIRCULAR 1 0 0 0 1\n"
      "[VERTICES]\nC1 20 5\nc1 40 5\nC2 0 0\nC2 50 9\nC2 50 9\nC2 100 0\nC1 60 5\n");
  // The count is taken before repeated points are dropped: 3 for C1 and 4 for C2.
  EXPECT_TRUE(result.printed("Found 2 links with a total of 7 additional vertices.\n"));
  EXPECT_TRUE(
      result.printed("skip vertex2 for conduit: C2\n"
                     "Please check [VERTICES] and [COORDINATES] block for the following "
                     "vertices: \n"
                     "vertex1:           50.000,           9.000\n"
                     "vertex2:           50.000,           9.000\n"));
  const Lines lines = links();
  ASSERT_EQ(lines.size(), 3U) << result.output;
  EXPECT_TRUE(lines[0].ends_with("|LINESTRING (0 0,20 5,40 5,60 5,100 0)"));
  EXPECT_TRUE(lines[1].ends_with("|LINESTRING (0 0,50 9,100 0)"));
  // C3 has no vertices and runs from B to A, so its line is reversed too.
  EXPECT_TRUE(lines[2].ends_with("|LINESTRING (100 0,0 0)"));
}

// Without links there is no layer for them, but the nodes A and B are still written.
TEST_F(DrainlayLinks, MayBeMissing) {
  ASSERT_EQ(convert("").status, 0);
  EXPECT_FALSE(folder.has("1d_nwk_net.inp.mif"));
  const Lines nodes = featuresOf(folder.path("1d_nwk_net.inp_junctions.mif"));
  ASSERT_EQ(nodes.size(), 2U);
  EXPECT_TRUE(nodes[0].starts_with("A|Node|"));
}

TEST_F(DrainlayLinks, NeedOnlyTheirOwnNodesOnTheMap) {
  // Spare has no coordinates, so O1 cannot be drawn and is left out along with it. Old is used by
  // no link and does no harm either.
  const ProgramResult result =
      convert(pipe + "[JUNCTIONS]\nSpare 3\nOld 4\n[ORIFICES]\nO1 A Spare SIDE 0 0.6\n");
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(
      result.printed("\nWARNING - Junctions without coordinates are left out: Spare, Old\n"))
      << result.output;
  EXPECT_EQ(links().size(), 1U);
  EXPECT_EQ(featuresOf(folder.path("1d_nwk_net.inp_junctions.mif")).size(), 2U);
}

// Offsets count if they lift a conduit off its node. As elevations, 10 and 8.5 put C1 half a unit
// above B at 8, while 10 and 8 fit both nodes. An arch counts as sized by its third number alone,
// as in C4. A transect needs points, so T2 is listed like the missing T9. For losses, C1 and C3
// have coefficients above 0, while C2 has just a gate.
TEST_F(DrainlayLinks, AreCheckedForWhatTheModelLacks) {
  const struct {
    std::string sections, message;
  } cases[] = {
      {"[CONDUITS]\nC1 A B 9 0.013 0.8 0\nC2 A B 9 0.013 0 0.000\nC3 A B 9 0.013 * 1\n"
       "[XSECTIONS]\nC1 CIRCULAR 1\nC2 CIRCULAR 1\nC3 CIRCULAR 1\n",
       "\nCHECK - Offsets of conduits are not converted: C1, C3\n"},
      {"[OPTIONS]\nLINK_OFFSETS ELEVATION\n"
       "[CONDUITS]\nC1 A B 9 0.013 10 8.5\nC2 A B 9 0.013 10 8\nC3 A B 9 0.013 * 0\n"
       "[XSECTIONS]\nC1 CIRCULAR 1\nC2 CIRCULAR 1\nC3 CIRCULAR 1\n",
       "\nCHECK - Offsets of conduits are not converted: C1\n"},
      {"[CONDUITS]\nC1 A B 9 0.013\nC2 A B 9 0.013\nC3 A B 9 0.013\nC4 A B 9 0.013\n"
       "[XSECTIONS]\nC1 CIRCULAR 0\nC2 RECT_CLOSED 1 -1\nC3 ARCH -9 -14 0\nC4 ARCH 0 0 1\n",
       "\nWARNING - Cross-sections without a size: C1, C2, C3\n"},
      {"[CONDUITS]\nC1 A B 9 0.013\nC2 A B 9 0.013\nC3 A B 9 0.013\n"
       "[XSECTIONS]\nC1 IRREGULAR T9\nC2 IRREGULAR T1\nC3 IRREGULAR T2\n"
       "[TRANSECTS]\nNC 0.05 0.05 0.03\nX1 T1 2 0 9 0 0 0 0 0 0\nGR 5 0 5 9\n"
       "X1 T2 0 0 9 0 0 0 0 0 0\n",
       "\nWARNING - Transects are missing or have no points: C1, C3\n"},
      {"[CONDUITS]\nC1 A B 9 0.013\nC2 A B 9 0.013\nC3 A B 9 0.013\n"
       "[XSECTIONS]\nC1 CIRCULAR 1\nC2 CIRCULAR 1\nC3 IRREGULAR T1\n"
       "[LOSSES]\nC1 0 0.5 0 NO\nC2 0 0 0.0 YES\nC3 0.2 0 0\n"
       "[TRANSECTS]\nNC 0.05 0.05 0.03\nX1 T1 2 0 9 0 0 0 0 0 0\nGR 5 0 5 9\n",
       "\nCHECK - Coefficients of [LOSSES] are not converted. Conduits that have some: 2\n"
       "\nCHECK - Tables of [TRANSECTS] keep the levels of the file.\n"},
  };
  for (const auto& c : cases) {
    const ProgramResult result = convert(c.sections);
    EXPECT_EQ(result.status, 0);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
  }
}

TEST_F(DrainlayLinks, HaveShortNamesOfTheirOwn) {
  // Short names have at most 12 characters and are unique across links and nodes together. The
  // conduit takes Harbour Stre first, so the junction that would be cut to the same text becomes
  // Harbour St_2. Full names stay in the last column.
  const ProgramResult result = convert(
      "[CONDUITS]\n\"Harbour Street, east\" A B 50 0.013\nHarbour_Street A \"Harbour Street 1\" 9 "
      "0.013\n[JUNCTIONS]\n\"Harbour Street 1\" 5\n[COORDINATES]\n\"Harbour Street 1\" 1 1\n"
      "[XSECTIONS]\n\"Harbour Street, east\" CIRCULAR 1\nHarbour_Street CIRCULAR 1\n");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(links()[0].starts_with("Harbour Stre|C|"));
  EXPECT_TRUE(links()[0].ends_with("|Harbour Street, east" + line));
  EXPECT_TRUE(folder.read("1d_nwk_net.inp.mid").ends_with(",Harbour_Street\n")) << "without quotes";
  EXPECT_EQ(featuresOf(folder.path("1d_nwk_net.inp_junctions.mif")),
            (Lines{"A|Node|F|T|0|0|-99999|10|0|0|||0|0|0|1|0|0|0|0|A|POINT (0 0)",
                   "B|Node|F|T|0|0|-99999|8|0|0|||0|0|0|1|0|0|0|0|B|POINT (100 0)",
                   "Harbour St_2|Node|F|T|0|0|-99999|5|0|0|||0|0|0|1|0|0|0|0|Harbour Street 1|"
                   "POINT (1 1)"}));
}

}  // namespace
}  // namespace vortan::test
