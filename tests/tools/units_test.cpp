// A study in longitude and latitude gives what it gives in metres: small cases of the tools that
// work with lengths run twice, the second time with all lengths divided by 100,000. Layers say then
// that they are in degrees.
#include <gtest/gtest.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "support/program.h"
#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using Texts = std::vector<std::string>;

// Divides the lengths of the second run. inUnitsOf also compares its unit with this constant to
// know when to swap the coordinate system, so pass the constant itself and not a computed value.
constexpr double degree = 1e5;  // in metres

struct Study {
  std::string name;
  std::vector<std::pair<std::string, std::string>> files;  // lengths stand in brackets: "<12.5>"
  // The program comes first and its arguments follow. Brackets are replaced here as well:
  // "-lpmd<8>" is passed as "-lpmd8" and then as "-lpmd8e-05".
  Texts command;
  // Files read back from both folders after the runs and compared word by word.
  Texts outputs;
};

// The first text has to match, character for character, the CoordSys that layer() writes.
// Otherwise the degree run would keep a header that says metres.
constexpr std::string_view ofMetres = "NonEarth Units \"m\"", ofDegrees = "Earth Projection 1, 104";

// Swaps the first metre header if the unit is a degree, then puts each bracketed number divided by
// the unit in place of its brackets. With a unit of 1 the text only loses its brackets, so the
// metre run has to pass through here too.
std::string inUnitsOf(double unit, std::string_view text) {
  std::string result;
  // What stands before the header is copied as it is, so a bracket there would stay in the text.
  // Layers have their lengths after the header.
  if (const std::size_t at = text.find(ofMetres); unit == degree && at != text.npos) {
    result.append(text.substr(0, at)).append(ofDegrees);
    text.remove_prefix(at + ofMetres.size());
  }
  // The text shrinks from the front, so each search finds the next bracket. Every '<' needs a
  // number and a '>' after it: stod throws without a number, and the loop moves on only past a
  // '>'. Texts that use '<' for anything else can't go through here.
  for (std::size_t open; (open = text.find('<')) != text.npos;) {
    const std::size_t close = text.find('>', open);
    char number[40];
    // Thirteen significant digits keep the millimetres of at() after the division: 1500012.345
    // becomes 15.00012345. Small lengths come out with an exponent, <4> as 4e-05.
    std::snprintf(number, sizeof number, "%.13g",
                  std::stod(std::string(text.substr(open + 1, close - open - 1))) / unit);
    result.append(text.substr(0, open)).append(number);
    text.remove_prefix(close + 1);
  }
  return result.append(text);
}

// The offsets put the places at about 15 and 30 degrees after the division, within the range of
// longitude and latitude. at(12, 52) ends as "15.00012 30.00052".
std::string at(double x, double y) {
  char text[80];
  std::snprintf(text, sizeof text, "<%.3f> <%.3f>", 1500000 + x, 3000000 + y);
  return text;
}
std::string points(const std::vector<std::pair<double, double>>& places) {
  std::string text;
  for (const auto& [x, y] : places) text += at(x, y) + "\n";
  return text;
}
std::string line(const std::vector<std::pair<double, double>>& places) {
  return "Pline " + std::to_string(places.size()) + "\n" + points(places);
}

// Columns without a type are numbers.
std::string layer(const Texts& columns, const std::string& objects) {
  // The number of columns is taken from the list, so the header can't disagree with the lines
  // under it.
  std::string text = "Version 300\nDelimiter \",\"\nCoordSys NonEarth Units \"m\"\nColumns " +
                     std::to_string(columns.size()) + "\n";
  // A space in the column marks a type that is already there: "Name Char(20)" stays, "Z" becomes
  // "Z Float".
  for (const std::string& column : columns)
    text += "  " + column + (column.find(' ') == column.npos ? " Float\n" : "\n");
  return text + "Data\n\n" + objects;
}

// A square grid with its lower left corner at (3, 4) in the places of at(). Values run from lowest
// to lowest + 16 without an even slope; for i = 5, 25 % 17 adds 8.
std::string grid(int cells, int size, int lowest) {
  std::string text = "ncols " + std::to_string(cells) + "\nnrows " + std::to_string(cells) +
                     "\nxllcorner <1500003>\nyllcorner <3000004>\ncellsize <" +
                     std::to_string(size) + ">\nNODATA_value -999\n";
  for (int i = 0; i < cells * cells; ++i)
    text += std::to_string(lowest + i * i % 17) + (i % cells == cells - 1 ? '\n' : ' ');
  return text;
}

// Spans 3 to 103 by 4 to 104, which holds the whole creek, with values from 3 to 19. The finer
// study's h.asc spans the same square and starts at 20, so it is above this ground everywhere.
const std::string dem = grid(10, 10, 3);
// Rows of the .mid files give their values in this order: 0,<9>,<4>,"max" is Z, dZ, Width and
// Options.
const Texts named = {"Name Char(20)"}, levels = {"Level", "Name Char(20)"},
            breaklines = {"Z", "dZ", "Width", "Options Char(20)"};
const std::vector<std::pair<double, double>> creek = {{12, 52}, {38, 49}, {61, 57}, {88, 51}};

// Quadrilaterals of 50 m. Levels change fast, so that a wrong triangle shows.
const std::string mesh = "MESH2D\nE4Q 1 1 2 5 4 1\nE4Q 2 2 3 6 5 1\nND 1 " + at(0, 0) +
                         " 1\nND 2 " + at(50, 0) + " 1\nND 3 " + at(100, 0) + " 1\nND 4 " +
                         at(0, 50) + " 1\nND 5 " + at(50, 50) + " 1\nND 6 " + at(100, 50) + " 1\n";
// One value for each of the six nodes. In node order the first quadrilateral has 2, 6, 2, 6 around
// it, so its centre is 2 if split along one diagonal and 6 along the other.
const std::string meshLevels = datFile({{1, {2, 6, 2, 6, 2, 6}}}, "", false, 6, 2);
// Twelve numbers, two for each of the six nodes.
const std::string meshVectors =
    datFile({{1, {1, 0, 0, 1, 1, 1, 2, 0, 0, 2, 2, 2}}}, "", true, 6, 2);

// Each entry becomes one test. Numbers without brackets, such as levels and roughness, are the
// same in both runs, so a new length has to get brackets or the degree run reads it as degrees.
// The files may include some that the command doesn't name, such as n.2dm beside n_h.dat. In
// CrossSections the lines meet the creek at a vertex, between two vertices, and with a vertex of
// their own.
const Study studies[] = {
    {"LongProfiles",
     {{"dem.asc", dem}, {"l.mif", layer(named, line(creek))}, {"l.mid", "\"creek\"\n"}},
     {"cellmorph", "-b", "-lp", "l.mif", "-lpmd<8>", "-cpsd<20>", "dem.asc"},
     {"l_creek.csv"}},
    {"Breaklines",
     {{"dem.asc", dem},
      {"l.mif", layer(breaklines, line(creek))},
      {"l.mid", "0,<9>,<4>,\"max\"\n"}},
     {"cellmorph", "-b", "-brkline", "l.mif", "dem.asc"},
     {"l_brkline.mid", "l_brkline.mif"}},
    {"StripsAlongBreaklines",
     {{"l.mif", layer(breaklines, line(creek))},
      {"l.mid", "0,0,<4>,\"\"\n"},
      {"p.mif", layer(breaklines, "Point " + at(88, 51) + "\nPoint " + at(38, 49) + "\nPoint " +
                                      at(12, 52) + "\n")},
      {"p.mid", "1,0,0,\"\"\n5,0,<6>,\"\"\n9,0,0,\"\"\n"}},
     {"cellmorph", "-b", "-linetopolygon", "l.mif", "p.mif"},
     {"l_tin.mid", "l_tin.mif"}},
    {"CrossSections",
     {{"dem.asc", dem},
      {"br.mif", layer({"N Char(9)", "R", "U Char(1)", "F"}, line(creek))},
      {"br.mid", "\"creek\",0.03,\"T\",0\n"},
      {"xs.mif", layer({"S Char(9)", "D", "P Char(1)", "E Char(1)", "M Char(9)", "B Char(9)", "W"},
                       line({{38, 20}, {38, 80}}) + line({{40, 20}, {40, 80}}) +
                           line({{61, 20}, {61, 57}, {63, 80}}))},
      {"xs.mid", "a,0,T,T,,,0\nb,<7>,T,T,,,0\nc,0,T,T,,,0\n"}},
     {"cellmorph", "-b", "-xs", "xs.mif", "-branch", "br.mif", "dem.asc"},
     {"a.csv", "b.csv", "c.csv", "1d_xsxs.mid", "1d_nwkbr.mif"}},
    {"ChannelControlFile",
     {{"dem.asc", dem},
      {"br.mif", layer({"N Char(9)", "R", "U Char(1)", "F"}, line(creek))},
      {"br.mid", "\"creek\",0.03,\"T\",0\n"},
      {"xs.mif", layer({"S Char(9)", "D", "P Char(1)", "E Char(1)", "M Char(9)", "B Char(9)", "W"},
                       line({{40, 20}, {40, 80}}))},
      {"xs.mid", "a,0,T,T,,,0\n"},
      {"r.egc",
       "Read GIS Branch == br.mif\nRead GIS XS == xs.mif\nSet XS dx == <9>\n"
       "Read Grid Z == dem.asc\n"}},
     {"cellmorph", "-b", "-egc", "r.egc"},
     {"a.csv", "1d_nwkbr.mif"}},
    {"NodalAreas",
     {{"dem.asc", dem},
      {"r.mif",
       layer({"T Char(9)", "A", "B", "C", "D", "E", "F", "G", "H", "I", "J", "K"},
             "Region 1\n5\n" + points({{15, 15}, {75, 15}, {75, 65}, {15, 65}, {15, 15}}))},
      {"r.mid", "\"basin.csv\",0,0,0,0,0,0,0,0,0,0,0\n"}},
     {"cellmorph", "-b", "-na", "r.mif", "dem.asc"},
     {"basin.csv"}},
    {"LevelsOnFinerGround",
     {{"dem.asc", dem}, {"h.asc", grid(5, 20, 20)}},
     {"cellmorph", "-b", "-remap", "-bd<30>", "-wl", "h.asc", "-dem", "dem.asc"},
     {"h_remap_h.asc"}},
    {"Rain",
     {{"g.mif",
       layer({"N Char(9)", "A", "B"}, "Point " + at(5, 5) + "\nPoint " + at(70, 60) + "\n")},
      {"g.mid", "n,1,1\nn,2,1\n"},
      {"n.csv", "t,d\n0,0\n1,5\n"},
      {"r.txt",
       "RF Interpolation Method == IDW\nRead GIS RF Points == g.mif\n"
       "Rainfall Hyetograph n == n.csv\nRF Grid Origin == <1500000>, <3000000>\n"
       "RF Grid Cell Size == <10>\nRF Grid Size (X,Y) == <80>, <60>\n"}},
     {"cellmorph", "-b", "-rf", "r.txt"},
     {"r_t1..asc"}},
    {"Classes",
     {{"dem.asc", dem}, {"c.csv", "limit,name\n9,low\n15,high\n"}},
     {"cellmorph", "-b", "-classify", "c.csv", "-grc", "-out", "o.asc", "dem.asc"},
     {"o.asc"}},
    {"Gauges",
     {{"n.2dm", mesh},
      {"n_h.dat", meshLevels},
      {"q.mif", layer(levels, "Point " + at(10, 40) + "\nPoint " + at(30, 11) + "\nPoint " +
                                  at(49, 27) + "\nPoint " + at(80, 45) + "\n")},
      {"q.mid", "1,a\n1,b\n1,c\n1,d\n"}},
     {"resultcast", "-b", "-cp", "q.mif", "n_h.dat"},
     {"q_n_h_1..mid"}},
    {"ProfilesOfResults",
     {{"n.2dm", mesh},
      {"n_h.dat", meshLevels},
      {"q.mif", layer(levels, "Point " + at(30, 11) + "\n")},
      {"q.mid", "1,a\n"},
      {"l.mif", layer(named, line({{7, 12}, {44, 13}, {93, 47}}))},
      {"l.mid", "\"creek\"\n"}},
     {"resultcast", "-b", "-cp", "q.mif", "-cpsd<20>", "-lpmd<30>", "-lp", "l.mif", "n_h.dat"},
     {"l_n_h_1._creek.csv", "l_n_h_1..mid", "l_n_h_1..mif"}},
    {"GridsOfResults",
     {{"n.2dm", mesh}, {"n_h.dat", meshLevels}},
     {"resultcast", "-b", "-asc", "-sgs", "-grid<7>", "n_h.dat"},
     {"n_h_t1.0000.asc"}},
    {"Arrows",
     {{"n.2dm", mesh}, {"n_V.dat", meshVectors}},
     {"resultcast", "-b", "-mif", "-vector", "-sf<9>", "n_V.dat"},
     {"n_V_t1.0000.mif"}},
    {"StringsAsCrossSections",
     {{"s.12da", "null -999\nmodel \"m\"\nstring super {\n  name \"a\"\n  data_3d {\n" +
                     at(12, 52) + " 5\n" + at(38, 49) + " 4\n" + at(61, 57) + " 6\n  }\n}\n"}},
     {"stringlay", "-b", "-mif", "-xs", "s.12da"},
     {"a.csv"}},
    {"HeightsOfStrings",
     {{"l.mif", layer({"Z"}, line(creek) + "Point " + at(12, 52) + "\nPoint " + at(61, 57) +
                                 "\nPoint " + at(88, 51) + "\n")},
      {"l.mid", "0\n1\n5\n9\n"}},
     {"stringlay", "-b", "-zln", "l.mif"},
     {"l.12da"}},
    {"Surfaces",
     {{"t.tin", "TIN\nBEGT\nVERT 4\n" + at(0, 0) + " 1\n" + at(5, 1) + " 2\n" + at(4, 6) + " 3\n" +
                    at(900, 7) + " 4\nTRI 2\n1 2 3\n2 4 3\nENDT\n"}},
     {"facetmill", "-b", "-12d", "t.tin"},
     {"t.tin.12da"}},
    {"SurveyedSections",
     {{"Header.mif", layer({}, "")},
      {"c.sdf",
       "BEGIN CROSS-SECTIONS:\nCROSS-SECTION:\nSTREAM ID:C\nREACH ID:R\nSTATION:1\n"
       "LEVEE POSITIONS:\na, 0.08, 9\nSURFACE LINE:\n" +
           at(12, 52) + " 5\n" + at(38, 49) + " 4\n" + at(61, 57) +
           " 6\nEND:\nEND CROSS-SECTIONS:\n"}},
     {"reachlay", "-mif", "c.sdf"},
     {"C_R_1.csv", "c_levee_pts.mif"}}};

// Splits at spaces, commas, quotes and line ends. Runs of these count as one, so empty fields
// vanish: "a,,b" gives a and b. A separator at the end leaves one empty word.
Texts wordsOf(std::string_view text) {
  // The coordinate systems differ by design and have different numbers of words, so a layer is
  // compared from its columns on.
  if (text.starts_with("Version")) text.remove_prefix(text.find("Columns"));
  Texts words{""};
  for (const char c : text) {
    if (std::string_view(" ,\r\n\"").find(c) == std::string_view::npos)
      words.back() += c;
    else if (!words.back().empty())
      words.emplace_back();
  }
  return words;
}

// Equal texts and numbers, and equal lengths and areas in both units. Files round them.
bool isSame(const std::string& inMetres, const std::string& inDegrees) {
  // Settles names and numbers that don't depend on the unit.
  if (inMetres == inDegrees) return true;
  char *endOfA, *endOfB;
  // The ends tell whether the whole word was a number; "12a" is not, and then only equal text
  // passes.
  const double a = std::strtod(inMetres.c_str(), &endOfA),
               b = std::strtod(inDegrees.c_str(), &endOfB);
  // The kind of number isn't known, so any of three readings will do: a plain number, a length or
  // an area. 3000 square metres match 3e-07, as 3e-07 * 1e10 is 3000. For lengths 0.06 m allows
  // for degrees rounded to six decimals, which are off by up to 0.05 m.
  return *endOfA == 0 && *endOfB == 0 &&
         (std::abs(a - b) < 0.0015 || std::abs(a - b * degree) < 0.06 ||
          std::abs(a - b * degree * degree) < 0.06);
}

class Units : public testing::TestWithParam<Study> {};

TEST_P(Units, GiveTheSame) {
  const Study& study = GetParam();
  // Two folders, because both runs write files of the same names. They have to last until the
  // outputs are compared below.
  const TemporaryFolder metres, degrees;
  for (const auto& [folder, unit] : {std::pair(&metres, 1.0), {&degrees, degree}}) {
    for (const auto& [name, text] : study.files) folder->write(name, inUnitsOf(unit, text));
    Texts arguments;
    for (const std::string& argument : study.command)
      arguments.push_back(inUnitsOf(unit, argument));
    const ProgramResult result =
        runIn(*folder, arguments[0], {arguments.begin() + 1, arguments.end()});
    // A failed run ends the test here and shows what the program printed, before its outputs are
    // looked at.
    ASSERT_EQ(result.status, 0) << result.output;
  }
  for (const std::string& name : study.outputs) {
    const std::string a = metres.read(name), b = degrees.read(name);
    const Texts inMetres = wordsOf(a), inDegrees = wordsOf(b);
    // Two outputs that are both almost empty would be equal and prove nothing.
    ASSERT_GT(inMetres.size(), 4U) << name;
    // Has to come before the loop, which uses one index for both lists.
    ASSERT_EQ(inMetres.size(), inDegrees.size()) << name << "\n" << a << b;
    for (std::size_t i = 0; i < inMetres.size(); ++i)
      ASSERT_TRUE(isSame(inMetres[i], inDegrees[i]))
          << name << ": " << inMetres[i] << " and " << inDegrees[i] << "\n"
          << a << b;
  }
}

// GoogleTest takes the study's name into the test's name, so names have to be unique and made of
// letters and digits only.
INSTANTIATE_TEST_SUITE_P(Studies, Units, testing::ValuesIn(studies),
                         [](const auto& study) { return study.param.name; });

}  // namespace
}  // namespace vortan::test
