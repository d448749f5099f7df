// -xs: tables of cross-sections from grids, with the network between them.
#include <cmath>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gpkg/catalogue.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/run_files.h"

namespace vortan::cellmorph {
namespace {

// Carries out the -xs operation: reads section lines and, if given, branch lines, names the
// tables, and samples grids into csv files. One RiverLines goes through the whole of run, and each
// step relies on what earlier ones left in it. Tables get their names before the section layer is
// written, as the layer records them, and vertices are placed before any grid is sampled. Gaps are
// filled after the last grid, just before the tables are written.
void checkMaterials(const std::vector<std::string>& names) {
  for (const std::string& name : names) {
    const std::string format = DataName(name).format();
    if (format == ".mif" || format == ".mid" || format == ".shp" ||
        (format == ".gpkg" && gpkgTableDataType(name) == GpkgKind::features))
      failRun("ERROR - Vector materials not yet supported...");
  }
}

// An unrecognised extension doesn't end the run: after a warning the grid is read as .asc.
int formatOfMaterials(const std::string& name) {
  if (const int format = gridFormatFromName(name); format > 0) return format;
  printLine("\nWARNING - Unable to determine extension of file: ", name);
  printLine("\n   Assuming .asc grid.");
  return GRID_FORMAT_ASC;
}

void check(Settings& settings) {
  ignoreOutputName(settings);
  if (!settings.defaultN) return;
  // A fraction only brings a warning: for 2.5 the message shows 3, while the samples start with
  // 2.5, which xs_write_csv also rounds to 3.
  const float material = *settings.defaultN;
  if (settings.materialFiles.empty())
    warnAndPause("WARNING - \"-default_n\" option only used with \"mat\". Flag ignored.");
  else if (material != std::round(material))
    warnAndPause(joined("WARNING - \"-default_n\" is a material, which is a whole number: ",
                        strFromInt(std::llround(material))));
}

void run(const Settings& settings) {
  printLine("\nProcessing -xs option... ");
  const std::vector<std::string>& materialGrids = settings.materialFiles;
  checkMaterials(materialGrids);
  printLine("\nInitialising cross-section array...\n   Done.");
  RiverLines lines;
  xs_read_sections(settings.sectionLayer, lines);
  if (lines.sections.empty()) failRun(joined("ERROR - No lines found in ", settings.sectionLayer));
  OutputSet outputs;  // layers name the tables: all replace older ones, or none does
  if (!settings.branchLayer.empty()) {
    printLine("\nInitialising branches...\n   Done.");
    xs_read_branches(settings.branchLayer, lines);
    // Snapping adds the meetings to the splits of the branches, so it comes before the network is
    // split.
    xs_snap_sections(lines);
    const std::vector<XS_CHANNEL_TYPE> channels = xs_split_network(lines);
    printLine("\nWriting 1d_nwk file.\n");
    xs_write_network(networkLayerName(settings.branchLayer), channels, 0);
    printLine("\nFinished writing 1d_nwk file.");
  }

  const bool withMaterials = !materialGrids.empty();
  for (XS_SECTION_TYPE& section : lines.sections) {
    if (withMaterials) section.attributes.Flags = "M";
    section.buffer_method.clear();  // always the nearest cell
  }
  const std::string layer = sectionLayerName(settings.sectionLayer);
  nameTables(lines, {layer}, SectionTables::Start::workingFolder);
  const std::string file = DataName(layer).file();
  // The bare file name stands for the working folder, so the two paths differ when the layer lies
  // elsewhere, as gis/1d_xs_a.shp does.
  if (pathCanonical(file) != pathCanonical(pathFileName(file)))
    msgWrite(1,
             "WARNING - The tables of the cross-sections lie in the folder where the run started.",
             joined("          The model looks for them beside ", file,
                    ", and may find older ones there."));
  printLine("\nWriting 1d_xs file.\n");
  xs_write_sections(layer, lines.sections, 0);
  printLine("\nFinished writing 1d_xs file.");

  printLine("\nLoading header information from 1st elevation grid...");
  // The first grid alone sets the spacing, and just for sections without one of their own.
  const double cellSize =
      gridReadHeader(OpenGrid(gridOpenLayer(settings.inputs[0], LayerMode::input))).dx;
  xs_insert_vertices(lines.sections, static_cast<float>(cellSize),
                     settings.defaultN.value_or(noValue));
  // Order counts: a grid overwrites the samples where it has a value. With A then B, B wins where
  // both have data, and A stays where B has none.
  for (const DataName& grid : settings.inputs) {
    printLine("\nLoading elevation grid data...");
    xs_sample_grid(grid, lines.sections, GridUse::elevations);
  }
  for (const std::string& grid : materialGrids) {
    const int format = formatOfMaterials(grid);
    printLine("\nLoading materials grid data...");
    xs_sample_grid(grid, lines.sections, GridUse::materials, format);
  }
  fillGaps(lines.sections, withMaterials);
  xs_write_csv(lines.sections, withMaterials);
  // Must stay last: names taken before the tables are written would break the rule stated at
  // outputs.
  outputs.takeNames();
}

}  // namespace

constexpr Operation operations::crossSections = {.run = run, .check = check};

}  // namespace vortan::cellmorph
