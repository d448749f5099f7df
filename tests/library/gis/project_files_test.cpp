/*
 * Checks the files that let a user open all layers of a run together: a QGIS project, a MapInfo
 * workspace and a layer that lists the inputs. A run asks for them with gisOpenProjectFiles, and
 * the layers it reads and writes afterwards are gathered by themselves. The tests run such a
 * session, parse the project that it leaves and open each layer named there, so that a wrong path
 * or table shows up.
 */
#include "library/gis/project_files.h"

#include <cpl_minixml.h>
#include <gtest/gtest.h>

#include "common/files/run.h"
#include "common/files/session.h"
#include "common/gis/features.h"
#include "support/layers.h"

namespace vortan::test {
namespace {

void readAndWrite() {
  gisOpenProjectFiles("drainlay", "out/run", "out/run");
  // in/table.mif is read twice but may be listed only once. The ampersand in the first name has to
  // survive the XML.
  for (const char* name : {"in/a & b.mif", "in/table.mif", "in/old.shp", "in/table.mif"}) {
    FeatureReader layer(name);
    while (layer.next("P")) {
    }
    if (std::string_view(name) == "in/old.shp") layer.get_layer_projection();
  }
  // Points and lines written to one name become two layers: two files for .shp, two tables in the
  // one .gpkg. The brackets and quotes again test the escaping.
  for (const char* name : {"out/new_nwk.shp", "out/<new>.gpkg >> \"d\""}) {
    FeatureWriter layer(name, "PL", {{"ID", GisFieldType::integer}});
    layer.writePoint({1, 2}, {1});
    layer.writeLine({1, 2}, {3, 4}, {2});
    layer.close();
  }
  // Closed without an object, this layer must not appear in the project.
  FeatureWriter("out/empty.shp", "R", {{"ID", GisFieldType::integer}}).close();
}

// The layers of a project: "Input Layers: a & b (?) {1}|in/a & b.mif"
std::vector<std::string> layersOf(const TemporaryFolder& folder) {
  CPLXMLNode* const tree = CPLParseXMLFile(folder.path("out/run.qgs").c_str());
  std::vector<std::string> layers;
  // The parser returns null for a file that is missing or malformed, which then shows as an empty
  // list.
  if (!tree) return layers;
  // The equals sign makes GDAL match the first name against the top nodes themselves instead of
  // their children.
  const CPLXMLNode* node = CPLGetXMLNode(tree, "=qgis.projectlayers")->psChild;
  for (; node; node = node->psNext) {
    if (node->eType != CXT_Element) continue;
    const std::string source = CPLGetXMLValue(node, "datasource", "");
    layers.push_back(std::string(CPLGetXMLValue(node, "layername", "")) + "|" + source);
    const std::size_t bar = source.find("|layername=");
    // 11 is the length of the separator with its bar and equals sign. Without it the table stays
    // empty and substr(0, bar) below takes the whole source.
    const std::string table = bar == std::string::npos ? "" : source.substr(bar + 11);
    // Sources are relative to the folder of the project, hence the prefix out/.
    EXPECT_FALSE(featuresOf(folder.path("out/" + source.substr(0, bar)), table).empty()) << source;
    EXPECT_TRUE(std::string(CPLGetXMLValue(node, "srs.spatialrefsys.proj4", "")).find("[\"") !=
                    std::string::npos ||
                source.ends_with(".mif"));
  }
  // The tree belongs to the caller, and the values found in it are pointers into it, so they are
  // copied to strings before this.
  CPLDestroyXMLNode(tree);
  return layers;
}

TEST(ProjectFiles, TellOfTheRunThatAsksForThem) {
  const TemporaryFolder folder;
  const auto write = [](const char* name) {
    FeatureWriter layer(name, "P", {{"ID", GisFieldType::integer}});
    layer.writePoint({1, 2}, {1});
    layer.close();
  };
  // The second run does not ask for project files, so its layer must not slip into those of the
  // first.
  session(folder, {[&] {
                     gisOpenProjectFiles("drainlay", "out/run", "");
                     write("out/first.mif");
                   },
                   [&] { write("out/second.mif"); }});
  EXPECT_EQ(layersOf(folder), std::vector<std::string>{"first (P) {1}|first.mif"});
}

TEST(ProjectFiles, OpenTheLayersOfARun) {
  for (const bool isGood : {true, false}) {
    const TemporaryFolder folder;
    for (const char* name : {"in/a & b", "in/table", "in/old"})
      writeMapInfoLayer(folder, name, {"ID Integer"}, {{"Point 1 2", "7"}});
    // An empty .tab file is enough for the workspace to open the table; a & b has none and becomes
    // a comment.
    folder.write("in/table.tab", "");
    convertLayer(folder.path("in/old.mif"), folder.path("in/old.shp"));
    const ProgramResult result = session(folder, [isGood] {
      readAndWrite();
      if (isGood) return;
      // This layer is never closed by a call before the run fails. It is missing from the list,
      // yet the project is still written and otherwise the same as after a good run.
      FeatureWriter("out/lost.shp", "P", {{"ID", GisFieldType::integer}}).writePoint({1, 2}, {1});
      failRun("ERROR - Too deep.");
    });
    EXPECT_EQ(result.status, isGood ? 0 : 1) << result.output;
    EXPECT_EQ(layersOf(folder),
              (std::vector<std::string>{
                  "a & b (?) {1}|../in/a & b.mif", "table (?) {2}|../in/table.mif",
                  "old (?) {3}|../in/old.shp", "new_nwk (P) {4}|new_nwk_P.shp",
                  "new_nwk (L) {5}|new_nwk_L.shp", "\"d\"_P (P) {6}|<new>.gpkg|layername=\"d\"_P",
                  "\"d\"_L (L) {7}|<new>.gpkg|layername=\"d\"_L"}));
    EXPECT_EQ(folder.read("out/run.wor"),
              "!Workspace\n!Version 600\n!Charset WindowsLatin1\n"
              "!Contains GIS input layers from VORTAN simulation drainlay\n"
              "! .mif/.mid Layer with no .tab Layer \"../in/a & b.mif\"\n"
              "Open Table \"../in/table.tab\"\n"
              "! Non-MapInfo .tab Layer \"../in/old.shp\"\n");
    EXPECT_EQ(
        featuresOf(folder.path("out/run_input_layers.mif")),
        (std::vector<std::string>{"1|1|in/a & b.mif|", "2|1|in/table.mif|", "3|1|in/old.shp|"}));
  }
}

}  // namespace
}  // namespace vortan::test
