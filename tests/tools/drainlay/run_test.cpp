// The command line, the projection, and input files in all their forms.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <random>

#include "tools/drainlay/support.h"

namespace vortan::test {
namespace {

class DrainlayRun : public testing::Test, protected Drainlay {};

// Windows lines, blank ones, tabs, comments; headers indented, cut, with a comment, and twice.
TEST_F(DrainlayRun, ReadsEveryFormOfTheFile) {
  // The header [cond] is enough for the conduits. C3 stands under [TITLE] and must not be read as
  // a conduit, while the second [XSECTIONS] adds to the first. The last row has no line end and
  // still counts.
  const ProgramResult result = convert(
      "  [cond];pipes\r\n\r\n  ; a comment\r\nC1\tA\tB\t50\t0.013;x\r\n\t\r\nC/2 A B 5 0.013\r\n"
      "[XSECTIONS] pipes\r\nC1 CIRCULAR 1\r\n[TITLE]\r\nC3\r\n[XSECTIONS]\r\nC/2 CIRCULAR 1");
  ASSERT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(links()[0].starts_with("C1|C|F|T|50|0.013|"));
  EXPECT_TRUE(links()[1].starts_with("C/2|C|F|T|5|0.013|"));
}

// A row may end too soon, hold text in place of a number, or name something that doesn't exist. A
// comment ends the row for reading, but the message quotes the line whole. GR takes pairs, so
// three numbers leave one without its partner. Missing nodes are gathered into one message, in
// which J9 and j9 count as one. A pump c1 clashes with the conduit C1 although pumps are not
// converted.
TEST_F(DrainlayRun, StopsAtRowsThatLackWhatItNeeds) {
  const struct {
    std::string sections;
    std::string message;
  } cases[] = {
      {"[JUNCTIONS]\nJ1\n",
       "ERROR - Unexpected end of [junction] block line.  Erroneous line is:\nJ1\n"},
      {"[COORDINATES]\nJ1 12 north\n",
       "ERROR - Reading Coordinates line.  Erroneous line is:\nJ1 12 north\n"},
      {"[COORDINATES]\nJ1 12 ; 34\n",
       "ERROR - Unexpected End of Coordinates line.  Erroneous line is:\nJ1 12 ; 34\n"},
      {"[CONDUITS]\nC1 A B 2*5\n",
       "ERROR - Reading [conduits] block line.  Erroneous line is:\nC1 A B 2*5\n"},
      {"[XSECTIONS]\nC1 RECT_CLOSED 1\n",
       "ERROR - Unexpected end of [xsections] block line.  Erroneous line is:\n"},
      {"[WEIRS]\nW1 A B TRANSVERSE 1\n", "\naccepted formats are:\nName Node1 Node2 Type"},
      {"[TRANSECTS]\nX1 T 2 0 0 0 0 0 0 0\nGR 1 2 3\n", "Elev/Station data incomplete. line is:"},
      {"[CONDUITS]\nC1 A B 50 0.013\n", "ERROR - Unable to find XSection data for link: C1\n"},
      {"[CONDUITS]\nC1 A J9 50 0.013\n[WEIRS]\nW1 J8 j9 SIDEFLOW 0 1\n",
       "ERROR - Unable to find coordinates for node J9, J8\n"},
      {pipe + "[PUMPS]\nc1 A B * ON\n", "ERROR - Two links have the name c1\n"},
      {"[OUTFALLS]\nB 7 FREE NO\n", "ERROR - Two nodes have the name B\n"},
      {"[WEIRS]\nW1 J9 B SIDEFLOW 0 1\n[XSECTIONS]\nW1 RECT_OPEN 1 1\n[COORDINATES]\nJ9 5 5\n",
       "ERROR - Unable to find Junction data for weir: W1\n"},
  };
  for (const auto& c : cases) {
    const ProgramResult result = convert(c.sections);
    // The sections are added to the printout, as the status alone wouldn't tell which case failed.
    EXPECT_EQ(result.status, 1) << c.sections;
    EXPECT_TRUE(result.printed(c.message)) << result.output;
  }
}

TEST_F(DrainlayRun, SaysWhatTheUserShouldLookAt) {
  // C1 lacks its number of barrels and gets 1. The section of C9 has no conduit but is still
  // counted among the 4.
  const ProgramResult result = convert(
      "[CONDUITS]\nC1 A B 50 0.013\nC2 A B 50 0.013\nC3 A B 50 0.013\n"
      "[XSECTIONS]\nC1 EGG 1 0 0 0\nC2 EGG 1 0 0 0 1\nC3 GOTHIC 1 0 0 0 1\nC9 CIRCULAR 1\n"
      "[PUMPS]\nP1 A B * ON\n[OUTLETS]\nOL1 A B 0 TABULAR/DEPTH Curve1\n[FISHPONDS]\n[TAGS]\n"
      "[inlet_usage]\n");
  for (const char* text :
       {"\nWARNING - Unrecognised Section Flag: [FISHPONDS]\n",
        "\nWARRNING - Reading [xsections] block line.  Barrels is not defined. Use 1:\nC1 EGG",
        "  Number of conduits: 3\n  Number of weir: 0\n  Number of xsections: 4\n",
        "XSec type: EGG\n\nPress Enter to Continue\n\nWARNING - XSection type not yet supported by "
        "convertor. XSec type: GOTHIC\n\n",
        "CHECK - Pumps and outlets are not converted: P1, OL1\n"})
    EXPECT_TRUE(result.printed(text)) << text << result.output;
  // Sections that are known but not used are passed over without a warning, in small letters too.
  EXPECT_FALSE(result.printed("Flag: [TAGS]") || result.printed("[inlet_usage]"));
}

TEST_F(DrainlayRun, KeepsLongListsShort) {
  std::string sections = pipe + "[PUMPS]\n";
  // Of the 30 pumps the message names 20 and counts the other 10.
  for (int i = 1; i <= 30; ++i) sections += "P" + std::to_string(i) + " A B * ON\n";
  EXPECT_TRUE(convert(sections).printed(", P19, P20 and 10 more\n"));
}

TEST_F(DrainlayRun, WritesIntoTheFolderOfItsInput) {
  folder.write("city/net.inp", "[JUNCTIONS]\nA 10\nB 8\n[COORDINATES]\nA 0 0\nB 100 0\n" + pipe);
  folder.write("city/Projection.prj", "LOCAL_CS[\"Site\",UNIT[\"metre\",1]]\n");
  // Starts the program in the outer folder, so that outputs beside the input differ from outputs
  // in the current folder. The second argument is what the user would type when asked for a file.
  const auto run = [&](const Lines& arguments, std::string_view input = "") {
    return runIn(folder, "drainlay", arguments, input);
  };
  // The name comes without .inp and with a backslash. One network is converted, but the status is
  // 1 because the other input was left over.
  const ProgramResult converted = run({"other.inp", "city\\net"}, "city/net\n");
  EXPECT_EQ(converted.status, 1);
  EXPECT_TRUE(converted.printed(
      "\nERROR - Not all inputs were converted, as a run takes one:\n  other.inp\n"));
  EXPECT_EQ(featuresOf(folder.path("city/1d_nwk_net.inp_L.shp")).size(), 1U);
  EXPECT_EQ(featuresOf(folder.path("city/1d_nwk_net.inp_junctions_P.shp")).size(), 2U);
  EXPECT_TRUE(folder.has("city/1d_nwk_net.inp_L.prj"));

  // No text is typed in these runs, so the question for a file after city/none.inp has to end the
  // run instead of waiting.
  const struct {
    Lines arguments;
    std::string message;
  } refusals[] = {
      {{"-mif", "-shp", "city/net.inp"},
       "ERROR - Both mif and shp outputs specified, please use only one."},
      {{"-mif", "city/net.inp"},
       "ERROR - A Header.mif or Projection.mif file does not exist in folder."},
      {{"-tab", "city/net.inp"}, "ERROR - Unknown option: -tab"},
      {{"city/none.inp"}, "Please enter the .inp file -> "},
      {{"full/arch.inp"}, "ERROR 0005 - Could not make the output folder for xs files.\n"},
  };
  folder.write("full/arch.inp",
               "[JUNCTIONS]\nA 10\nB 8\n[COORDINATES]\nA 0 0\nB 100 0\n"
               "[CONDUITS]\nC1 A B 50 0.013\n[XSECTIONS]\nC1 ARCH 3 4 0\n");
  // A plain file of that name stands where the folder for the arch's tables should be made.
  folder.write("full/xs", "a file");
  for (const auto& c : refusals) {
    const ProgramResult result = run(c.arguments);
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(result.printed(c.message)) << result.output;
  }
}

TEST_F(DrainlayRun, ReplacesAllOutputsOrNone) {
  ASSERT_EQ(convert(pipe).status, 0);
  // The text starts with a row that continues the coordinates written before it. J9 is thus on the
  // map but has no junction data, which shows up only when the orifice is converted.
  const ProgramResult result =
      convert("J9 50 0\n[ORIFICES]\nO1 A J9 BOTTOM 0 0.65\n[XSECTIONS]\nO1 CIRCULAR 1\n");
  EXPECT_TRUE(result.printed("ERROR - Unable to find Downstream Junction data for Orifice: O1\n"));
  EXPECT_TRUE(links()[0].starts_with("C1|"));
  // The layers of the first run are still there, and nothing of the failed one is, such as a
  // folder for the orifice's tables.
  EXPECT_EQ(folder.names(),
            (Lines{"1d_nwk_net.inp.mid", "1d_nwk_net.inp.mif", "1d_nwk_net.inp_junctions.mid",
                   "1d_nwk_net.inp_junctions.mif", "Header.mif", "net.inp"}));
}

// The texts lack links, nodes or the place of a node. The run must refuse them and leave the
// layers of the earlier conversion alone.
TEST_F(DrainlayRun, RefusesFilesWithoutANetwork) {
  ASSERT_EQ(convert(pipe).status, 0);
  const Lines names = folder.names();
  for (const char* text :
       {"", "hello\n", "[TITLE]\nTest\n", "[CONDUITS]\n[JUNCTIONS]\n", "[JUNCTIONS]\nA 10\n"}) {
    folder.write("net.inp", text);
    const ProgramResult result = runIn(folder, "drainlay", {"-mif", "net.inp"});
    EXPECT_EQ(result.status, 1) << text;
    EXPECT_TRUE(result.printed("ERROR - No network found in net.inp\n")) << result.output;
    EXPECT_EQ(links().size(), 1U);
    EXPECT_EQ(folder.names(), names);
  }
}

// Cut off and with a few bytes changed, a file does no more than end the run.
TEST_F(DrainlayRun, SurvivesDamagedFiles) {
  std::ifstream file(exampleFile("harbour.inp"));
  const std::string whole(std::istreambuf_iterator<char>(file), {});
  // A file that couldn't be opened would give an empty text, and the remainders below would then
  // divide by zero.
  ASSERT_GT(whole.size(), 1000U);
  std::minstd_rand random(3);
  for (int i = 0; i < 20; ++i) {
    std::string damaged = whole;
    // Changes 0 to 3 bytes, so that in one round out of four the length alone differs.
    for (int k = 0; k < i % 4; ++k)
      damaged[random() % damaged.size()] = static_cast<char>(random());
    // The new length lies between a quarter and just under five quarters of the old one. For 1000
    // bytes that is 250 to 1249, and resize fills what goes beyond the end with zero bytes.
    damaged.resize(damaged.size() / 4 + random() % damaged.size());
    folder.write("net.inp", damaged);
    EXPECT_LE(runIn(folder, "drainlay", {"net.inp"}).status, 1) << damaged;
  }
}

}  // namespace
}  // namespace vortan::test
