/*
 * Exercises reading and writing of GIS layers in MapInfo, shapefile and GeoPackage form, from
 * opening a handle through header and objects to closing it. Code that may end the run goes
 * through session(), which hands back exit status and output, so the test itself goes on after an
 * exit or an error. Handles, settings and message counts are shared by the whole process, which is
 * why the tests that stay in one process reset them. Layers are written into a temporary folder
 * and opened there by their bare names.
 */
#include "common/gis/layer.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"
#include "common/gis/features.h"
#include "common/gis/formats.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "library/gis/mi.h"
#include "support/layers.h"

namespace vortan::test {
namespace {

void start() {
  ENTEX_INIT();
  entexRegistry().noConsoleMode = true;
}

// Reads a layer to its end.
void readAll(const std::string& name) {
  start();
  // The handle can't be const, because closing the layer sets it to 0.
  int layer = gisOpenLayer(name, LayerMode::input);
  gisReadHeader(layer);
  GIS_OBJECT_TYPE object;
  GisRecord record;
  while (gisNextObject(layer, object, record)) {
  }
  gisCloseLayer(layer);
}

// One integer field, so the records written after it carry a single value.
void writeHeader(int layer) { gisWriteHeader(layer, {.fields = {{"ID", GisFieldType::integer}}}); }

// One feature for each kind of object, with IDs that count from 1. A record that slips to the
// neighbouring object is then seen by its number.
const std::vector<Feature> kinds = {{"Point 1 2", "1,\"a\""},
                                    {"Multipoint 2\n1 2\n3 4", "2,\"b\""},
                                    {"Pline Multiple 2\n 2\n0 0\n1 1\n 2\n5 5\n6 6", "3,\"c\""},
                                    {region("0 0,0 9,9 9") + "\n    Center 2 3", "4,\"d\""},
                                    {"none", "5,\"e\""}};

}  // namespace

TEST(GisLayer, HandlesAreReused) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    start();
    int first = gisOpenLayer("a.mif", LayerMode::output);
    int second = gisOpenLayer("b.shp", LayerMode::output, "pl");
    writeHeader(first);
    writeHeader(second);
    EXPECT_EQ(gisLayerFormat(second), GisFormat::shapefile);
    // Closing gives handle 1 free while layer 2 stays open. The old number has no format until the
    // next opening takes it again.
    gisCloseLayer(first);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(gisLayerFormat(1), GisFormat::none);
    int third = gisOpenLayer("c.mif", LayerMode::output);
    // Failed expectations inside the session don't reach the test outside, so they are turned into
    // the exit status. The 7 can't be mistaken for the 0 of a normal end or the 1 of an error.
    std::exit(::testing::Test::HasFailure() || second != 2 || third != 1 ? 1 : 7);
  });
  EXPECT_EQ(result.status, 7) << result.output;
}

TEST(GisLayer, SaysWhatIsWrong) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "points", {"ID Integer", "Name Char(9)"}, {kinds[0]});
  writeMapInfoLayer(folder, "fid", {"fid Integer", "Name Char(9)"}, {kinds[0]});
  // A region of three points, which is fewer than the reader accepts.
  writeMapInfoLayer(folder, "short", {"ID Integer", "Name Char(9)"},
                    {{"Region 1\n3\n1 1\n2 2\n1 1", "1"}});
  writeMapInfoLayer(folder, "collection", {"ID Integer"}, {{"Collection 2", "1"}});
  // The header of the object promises three points and one follows, so the file ends inside the
  // object.
  writeMapInfoLayer(folder, "cut", {"ID Integer"}, {{"Pline 3\n1 1", "1"}});
  writeMapInfoLayer(folder, "count", {"ID Integer"}, {{"Pline\n1\n1 1", "1"}});
  writeMapInfoLayer(folder, "long", {"ID Integer"}, {{region("0 0,0 9,9 9"), "1"}});
  const struct {
    const char* message;
    std::function<void()> run;
  } cases[] = {
      {"ERROR 0252 - .tab is not a supported GIS file format.", [] { readAll("points.tab"); }},
      {"ERROR 0252 - .csv is not a supported GIS file format.", [] { readAll("points.csv"); }},
      {"ERROR 0631 - no extension on input file: points", [] { readAll("points"); }},
      {"ERROR 0630 NetCDF databases are not yet supported for vector inputs",
       [] { readAll("points.nc >> depth"); }},
      {"ERROR 0248 - encountered \"fid\" as first field name", [] { readAll("fid.mif"); }},
      {"ERROR 0318 - Less than 5 points for Region object", [] { readAll("short.mif"); }},
      {"ERROR 0303 - MIF \"Collection\" objects not supported.", [] { readAll("collection.mif"); }},
      {"ERROR 0309 - Unexpected end of .mif file encountered.", [] { readAll("cut.mif"); }},
      {"ERROR 0309 - Unexpected end of .mif file encountered.", [] { readAll("count.mif"); }},
      {"             Requested       5        Limit       4",
       [] {
         start();
         const int layer = gisOpenLayer("long.mif", LayerMode::input);
         gisReadHeader(layer);
         GIS_OBJECT_TYPE object;
         GisRecord record;
         gisNextObject(layer, object, record);
         gisCheckNodeLimit(object, 5);
         // The limit itself is still allowed: with 5 nodes the call before passes, and this one
         // ends the run. Had the first call failed, the message would name 5 as the limit.
         gisCheckNodeLimit(object, 4);
       }},
      {"ERROR 0439 - Writing .shp file object coordinates.",
       [] {
         start();
         const int layer = gisOpenLayer("lines.shp", LayerMode::output, "L");
         writeHeader(layer);
         GIS_OBJECT_TYPE object;
         // The layer was opened for lines only, so a point has no file to go to.
         object.kind = GisKind::point;
         object.points = {{1, 2}};
         gisWriteObject(layer, object, {1});
       }},
      {"ERROR 0251 - Cannot have more than 100 GIS layers open at once.",
       [] {
         start();
         // The layers stay open, so the 101st opening is the first one over the limit.
         for (int i = 0; i < 101; ++i) gisOpenLayer("a.shp", LayerMode::output);
       }},
  };
  for (const auto& row : cases) {
    // Each case gets a session of its own, since the expected error ends the run.
    const ProgramResult result = session(folder, row.run);
    EXPECT_EQ(result.status, 1) << row.message;
    EXPECT_TRUE(result.printed(row.message)) << row.message << "\n" << result.output;
  }
}

TEST(GisLayer, FailedRunsLeaveEarlierOutputsAlone) {
  const TemporaryFolder folder;
  // A shapefile opened with the letter P is written as a_P.shp, so this is the name that the run
  // below would replace.
  folder.write("a_P.shp", "earlier");
  const ProgramResult result = session(folder, [] {
    start();
    writeHeader(gisOpenLayer("a.shp", LayerMode::output, "P"));
    // The run fails after the header is written. Output that went straight to the final name would
    // already have destroyed the earlier content, and a leftover .dbf or .shx would show in the
    // list of names.
    failRun();
  });
  EXPECT_EQ(result.status, 1);
  EXPECT_EQ(folder.names(), std::vector<std::string>{"a_P.shp"});
  EXPECT_EQ(folder.read("a_P.shp"), "earlier");
}

TEST(GisLayer, TakesAllFilesOfTheLayerThatTheUserNames) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer"}, {{"Point 1 2", "7"}});
  convertLayer(folder.path("a.mif"), folder.path("a.shp"));
  // The first name doesn't exist in the folder, and the second is the answer given when the
  // program asks for the file. Companions such as .mid or .dbf must then be looked for under the
  // new name too, as reading a point needs them.
  const std::pair<std::string, std::string> cases[] = {{"x.mif", "a.mif"}, {"x.shp", "a.shp"}};
  for (const auto& [name, answer] : cases) {
    const ProgramResult result = session(
        folder, [&] { printLine("[", FeatureReader(name).next("P") ? "found" : "", "]"); },
        answer + "\n");
    EXPECT_TRUE(result.printed("[found]")) << result.output;
  }
}

TEST(GisLayer, LeavesNothingOfItselfOnAFullDisk) {
  for (const char* name : {"a.shp", "a.mif", "a.gpkg"}) {
    const TemporaryFolder folder;
    const ProgramResult result = session(folder, [name] {
      // The limit on the size of a file plays the full disk. It is set inside the session so that
      // it doesn't bind the test program. In a .shp file 20,000 points of 28 bytes need 560,000
      // bytes, well over the 200,000 allowed.
      const rlimit smallDisk{200'000, 200'000};
      setrlimit(RLIMIT_FSIZE, &smallDisk);
      const int layer = gisOpenLayer(name, LayerMode::output, "P");
      writeHeader(layer);
      for (std::int64_t i = 0; i < 20'000; ++i)
        gisWriteObject(layer, {.kind = GisKind::point, .points = {{1, 2}}}, {i});
      // Data may still be in buffers here, so the failure can come as late as this call. The
      // closing message must not appear in that case.
      finishRun(true, "\nFinished.");
    });
    EXPECT_EQ(result.status, 1) << name;
    EXPECT_TRUE(result.printed("ERROR"));
    EXPECT_FALSE(result.printed("Finished.")) << result.output;
    // Nothing may remain, neither a partial layer nor a temporary file.
    EXPECT_EQ(folder.names(), std::vector<std::string>{}) << name;
  }
}

TEST(GisLayer, IsWholeWhenARunEndsWithoutClosingIt) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    for (const char* name : {"a.shp", "a.mif", "a.gpkg"}) {
      const int layer = gisOpenLayer(name, LayerMode::output, "P");
      writeHeader(layer);
      gisWriteObject(layer, {.kind = GisKind::point, .points = {{1, 2}}}, {std::int64_t{3}});
    }
    // No layer was closed, so ending the run has to complete all three. Each is read back below
    // and must hold its one point.
    finishRun(true, "\nFinished.");
  });
  EXPECT_EQ(result.status, 0) << result.output;
  EXPECT_TRUE(result.output.ends_with("\nFinished.\n"));
  // Only the shapefile gets the letter in its name; the other two keep the name they were opened
  // with.
  for (const char* name : {"a_P.shp", "a.mif", "a.gpkg"})
    EXPECT_EQ(featuresOf(folder.path(name)).size(), 1u) << name;
}

TEST(GisLayer, RecordsStayWithTheirObjects) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer", "Name Char(9)"}, kinds);
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv-gis", "-gpkg", "a.mif"}).status, 0);
  const ProgramResult result = session(folder, [] {
    start();
    bool good = true;
    for (const char* name : {"a.mif", "a.gpkg >> a_P"}) {
      int layer = gisOpenLayer(name, LayerMode::input);
      gisReadHeader(layer);
      GIS_OBJECT_TYPE object;
      GisRecord record;
      for (int pass = 0; pass < 2; ++pass) {
        // Stops at the multipoint, which is the second object, so the record must be the one with
        // ID 2.
        while (gisNextObject(layer, object, record) && object.kind != GisKind::multipoint) {
        }
        good = good && record[0].integer() == 2 && record[1].text() == "b";
        // Counting runs through the whole layer and must put the reading position back. In a.mif
        // the next object is then the line with ID 3.
        gisNumberRecords(layer);  // looks at all of them
        // The table a_P holds no lines, so the end or an object without geometry may follow there,
        // and the check is skipped.
        if (gisNextObject(layer, object, record) && object.kind != GisKind::none)
          good = good && record[0].integer() == 3;
        // The second pass repeats the checks after going back, which shows that objects and
        // records return to the start together.
        gisGotoBeginningOfData(layer);
      }
      gisCloseLayer(layer);
    }
    std::exit(good ? 7 : 1);
  });
  EXPECT_EQ(result.status, 7) << result.output;
}

// A cut or damaged file may end the run with a message, never in any other way.
TEST(GisLayer, SurvivesDamagedFiles) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer", "Name Char(9)"}, kinds);
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv-gis", "-out", "a.shp", "a.mif"}).status, 0);
  const struct {
    const char* layer;
    std::vector<std::string> files;
  } cases[] = {{"a.mif", {"a.mif", "a.mid"}},
               {"a_R.shp", {"a_R.shp", "a_R.shx", "a_R.dbf"}},
               {"a_L.shp", {"a_L.shp"}},
               {"a_P.shp", {"a_P.shp"}}};
  for (const auto& row : cases) {
    for (const std::string& file : row.files) {
      const std::string whole = folder.read(file);
      const ProgramResult result = session(folder, [&] {
        // A reader caught in an endless loop is killed by the signal after 100 seconds, and the
        // status is then not 0.
        alarm(100);
        const auto readCopy = [&](const std::string& bytes) {
          folder.write(file, bytes);
          try {
            readAll(row.layer);
          } catch (const RunEnd&) {
            // Ending the run is an exception here, so one session can go through all copies. The
            // layer is still open at this point; without closing it the limit of 100 open layers
            // would soon be reached. The message counts would add up in the same way.
            gisCloseAllLayers();
            msgResetCounts();
          }
        };
        // Each position gives two copies, one cut off before it and one with that byte changed. A
        // file of 30 bytes is tried at 0, 3 and so on up to 27, which makes 20 copies.
        for (std::size_t i = 0; i < whole.size(); i += 3) {
          readCopy(whole.substr(0, i));
          std::string damaged = whole;
          // Inverting all bits makes sure that the byte differs from the one before.
          damaged[i] = static_cast<char>(~damaged[i]);
          readCopy(damaged);
        }
      });
      EXPECT_EQ(result.status, 0) << file << "\n" << result.errors;
      // Puts the whole file back, so that the next one is damaged alone.
      folder.write(file, whole);
    }
  }
}

TEST(GisLayer, IsLookedUpInTheSpatialDatabase) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"ID Integer"}, {kinds[0]});
  ASSERT_EQ(runIn(folder, "cellmorph", {"-b", "-conv-gis", "-gpkg", "a.mif"}).status, 0);
  const ProgramResult result = session(folder, [] {
    start();
    gisSettings().spatialDatabase = "a.gpkg";
    // A name without an extension is completed to a table of the database, while a name with a
    // known extension is left as it is.
    for (const auto& [name, found] : {std::pair{"a_P", "a.gpkg >> a_P"}, {"a.mif", "a.mif"}}) {
      const int layer = gisOpenLayer(name, LayerMode::input);
      EXPECT_EQ(gisLayerName(layer), found);
      // Only ID counts as a field; the geometry column of the table doesn't.
      EXPECT_EQ(gisReadHeader(layer).fields.size(), 1u);
    }
    std::exit(::testing::Test::HasFailure() ? 1 : 7);
  });
  EXPECT_EQ(result.status, 7) << result.output;
}

TEST(GisFormats, KnowsFilesOfSeveralLayers) {
  for (const char* name : {"a.GPKG", "a.gpkg >> roads", "run.nc"})
    EXPECT_TRUE(gisIsGpkgOrNcFile(name)) << name;
  // The extension decides, not the letters somewhere in the name.
  for (const char* name : {"a.shp", "gpkg", "nc.mif"})
    EXPECT_FALSE(gisIsGpkgOrNcFile(name)) << name;
}

TEST(GisFormats, CompletesNamesFromTheSpatialDatabase) {
  // A folder before the name and blanks after it are dropped. The ".2" of roads_1.2 is part of the
  // name and not an extension, so the table is still looked up. Names that already give a table
  // stay, and so do all names when the database is missing or isn't a .gpkg file.
  const struct {
    const char* name;
    const char* database;
    const char* expected;
  } cases[] = {{"roads ", "run.gpkg", "run.gpkg >> roads"},
               {"gis/roads", "run.gpkg", "run.gpkg >> roads"},
               {"gis/roads_1.2", "run.gpkg", "run.gpkg >> roads_1.2"},
               {"roads.shp", "run.gpkg", "roads.shp"},
               {"x.gpkg >> 2.5", "run.gpkg", "x.gpkg >> 2.5"},
               {"roads", "run.db", "roads"},
               {"roads", "", "roads"}};
  for (const auto& test : cases) {
    gisSettings().spatialDatabase = test.database;
    EXPECT_EQ(withSpatialDatabase(test.name), test.expected);
  }
  // This test runs in the test program itself, where the setting would carry over to later tests.
  gisSettings().spatialDatabase.clear();
}

TEST(GisFormats, PutNamesOfOutputsIntoAFormat) {
  // A known extension that was typed wins. Otherwise the output takes the format of the input in
  // small letters: ".csv" is replaced, but the ".1" of depth_cd0.1 belongs to the name and the
  // extension is added behind it.
  const struct {
    const char* typed;
    const char* input;
    const char* expected;
  } cases[] = {{"out.shp", "in.mif", "out.shp"},
               {"out.gpkg", "in.mif", "out.gpkg"},
               {"out", "IN.MIF", "out.mif"},
               {"depth_cd0.1", "in.shp", "depth_cd0.1.shp"},
               {"out.csv", "in.gpkg >> a", "out.gpkg"}};
  for (const auto& test : cases) EXPECT_EQ(givenLayerName(test.typed, test.input), test.expected);
}

TEST(GisLayer, ReadsFieldsFilledUpWithZeroBytes) {
  const TemporaryFolder folder;
  writeMapInfoLayer(folder, "a", {"Name Char(9)", "ID Integer"},
                    {{"Point 1 2", "\"ab_d_____\",7"}});
  convertLayer(folder.path("a.mif"), folder.path("a.shp"));
  std::string table = folder.read("a.dbf");
  // Overwrites in place, so the length of the table and the header before the value stay as they
  // were. The nine characters become "ab", a zero byte, "d" and five zero bytes.
  std::replace(table.begin() + static_cast<std::ptrdiff_t>(table.find("ab_d")), table.end(), '_',
               '\0');
  folder.write("a.dbf", table);
  const ProgramResult result = session(folder, [] {
    start();
    const int layer = gisOpenLayer("a.shp", LayerMode::input);
    gisReadHeader(layer);
    GIS_OBJECT_TYPE object;
    GisRecord record;
    gisNextObject(layer, object, record);
    // A zero byte inside the value reads as a blank, and those at its end are dropped.
    std::exit(record[0].text() == "ab d" ? 7 : 1);
  });
  EXPECT_EQ(result.status, 7) << result.output;
}

TEST(RecordSplitter, FindsTheValuesOfEveryForm) {
  // A comma outside quotes makes the line split at commas only, so "Main Street" stays one value.
  // Without one, blanks separate and "2*7" means the value 7 twice; beside a comma it is plain
  // text. Each record has exactly three values: missing ones are empty and a fourth is dropped.
  const struct {
    const char* line;
    std::vector<std::string> values;
  } cases[] = {
      {R"("a,b",1.5,"say ""so""")", {"a,b", "1.5", R"(say "so")"}},
      {"Main Street , 12/3 ,x", {"Main Street", "12/3", "x"}},
      {"1,,", {"1", "", ""}},
      {"1 2 3", {"1", "2", "3"}},
      {"1,6\" pipe,3", {"1", "6\" pipe", "3"}},
      {"2*7,8", {"2*7", "8", ""}},
      {"2*7 8", {"7", "7", "8"}},
      {"../bc/x.csv,QT", {"../bc/x.csv", "QT", ""}},
      {"Main Street,5", {"Main Street", "5", ""}},
      {"'a b' 2", {"a b", "2", ""}},
      {"1,2,3,4", {"1", "2", "3"}},
      {"", {"", "", ""}},
  };
  RecordSplitter splitter;
  for (const auto& row : cases) {
    GisRecord record;
    splitter.split(row.line, ',', 3, record);
    std::vector<std::string> values;
    for (const GisValue& value : record) values.push_back(value.text());
    EXPECT_EQ(values, row.values) << row.line;
  }
}

TEST(GisLayer, ReadsTablesWithoutGeometry) {
  const TemporaryFolder folder;
  folder.write("a.csv", "ID,Name\r\n1,b\r\n2,c");
  const ProgramResult result = session(folder, [] {
    start();
    // The last argument admits a table without geometry; without it .csv is refused.
    int layer = gisOpenLayer("a.csv", LayerMode::input, {}, true);
    gisReadHeader(layer);
    std::string lines;
    GIS_OBJECT_TYPE object;
    for (GisRecord record; gisNextObject(layer, object, record);) lines += recordLine(record) + ";";
    // The line of column names is a record like the others, so there are three. The last line
    // counts although no line end follows it, and the carriage returns are not part of the values.
    const bool good = gisNumberRecords(layer) == 3 && lines == R"("ID","Name";"1","b";"2","c";)" &&
                      gisLayerFormat(layer) == GisFormat::mif;
    std::exit(good ? 7 : 1);
  });
  EXPECT_EQ(result.status, 7) << result.output;
}

// Writers open a layer for all letters that may come.
TEST(GisLayer, LettersWithoutObjectsLeaveOtherLayersAlone) {
  // The rows build on each other, as the files stay in the folder between them. In the second row
  // no point comes and the columns differ, so the earlier point layer is kept. In the third its
  // columns are the same, so it is emptied. With no objects at all, the first letter still gets an
  // empty layer.
  const struct {
    const char* column;
    std::vector<GisKind> objects;
    std::string points, lines;  // the columns and the number of objects afterwards
  } runs[] = {{"Name", {GisKind::point, GisKind::line}, "Name 1", "Name 1"},
              {"Other", {GisKind::line}, "Name 1", "Other 1"},
              {"Name", {GisKind::line}, "Name 0", "Name 1"},
              {"Third", {}, "Third 0", "Name 1"},
              {"Third", {GisKind::line}, "Third 0", "Third 1"}};
  for (const std::string extension : {".shp", ".gpkg"}) {
    const TemporaryFolder folder;
    const auto lookAt = [&](const std::string& layer) {
      // Shapefiles have one file for each letter, a GeoPackage has one table for each in the same
      // file.
      const std::string file = folder.path(extension == ".shp" ? layer + extension : "a.gpkg");
      const std::string fields = fieldsOf(file, layer);
      return joined(fields.substr(0, fields.find(' ')), " ",
                    std::to_string(featuresOf(file, layer).size()));
    };
    for (const auto& run : runs) {
      const ProgramResult result = session(folder, [&] {
        start();
        FeatureWriter layer("a" + extension, "PL", {{run.column}});
        const Point places[] = {{0, 0}, {1, 1}};
        for (const GisKind kind : run.objects)
          layer.write(kind, std::span(places).first(kind == GisKind::point ? 1 : 2), {"x"});
        layer.close();
      });
      ASSERT_EQ(result.status, 0) << result.output;
      EXPECT_EQ(lookAt("a_P"), run.points) << extension << run.column;
      EXPECT_EQ(lookAt("a_L"), run.lines) << extension << run.column;
    }
  }
}

// Blocks of objects that threads write are the objects in their order, with the same warnings.
TEST(GisLayer, IsTheSameFromThreadsAsObjectByObject) {
  constexpr std::size_t count = 70'000;
  constexpr std::string_view names[] = {"a", "\"b\"", "M\u00fcller", ""};
  // The answer depends on the index alone, as threads may ask for objects in any order. False
  // leaves the object out. None of the special indices below has the remainder 3: 9, 19,999,
  // 30,010, 40,009 and 69,999, for example, all get through to the writer.
  const auto lineOf = [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
    if (i % 5 == 3) return false;
    const auto x = static_cast<double>(i);
    object.points = {{x, 1}, {x, 2}};
    if (i % 30'011 == 30'010) object.points.pop_back();  // no line
    record.add(i == 69'999 ? "\u0416" : names[i % 4]);   // not in the Windows code page
    record.add(i % 20'000 == 19'999 ? GisValue("no number")
                                    : GisValue(i % 40'000 == 9 ? 1e200 : x));
    return true;
  };
  for (const std::string name : {"a.mif", "a.shp"}) {
    // Zero threads stands for writing object by object, which gives the bytes and messages that
    // the threaded runs are compared with.
    const auto written = [&](int threads, std::string& messages) {
      const TemporaryFolder folder;
      const ProgramResult result = session(folder, [&] {
        ENTEX_INIT();
        setThreadCount(threads);
        FeatureWriter layer(name, "L", {{"Name"}, {"Level", GisFieldType::real}});
        if (threads > 0) {
          layer.writeAll(GisKind::polyline, count, lineOf);
        } else {
          for (std::size_t i = 0; i < count; ++i) {
            GIS_OBJECT_TYPE object;
            GisRecord record;
            if (lineOf(i, object, record)) layer.write(GisKind::polyline, object.points, record);
          }
        }
        layer.close();
      });
      EXPECT_EQ(result.status, 0) << result.output;
      messages = result.output;
      std::string bytes;
      for (const char* file : {"a.mif", "a.mid", "a_L.shp", "a_L.shx", "a_L.dbf", "a_L.cpg"})
        bytes += folder.read(file);
      return bytes;
    };
    std::string messages, others;
    const std::string bytes = written(0, messages);
    // Without this, runs that all lost their warnings would agree as well.
    EXPECT_NE(messages.find("no number"), std::string::npos);
    for (const int threads : {1, 3, 8}) {
      // Compared outside the macro, so that a failure doesn't print the whole files.
      EXPECT_TRUE(written(threads, others) == bytes) << name << threads;
      EXPECT_EQ(others, messages) << name << threads;
    }
  }
}

}  // namespace vortan::test
