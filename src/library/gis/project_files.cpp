#include "library/gis/project_files.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "common/files/claims.h"
#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/layer.h"
#include "common/gis/projection.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "library/gis/qgis_project.h"

namespace vortan {
namespace {

// ---- The layers

// A file, or a table of a GeoPackage.
struct Entry {
  DataName source;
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
  const auto known = std::ranges::find(project->entries, entry.source, &Entry::source);
  if (known == project->entries.end())
    project->entries.push_back(std::move(entry));
  else
    known->hasObjects |= entry.hasObjects;
}

void addClosedLayer(const GisClosedLayer& layer) {
  if (!project) return;
  const DataName source = layer.name;
  const bool isInput = layer.mode == LayerMode::input;
  const bool hasParts =
      !layer.letters.empty() &&
      (layer.format == GisFormat::shapefile || (layer.format == GisFormat::geopackage && !isInput));
  Entry entry{source,
              source.layer.empty() ? pathFileName(source.stem) : source.layer,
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
    entry.source = source.with(joined("_", std::string(1, letter)));
    if (!source.layer.empty()) entry.title = entry.source.layer;
    add(entry);
  }
}

// ---- The workspace and the list of inputs

void writeWorkspace(const Project& run) {
  OpenFile file("O ", run.workspace);
  file->writeLine("!Workspace\n!Version 600\n!Charset WindowsLatin1");
  file->writeLine("!Contains GIS input layers from VORTAN simulation " + run.programName);
  for (const Entry& entry : run.entries) {
    if (!entry.isInput) continue;
    const bool isMif = entry.source.format().starts_with(".mi");
    const std::string table = entry.source.stem + ".tab";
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
  OpenFile mif("O ", run.listMif), mid("O ", run.listMid);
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

void writeQgisProject(const Project& run) {
  std::vector<MapLayer> layers;
  std::string wkt = wktOf(gisSettings().output);
  int number = 0;
  for (const Entry& entry : run.entries) {
    ++number;
    if (!entry.hasObjects) continue;
    const std::string& table = entry.source.layer;
    layers.push_back({number, entry.isInput, entry.letter, entry.title,
                      joined(pathRelative(run.qgis, entry.source.file()),
                             table.empty() ? "" : "|layername=", table),
                      entry.wkt});
    if (wkt.empty()) wkt = entry.wkt;
  }
  OpenFile file("O ", run.qgis);
  file->write(qgisProject(pathStripExtension(run.qgis), wkt, layers));
  file.close();
}

}  // namespace

void gisOpenProjectFiles(std::string_view programName, std::string_view workspaceBase,
                         std::string_view inputListBase) {
  const auto named = [](std::string_view base, std::string_view ending) {
    return strIsBlank(base) ? "" : claimOutputName(joined(strTrim(base), ending));
  };
  const std::string inputs = named(inputListBase, "_input_layers.mif");
  project = Project{std::string(programName),
                    named(workspaceBase, ".wor"),
                    named(workspaceBase, ".qgs"),
                    inputs,
                    inputs.empty() ? "" : pathStripExtension(inputs) + ".mid",
                    {}};
  gisSetLayerListener(addClosedLayer);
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

}  // namespace vortan
