#include "common/gis/project_files.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>
#include <random>
#include <utility>
#include <vector>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/files/text_files.h"
#include "common/gis/formats.h"
#include "common/gis/projection.h"
#include "common/gis/record.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// ---- The layers

// A file, or a table of a GeoPackage.
struct Entry {
  LayerReference source;
  std::string title;
  char letter;  // of its geometry; blank when it isn't known
  bool isInput;
  bool hasObjects;
  int gisID;
  std::string wkt;
};

struct Project {
  std::string programName;
  std::string workspace, qgis, listMif, listMid;  // names of files; blank: not wanted
  std::vector<Entry> entries;
};
std::optional<Project> project;

void add(Entry entry) {
  const auto isSame = [&](const Entry& other) {
    return pathCanonical(other.source.file) == pathCanonical(entry.source.file) &&
           other.source.layer == entry.source.layer;
  };
  const auto known = std::ranges::find_if(project->entries, isSame);
  if (known == project->entries.end())
    project->entries.push_back(std::move(entry));
  else
    known->hasObjects |= entry.hasObjects;
}

// ---- The workspace and the list of inputs

void writeWorkspace(const Project& run) {
  OutputText file = OutputText::claimed(run.workspace);
  file->writeLine("!Workspace\n!Version 600\n!Charset WindowsLatin1");
  file->writeLine("!Contains GIS input layers from VORTAN simulation " + run.programName);
  for (const Entry& entry : run.entries) {
    if (!entry.isInput) continue;
    const bool isMif = pathExtension(entry.source.file).starts_with(".mi");
    const std::string table = pathStripExtension(entry.source.file) + ".tab";
    const bool hasTable = isMif && !findExactFile(table).empty();
    file->writeLine(joined(hasTable ? "Open Table \""
                           : isMif  ? "! .mif/.mid Layer with no .tab Layer \""
                                    : "! Non-MapInfo .tab Layer \"",
                           pathRelative(run.workspace, hasTable ? table : entry.source.text()),
                           "\""));
  }
  file.close();
}

void writeInputList(const Project& run) {
  OutputText mif = OutputText::claimed(run.listMif), mid = OutputText::claimed(run.listMid);
  mif->writeLine(
      "Version 300\nCharset \"WindowsLatin1\"\nDelimiter \",\"\nColumns 3\n  ID Integer\n"
      "  Open_ID Integer\n  Layer Char(254)\nData\n");
  int number = 0;
  for (const Entry& entry : run.entries) {
    ++number;
    if (!entry.isInput) continue;
    mif->writeLine("none");
    std::string row;
    appendFixed(row, number, 5);
    row += ',';
    appendFixed(row, entry.gisID, 5);
    row += ',';
    appendQuoted(row, entry.source.text());
    mid->writeLine(row);
  }
  mif.close();
  mid.close();
}

// ---- The QGIS project

std::string escaped(std::string_view text) {
  std::string result;
  for (const char c : strLatin1ToUtf8(text)) {
    switch (c) {
      case '&':
        result += "&amp;";
        break;
      case '<':
        result += "&lt;";
        break;
      case '>':
        result += "&gt;";
        break;
      case '"':
        result += "&quot;";
        break;
      default:
        result += c >= '\0' && c < ' ' ? ' ' : c;  // XML has no control characters
    }
  }
  return result;
}

using Values = std::initializer_list<std::pair<std::string_view, std::string_view>>;

// The template with a value for each {name}.
std::string filled(std::string_view text, Values values) {
  std::string result;
  for (std::size_t brace; (brace = text.find('{')) != text.npos;) {
    const std::size_t end = text.find('}', brace);
    const std::string_view name = text.substr(brace + 1, end - brace - 1);
    const auto* value = std::ranges::find(values, name, &Values::value_type::first);
    result.append(text.substr(0, brace)).append(value->second);
    text.remove_prefix(end + 1);
  }
  return result.append(text);
}

constexpr std::string_view layerHead =
    R"(            <id>{id}</id>
            <datasource>{source}</datasource>
            <layername>{title}</layername>
            <provider encoding="UTF-8">ogr</provider>
            <srs>
                <spatialrefsys>
                    <proj4>{wkt}</proj4>
                </spatialrefsys>
            </srs>
)";

constexpr std::string_view plainSymbol =
    R"(            <singlesymbol>
                <symbol>
                    <pointsymbol>hard:circle</pointsymbol>
                    <pointsizeunits>pixels</pointsizeunits>
                    <outlinecolor {outline}/>
                    <outlinestyle>SolidLine</outlinestyle>
                    <outlinewidth>1.</outlinewidth>
                    <fillcolor {fill}/>
                    <fillpattern>DiagCrossPattern</fillpattern>
                    <texturepath null="1"></texturepath>
                </symbol>
            </singlesymbol>
        </maplayer>
)";

constexpr std::string_view networkSymbol =
    R"(                    <symbol outputUnit="MM" alpha="1" type="{type}" name="0">
                        <layer pass="0" class="LineDecoration" locked="0">
                            <prop k="color" v="0,0,0,255"/>
                            <prop k="width" v="0.26"/>
                        </layer>
                        <layer pass="0" class="SimpleLine" locked="0">
                            <prop k="capstyle" v="square"/>
                            <prop k="color" v="0,0,255,255"/>
                            <prop k="customdash" v="5;2"/>
                            <prop k="joinstyle" v="bevel"/>
                            <prop k="offset" v="0"/>
                            <prop k="penstyle" v="solid"/>
                            <prop k="use_custom_dash" v="0"/>
                            <prop k="width" v="0.26"/>
                        </layer>
)";

constexpr std::string_view gridCheckSymbol =
    R"(                    <symbol outputUnit="MM" alpha="1" type="{type}" name="0">
                        <layer pass="0" class="SimpleFill" locked="0">
                            <prop k="color" v="233,253,173,255"/>
                            <prop k="color_border" v="119,119,119,255"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="style" v="no"/>
                            <prop k="style_border" v="solid"/>
                            <prop k="width_border" v="0.26"/>
                        </layer>
)";

constexpr std::string_view pointSymbol =
    R"(                    <symbol outputUnit="MM" alpha="1" type="marker" name="0">
                        <layer pass="0" class="SimpleMarker" locked="0">
                            <prop k="angle" v="0"/>
                            <prop k="color" v="{light}"/>
                            <prop k="color_border" v="0,0,0,255"/>
                            <prop k="name" v="circle"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="size" v="2"/>
                        </layer>
)";

// Shows the direction of a line at its end.
constexpr std::string_view lineSymbol =
    R"(                   <symbol outputUnit="MM" alpha="1" type="line" name="0">
                       <layer pass="0" class="SimpleLine" locked="0">
                            <prop k="capstyle" v="flat"/>
                            <prop k="color" v="{dark}"/>
                            <prop k="customdash" v="5;2"/>
                            <prop k="joinstyle" v="round"/>
                            <prop k="offset" v="0"/>
                            <prop k="penstyle" v="solid"/>
                            <prop k="use_custom_dash" v="0"/>
                            <prop k="width" v="0.5"/>
                        </layer>
                        <layer pass="0" class="MarkerLine" locked="0">
                            <prop k="interval" v="3"/>
                            <prop k="offset" v="0"/>
                            <prop k="placement" v="lastvertex"/>
                            <prop k="rotate" v="1"/>
                        </layer>
                    </symbol>
                    <symbol outputUnit="MM" alpha="1" type="marker" name="@0@1">
                        <layer pass="0" class="SimpleMarker" locked="0">
                            <prop k="angle" v="0"/>
                            <prop k="color" v="{dark}"/>
                            <prop k="color_border" v="255,255,255,255"/>
                            <prop k="name" v="circle"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="size" v="1"/>
                        </layer>
)";

// Shows the vertices, and the first one larger.
constexpr std::string_view regionSymbol =
    R"(                    <symbol outputUnit="MM" alpha="0.5" type="fill" name="0">
                        <layer pass="0" class="SimpleFill" locked="0">
                            <prop k="color" v="{light}"/>
                            <prop k="color_border" v="0,0,0,255"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="style" v="solid"/>
                            <prop k="style_border" v="solid"/>
                            <prop k="width_border" v="0.26"/>
                        </layer>
                        <layer pass="0" class="MarkerLine" locked="0">
                            <prop k="interval" v="3"/>
                            <prop k="offset" v="0"/>
                            <prop k="placement" v="vertex"/>
                            <prop k="rotate" v="1"/>
                        </layer>
                        <layer pass="0" class="MarkerLine" locked="0">
                            <prop k="interval" v="3"/>
                            <prop k="offset" v="0"/>
                            <prop k="placement" v="firstvertex"/>
                            <prop k="rotate" v="1"/>
                        </layer>
                    </symbol>
                    <symbol outputUnit="MM" alpha="1" type="marker" name="@0@1">
                        <layer pass="0" class="SimpleMarker" locked="0">
                            <prop k="angle" v="0"/>
                            <prop k="color" v="{light}"/>
                            <prop k="color_border" v="0,0,0,255"/>
                            <prop k="name" v="rectangle"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="size" v="1"/>
                        </layer>
                    </symbol>
                    <symbol outputUnit="MM" alpha="1" type="marker" name="@0@2">
                        <layer pass="0" class="SimpleMarker" locked="0">
                            <prop k="angle" v="0"/>
                            <prop k="color" v="{light}"/>
                            <prop k="color_border" v="0,0,0,255"/>
                            <prop k="name" v="rectangle"/>
                            <prop k="offset" v="0,0"/>
                            <prop k="size" v="2"/>
                        </layer>
)";

struct Geometry {
  char letter;
  std::string_view word, symbolType, symbol;
};
constexpr Geometry geometries[] = {{'P', "Point", "marker", pointSymbol},
                                   {'L', "Line", "line", lineSymbol},
                                   {'R', "Polygon", "fill", regionSymbol}};

// Three shares of red, green and blue, from `least` on.
class Colour {
 public:
  explicit Colour(std::minstd_rand& random) {
    for (double& share : shares_) share = std::uniform_real_distribution()(random);
  }
  // "12,200,7,255"
  std::string list(int range, int least) const {
    return joined(part(0, range, least), ",", part(1, range, least), ",", part(2, range, least),
                  ",255");
  }
  std::string attributes(int range, int least) const {
    return joined("red=\"", part(0, range, least), "\" blue=\"", part(1, range, least),
                  "\" green=\"", part(2, range, least), "\"");
  }

 private:
  std::string part(std::size_t i, int range, int least) const {
    return strFromInt(std::lround(shares_[i] * range) + least);
  }
  double shares_[3];
};

std::string mapLayer(const Entry& entry, std::string_view id, std::string_view number,
                     std::string_view qgis, std::minstd_rand& random) {
  const LayerReference& source = entry.source;
  const std::string table = source.layer.empty() ? "" : "|layername=" + source.layer;
  const auto* geometry = std::ranges::find(geometries, entry.letter, &Geometry::letter);
  const bool isPlain = entry.isInput || geometry == std::end(geometries);
  const std::string letter(1, isPlain ? '?' : entry.letter);
  const std::string head =
      filled(layerHead, {{"id", id},
                         {"source", escaped(pathRelative(qgis, source.file) + table)},
                         {"title", escaped(joined(entry.title, " (", letter, ") {", number, "}"))},
                         {"wkt", escaped(entry.wkt)}});
  const Colour colour(random);
  constexpr std::string_view tag =
      R"(        <maplayer minimumScale="0" maximumScale="1e+08" {geometry}type="vector" hasScaleBasedVisibilityFlag="0">
)";
  if (isPlain)
    return filled(tag, {{"geometry", ""}}) + head +
           filled(plainSymbol,
                  {{"outline", colour.attributes(125, 0)}, {"fill", colour.attributes(225, 25)}});

  const std::string_view symbol = entry.letter == 'L' && strContainsNoCase(entry.title, "nwk")
                                      ? networkSymbol
                                  : strContainsNoCase(entry.title, "grd_check") ? gridCheckSymbol
                                                                                : geometry->symbol;
  return joined(filled(tag, {{"geometry", joined("geometry=\"", geometry->word, "\" ")}}), head,
                "            <renderer-v2 symbollevels=\"0\" type=\"singleSymbol\">\n"
                "                <symbols>\n",
                filled(symbol, {{"type", geometry->symbolType},
                                {"light", colour.list(205, 50)},
                                {"dark", colour.list(125, 0)}}),
                "                    </symbol>\n"
                "                </symbols>\n"
                "            </renderer-v2>\n"
                "        </maplayer>\n");
}

constexpr std::string_view legendEntry =
    R"(                    <legendlayer drawingOrder="-1" open="true" checked="Qt::Unchecked">
                        <filegroup open="true" hidden="false">
                            <legendlayerfile isInOverview="0" layerid="{id}" visible="0"/>
                        </filegroup>
                    </legendlayer>
)";

constexpr std::string_view qgisProject =
    R"(<qgis projectname="VORTAN" version="1.8.0-Lisboa">
    <title>{title}</title>
    <projectlayers layercount="?">
{layers}    </projectlayers>
    <legend>
        <legendgroup open="true" checked="Qt::Unchecked" name="Input Layers">
{inputs}        </legendgroup>
        <legendgroup open="true" checked="Qt::Unchecked" name="Output Layers">
{outputs}        </legendgroup>
    </legend>
    <Paths>
        <Absolute type="bool">false</Absolute>
    </Paths>
    <snapping-settings type="1" scaleDependencyMode="0" enabled="0" tolerance="12" unit="2" minScale="0" intersection-snapping="0" maxScale="0" self-snapping="0" mode="2">
        <individual-layer-settings>
{snapping}        </individual-layer-settings>
    </snapping-settings>
    <properties>
        <SpatialRefSys>
            <ProjectCRSProj4String type="QString">{wkt}</ProjectCRSProj4String>
            <ProjectionsEnabled type="int">1</ProjectionsEnabled>
        </SpatialRefSys>
    </properties>
</qgis>
)";

void writeQgisProject(const Project& run) {
  std::minstd_rand random;
  std::string layers, inputs, outputs, snapping, wkt = wktOf(gisSettings().output);
  int number = 0;
  for (const Entry& entry : run.entries) {
    ++number;
    if (!entry.hasObjects) continue;
    const std::string id = strFromIntPadded(number, 17);
    if (wkt.empty()) wkt = entry.wkt;
    layers += mapLayer(entry, id, strFromInt(number), run.qgis, random);
    (entry.isInput ? inputs : outputs) += filled(legendEntry, {{"id", id}});
    snapping += joined("            <layer-setting type=\"1\" enabled=\"0\" id=\"", id,
                       "\" units=\"1\" tolerance=\"12\" minScale=\"0\" maxScale=\"0\"/>\n");
  }
  OutputText file = OutputText::claimed(run.qgis);
  file->write(filled(qgisProject, {{"title", escaped(pathStripExtension(run.qgis))},
                                   {"layers", layers},
                                   {"inputs", inputs},
                                   {"outputs", outputs},
                                   {"snapping", snapping},
                                   {"wkt", escaped(wkt)}}));
  file.close();
}

}  // namespace

void gisOpenProjectFiles(std::string_view programName, std::string_view workspaceBase,
                         std::string_view inputListBase) {
  const auto named = [](std::string_view base, std::string_view ending) {
    return strIsBlank(base) ? "" : claimOutputName(joined(strTrim(base), ending));
  };
  project = Project{std::string(programName),
                    named(workspaceBase, ".wor"),
                    named(workspaceBase, ".qgs"),
                    named(inputListBase, "_input_layers.mif"),
                    named(inputListBase, "_input_layers.mid"),
                    {}};
  closeAtEndOfRun(OpenThings::projectFiles, gisCloseProjectFiles);
}

void gisCloseProjectFiles() {
  if (!project) return;
  // When a file can't be written, the run ends and has no project any more.
  Project run = *std::exchange(project, std::nullopt);
  if (!run.workspace.empty()) writeWorkspace(run);
  if (!run.qgis.empty()) writeQgisProject(run);
  if (!run.listMif.empty()) writeInputList(run);
  project = std::move(run);
}

void gisAddToProject(const ProjectLayer& layer) {
  if (!project) return;
  const LayerReference source = gisLayerReference(layer.name);
  const bool isInput = layer.mode == GisMode::input;
  const bool hasParts =
      !layer.letters.empty() &&
      (layer.format == GisFormat::shapefile || (layer.format == GisFormat::geopackage && !isInput));
  Entry entry{source,
              source.layer.empty() ? pathBaseName(source.file) : source.layer,
              ' ',
              isInput,
              layer.hasObjects,
              layer.gisID,
              wktOf(layer.projection)};
  if (!hasParts) {
    if (layer.letters.size() == 1) entry.letter = layer.letters[0];
    return add(std::move(entry));
  }
  for (const char letter : layer.letters) {
    entry.letter = letter;
    if (source.layer.empty())
      entry.source.file = joined(pathStripExtension(source.file), "_", std::string(1, letter),
                                 pathExtensionKeepCase(source.file));
    else
      entry.title = entry.source.layer = joined(source.layer, "_", std::string(1, letter));
    add(entry);
  }
}

}  // namespace vortan
