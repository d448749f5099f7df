// Whole runs of facetmill. The surface of most tests: a square of 100 m in two triangles.
#include <gtest/gtest.h>

#include <cmath>

#include "common/text/bytes.h"
#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {
namespace {

const std::string square =
    "TIN\nBEGT\nVERT 4\n"
    "          0.0000          0.0000      1.5000\n"
    "        100.0000          0.0000      2.2500\n"
    "        100.0000        100.0000      3.0000\n"
    "          0.0000        100.0000      4.0000\n"
    "TRI  2\n      1      2      3\n      1      3      4\nENDT\n";

// Of a 12d file, without the line that names the program's path.
std::string withoutComment(std::string text) {
  const std::size_t comment = text.find("//");
  return text.erase(comment, text.find('\n', comment) + 1 - comment);
}

TEST(Facetmill, ConvertsSmsTo12dAndBack) {
  TemporaryFolder folder;
  folder.write("DTM.TIN", square);
  ASSERT_EQ(runIn(folder, "facetmill", {"DTM.TIN", "-12D", "-b"}).status, 0);
  EXPECT_TRUE(folder.read("DTM.TIN.12da")
                  .starts_with("null -99999\n// Created by " + builtProgram("facetmill") +
                               " (Build 2027.0.0) from file DTM.TIN\n"));
  EXPECT_EQ(withoutComment(folder.read("DTM.TIN.12da")), R"(null -99999
model "TIN"

tin {
  name "TIN"

  points {
          0.0000          0.0000      1.5000
        100.0000          0.0000      2.2500
        100.0000        100.0000      3.0000
          0.0000        100.0000      4.0000
  }
  triangles {
      1      3      2
      1      4      3
  }
  colour white
  input {

    preserve_strings true
    remove_bubbles   true
    weed_tin         false
    triangle_data    false
    sort_tin         false
    cell_method      false
    models {

      "From DTM.TIN using facetmill"
    }
  }
}
)");
  ASSERT_EQ(runIn(folder, "facetmill", {"-batch", "-Tin", "-12d", "DTM.TIN.12da"}).status, 0);
  EXPECT_EQ(folder.read("DTM.TIN.12da.tin"), square);
  EXPECT_EQ(folder.names().size(), 3U) << "the first format counts";
}

TEST(Facetmill, ReadsWhatOtherProgramsWrite) {
  const struct {
    std::string name, text;
  } cases[] = {
      {"wrapped.tin",
       "tin from a survey\nBEGT\nTNAM ground\nVERT 4\n0,0,1.5,7\n\n100 0\n2.25\n100 100 3 1\n"
       "0 1d2 4\nMAT 1\nTRI 2\n1 2 3 1\n1 3\n4\nENDT\nBEGT\nVERT 1\nlost\n"},
      {"commented.12da",
       "model \"a\"\nstring 3d {\n data {\n 1 2 3\n }\n}\nTIN { // ground\n  name \"a\"\n"
       "  style {\n    points_shown 1\n  }\n  Points {  // x y z\n\n0 0 1.5\n  // } no end\n"
       "100 0 2.25\n100 100 3 // corner\n0 100 4\n}\n triangles {\n1 3 2\n1 4 3\n }\n}\n"
       "tin {\n points {\n9 9 9\n }\n triangles {\n1 1 1\n }\n}\n"},
      // The first triangle is hidden. Numbers are hexadecimal by default.
      {"hidden.12da",
       "null -999\nsuper_tin {\n tins {\n }\n}\ntin {\n triangles {\n1 1 1\n }\n}\n"
       "full_tin {\n points {\n-0x1.9p+8 -500 null\n0 0 0x1.8p+0\n0x1.9p+6 0x0p+0 0x1.2p+1\n100 "
       "100 3\n0 100 4\n }\n"
       " triangles {\n1 2 3\n2 4 3\n2 5 4\n }\n nulling {\n1 2\n2\n }\n}\n"},
      {"cut.12da",
       "tin {\npoints {\n0 0 1.5\n100 0 2.25\n100 100 3\n0 100 4\n}\ntriangles {\n"
       "1 3 2\n1 4 3"},
  };
  for (const auto& input : cases) {
    TemporaryFolder folder;
    folder.write(input.name, input.text);
    const ProgramResult run = runIn(folder, "facetmill", {"-b", "-sms", input.name});
    const bool isCut = input.name == "cut.12da";
    EXPECT_EQ(run.status, isCut ? 1 : 0) << run.output;
    EXPECT_EQ(folder.read(input.name + ".tin"), square) << input.name;
    EXPECT_EQ(run.printed("\nERROR - The TIN doesn't end before cut.12da does.\n"), isCut);
    EXPECT_EQ(run.printed("\nWARNING - Only the first TIN is converted. Left out: 1\n"),
              input.name == "wrapped.tin" || input.name == "commented.12da");
    if (input.name != "hidden.12da") continue;
    ASSERT_EQ(runIn(folder, "facetmill", {"-b", "-tri", "-mif", input.name}).status, 0);
    EXPECT_EQ(featuresOf(folder.path("hidden.12da_P.mif")),
              (std::vector<std::string>{"2|1|1.5|POINT (0 0)", "4|2|3|POINT (100 100)",
                                        "3|3|2.25|POINT (100 0)", "5|4|4|POINT (0 100)"}))
        << "the first number is that of the input";
  }
}

TEST(Facetmill, KeepsNumbersOfAMillionApart) {
  TemporaryFolder folder;
  std::string text = "TIN\nVERT 1000001\n";
  for (int i = 0; i < 1'000'001; ++i) text += "1 2 3\n";
  folder.write("a.tin", text + "TRI 1\n1000000 1000001 1\n");
  const ProgramResult run = runIn(folder, "facetmill", {"-b", "-12d", "a.tin"});
  EXPECT_TRUE(run.printed("Reading points...\n   10000   20000   30000")) << run.errors;
  EXPECT_NE(folder.read("a.tin.12da").find("\n1000000      1 1000001\n"), std::string::npos);
}

TEST(Facetmill, WritesVerticalMapperTins) {
  TemporaryFolder folder;
  // 200 m wide and 100 m high. No triangle uses the second point.
  folder.write("a.tin",
               "TIN\nVERT 5\n0 0 10\n9 9 99\n0 100 12\n200 0 15\n100 50 20\n"
               "TRI 2\n1 4 3\n3 4 5\n");
  const ProgramResult run = runIn(folder, "facetmill", {"-b", "-vm", "-mif", "a.tin"});
  ASSERT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(run.printed("\nWARNING - Number of unused points = 1\n"));
  const std::string bytes = folder.read("a.tin.tri");
  ASSERT_EQ(bytes.size(), 1024U + 4 * 20 + 4 + 2 * 12);
  const auto real = [&](std::size_t at) {
    return fromBytes<double>(&bytes[at], ByteOrder::little);
  };
  const auto single = [&](std::size_t at) {
    return fromBytes<float>(&bytes[at], ByteOrder::little);
  };
  const auto whole = [&](std::size_t at) {
    return fromBytes<std::int32_t>(&bytes[at], ByteOrder::little);
  };
  EXPECT_EQ(bytes.substr(0, 9), std::string("HGPC2\0\0\0\0", 9));
  const std::vector<double> extents = {real(9),    real(17),   real(25), real(33),
                                       single(41), single(45), real(49), single(57)};
  EXPECT_EQ(extents, (std::vector<double>{0, 200, 0, 100, 10, 20, 1, 10}));
  EXPECT_EQ((std::vector<double>{real(61), real(69), real(77), real(85)}),
            (std::vector<double>{-1, 1, -0.5, 0.5}));
  EXPECT_DOUBLE_EQ(real(109), 2 * std::hypot(200, 100));
  EXPECT_EQ(real(117), 9.999999747378752e-05);
  EXPECT_EQ(bytes.substr(125, 10), std::string("\1\0\4\0\0\0none", 10));
  EXPECT_EQ(bytes.substr(455, 7), std::string("meters\0", 7));
  EXPECT_EQ(bytes.substr(512, 106),
            "CoordSys NonEarth Units \"m\" Bounds (           0.000,           0.000) "
            "(         200.000,         100.000)")
      << "MapInfo wants bounds";
  // In the order of their first use: 1, 3, 4 (an SMS file names the second vertex last), 5.
  std::vector<double> points;
  for (std::size_t at = 1024; at < 1024 + 80; at += 20)
    points.insert(points.end(), {real(at), real(at + 8), single(at + 16)});
  EXPECT_EQ(points, (std::vector<double>{0, 0, 0, 0, 100, 0.2F, 200, 0, 0.5F, 100, 50, 1}));
  std::vector<int> triangles;
  for (std::size_t at = 1104; at < bytes.size(); at += 4) triangles.push_back(whole(at));
  EXPECT_EQ(triangles, (std::vector<int>{3, 1, 2, 0, 1, 3, 2})) << "3: one more than there are";

  EXPECT_EQ(featuresOf(folder.path("a.tin_P.mif")),
            (std::vector<std::string>{"1|1|10|POINT (0 0)", "3|2|12|POINT (0 100)",
                                      "4|3|15|POINT (200 0)", "5|4|20|POINT (100 50)"}));
  EXPECT_EQ(featuresOf(folder.path("a.tin_T.mif")),
            (std::vector<std::string>{"1|POLYGON ((0 0,0 100,200 0,0 0))",
                                      "2|POLYGON ((0 100,100 50,200 0,0 100))"}));

  EXPECT_NE(folder.read("a.tin_T.mif").find("\n          0.0000        100.0000\n"),
            std::string::npos);

  runIn(folder, "cellmorph", {"-b", "-conv-gis", "-out", "b.shp", "a.tin_P.mif"});
  EXPECT_TRUE(folder.has("b_P.shp"));
  EXPECT_FALSE(folder.has("b_P.prj")) << "it has no projection, whatever its bounds";
}

TEST(Facetmill, ReplacesAllOutputsOrNone) {
  TemporaryFolder folder;
  folder.write("a.tin", square);
  folder.write("a.tin.12da", "old");
  folder.write("a.tin_P.mid/notes.txt", "a folder where a file should go");
  EXPECT_EQ(runIn(folder, "facetmill", {"-b", "-12d", "-mif", "a.tin"}).status, 1);
  EXPECT_EQ(folder.read("a.tin.12da"), "old");
  EXPECT_FALSE(folder.has("a.tin_T.mif"));
}

TEST(Facetmill, WritesALevelSurface) {
  TemporaryFolder folder;
  folder.write("a.tin", "TIN\nVERT 3\n0 0 5\n1 0 5\n0 1 5\nTRI 1\n1 2 3\n");
  ASSERT_EQ(runIn(folder, "facetmill", {"-b", "-tri", "a.tin"}).status, 0);
  EXPECT_EQ(fromBytes<float>(&folder.read("a.tin.tri")[1024 + 16]), 0);
}

TEST(Facetmill, TakesTheProjectionFromTheWorkingFolderOrTheInputs) {
  const std::string lines[] = {"CoordSys Earth Projection 8, 116, \"m\", 153, 0, 0.9996, 500000, 0",
                               "CoordSys Earth Projection 1, 104"};
  TemporaryFolder folder;
  std::filesystem::create_directory(folder.path("in"));
  folder.write("in/a.tin", square);
  folder.write("in/header.mif", lines[0] + "\n");
  const auto header = [&] {
    const ProgramResult run = runIn(folder, "facetmill", {"-b", "-sms", "-mif", "in/a.tin"});
    EXPECT_FALSE(run.printed("Press Enter")) << run.output;
    return folder.read("in/a.tin_P.mif");
  };
  EXPECT_NE(header().find("\n" + lines[0] + "\nColumns 2\n  ID Integer\n  Z Float\n"),
            std::string::npos);
  folder.write("Header.mif", lines[1] + "\n");
  EXPECT_NE(header().find("\n" + lines[1] + "\nColumns"), std::string::npos);
  EXPECT_EQ(featuresOf(folder.path("in/a.tin_P.mif")).front(), "1|1.5|POINT (0 0)");

  folder.write("Header.mif", "CoordSys NonEarth Units \"survey ft\" Bounds (0, 0) (9, 9)\n");
  EXPECT_NE(header().find("\nCoordSys NonEarth Units \"survey ft\" Bounds (           0.000,"
                          "           0.000) (         100.000,         100.000)\nColumns"),
            std::string::npos)
      << "the bounds of the template are those of its own objects";

  folder.write("Header.mif", "CoordSys NonEarth Units \"m\" Bounds (x, y) (1, 2)\n");
  EXPECT_TRUE(runIn(folder, "facetmill", {"-b", "-sms", "-mif", "in/a.tin"})
                  .printed("ERROR 0311 - Could not read XY Bounds in MI Projection Line.\n"));
}

TEST(Facetmill, RefusesWhatItCannotConvert) {
  const std::string points = "VERT 3\n0 0 0\n1 0 0\n0 1 0\n";
  const std::string reading = "ERROR - Reading TIN file\n";
  const struct {
    std::vector<std::string> arguments;
    std::string text, message;
  } cases[] = {
      {{"-x", "a.tin"}, square, "ERROR - Incorrect flag specified: \"-x\"\n"},
      {{"-sms", "a.tin", "b.tin"}, square, "ERROR - Can only specify one input file.\n"},
      {{"-mif", "a.tin"}, square, "ERROR - Must specify which format to convert to (see options)."},
      {{"-sms", "a.txt"}, square, "ERROR - Invalid input file extension.\n"},
      {{"-sms"}, square, "ERROR - Invalid input file extension.\n"},
      {{"-sms", "a.tin"}, " TIN\n" + points, "ERROR - .tin file is not a SMS .tin format.\n"},
      {{"-sms", "a.tin"}, "", "ERROR - .tin file is not a SMS .tin format.\n"},
      {{"-sms", "a.tin"}, "TIN\nVERT 99999999999\n0 0 0\n", reading},
      {{"-sms", "a.tin"}, "TIN\n" + points + "TRI x\n", reading},
      {{"-sms", "a.tin"}, "TIN\n" + points + "TRI 1\n1 2 x\n", reading},
      {{"-sms", "a.tin"}, "TIN\n" + points + "TRI 2\n1 2 3\n", reading},
      {{"-sms", "a.tin"}, "TIN\n" + points + points + "TRI 1\n1 2 3\n", reading},
      {{"-sms", "a.tin"}, "TIN\n" + points, reading},
      {{"-sms", "a.tin"}, "TIN\nVERT 3\n0 0 0\n1 0 nan\n0 1 0\nTRI 1\n1 2 3\n", reading},
      {{"-sms", "a.tin"}, "TIN\nVERT 3\n0 0 0\n1,,0\n0 1 0\nTRI 1\n1 2 3\n", reading},
      {{"-sms", "a.12da"}, "model \"a\"\n", reading},
      {{"-sms", "a.12da"},
       "tin {\npoints {\n1 2 3\n4 5\n}\ntriangles {\n1 1 1\n}\n}\n",
       reading + "        The values of point 2 can't be read.\n"},
      {{"-sms", "a.12da"},
       "tin {\npoints {\n1 2 -999\n}\ntriangles {\n1 1 1\n}\n}\n",
       reading + "        The point at 1 2 has no height.\n"},
      {{"-sms", "a.12da"},
       "tin {\npoints {\n1 2 3\n}\ntriangles {\n1 1 1\n}\nnulling {\n2 2\n}\n}\n",
       reading + "        Its nulling has 2 numbers for 1 triangles.\n"},
      {{"-sms", "a.tin"},
       "TIN\n" + points + "TRI 2\n1 2 3\n1 0 2\n",
       "ERROR - Problem with TIN connectivity - Cannot find node in triangle 2\n"},
      {{"-sms", "a.12da"},
       "tin {\npoints {\n1 2 3\n}\ntriangles {\n1 1 2\n}\n}\n",
       "ERROR - Problem with TIN connectivity - Cannot find node in triangle 1\n"},
  };
  for (const auto& refused : cases) {
    TemporaryFolder folder;
    for (const char* name : {"a.tin", "a.12da", "a.txt"}) folder.write(name, refused.text);
    folder.write("a.tin.tin", "precious");
    const ProgramResult run = runIn(folder, "facetmill", refused.arguments);
    EXPECT_EQ(run.status, 1) << refused.text;
    EXPECT_TRUE(run.printed(refused.message)) << run.output;
    EXPECT_EQ(folder.read("a.tin.tin"), "precious");
    EXPECT_EQ(folder.names().size(), 4U);
  }
}

}  // namespace
}  // namespace vortan::test
