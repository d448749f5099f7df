// -egc: a network and its cross-sections as a control file asks for them.
#include "common/control/commands.h"
#include "common/files/file_unit.h"
#include "common/files/output_file.h"
#include "common/files/run.h"
#include "common/gis/formats.h"
#include "common/gis/spatial_database.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/run_files.h"

namespace vortan::cellmorph {
namespace {

// The limit itself is allowed: the layer after the 2000th ends the run.
constexpr std::size_t mostFlcLayers = 2000;

// What the commands build up, line by line. Some act at once on the lines and samples read so far;
// others only leave a name, switch or number that run uses after the last command.
struct EGC_SETTINGS_TYPE {
  RiverLines lines{};
  // Set by a grid of materials or by "Set XS Mat". From then on the tables that are written have
  // materials, for all sections.
  bool egc_material_output = false;
  bool egc_write_xs = true, egc_write_nwk = true, egc_write_check = false;
  bool egc_bendiness = false;
  std::string egc_output_nwk_name{}, egc_output_xs_name{};  // blank: made from the inputs' names
  float egc_buffer_distance = 0;                            // of no effect
  // Only a number above zero has an effect.
  float egc_flc_per_length = 0;
};
using S = EGC_SETTINGS_TYPE;

// ---- Commands

// For commands whose value names a layer or grid to read.
template <void (*use)(S& settings, const std::string& name)>
void input(S& settings, ControlLine& line) {
  if (line.value().empty()) return line.refuseValue();
  use(settings, withSpatialDatabase(line.inputName()));
}

// One template for both kinds of layer, chosen by the function it is given. Each call adds to the
// lines of earlier ones.
template <auto read>
void readLines(S& settings, const std::string& layer) {
  if (settings.lines.layerCount() > 0) printLine("\nProjection check not yet implemented.");
  read(layer, settings.lines);
}

// Only the name is kept: the channels that its regions apply to don't exist until run has split
// the network. The command may therefore stand anywhere in the file.
void addFlcLayer(S& settings, const std::string& layer) {
  if (settings.lines.flcLayers.size() == mostFlcLayers)
    failRun(joined("ERROR - More than ", strFromInt(mostFlcLayers), " FLC files specified."));
  settings.lines.flcLayers.push_back(layer);
}

// Works at once on the sections read so far. A section layer that is named further down gets
// nothing from this grid, and a later grid can replace what this one gave.
void readGridZ(S& settings, const std::string& grid) {
  printLine("\nProccessing elevation grid.\n\nLoading grid data...");
  xs_sample_grid(grid, settings.lines.sections, GridUse::elevations);
}

void readGridMat(S& settings, const std::string& grid) {
  settings.egc_material_output = true;
  printLine("\nProccessing materials grid.\n\nLoading grid data...");
  xs_sample_grid(grid, settings.lines.sections, GridUse::materials);
}

// Stores the name in the member it is given. An empty value is refused and leaves an earlier name
// in place.
template <auto setting>
void nameOutput(S& settings, ControlLine& line) {
  if (line.value().empty()) return line.refuseValue();
  settings.*setting = withSpatialDatabase(line.fileName());
  gisFormatFromFileName(settings.*setting, false);  // ends the run before the work is done
}

// The number of a command that needs sections. False when there is none.
bool readSectionValue(const S& settings, ControlLine& line, float& value) {
  // Looked at before the number, so a command that stands too early ends the run even if its value
  // is unreadable.
  if (settings.lines.sections.empty())
    failRun("ERROR - Set XS used before any cross-sections have been read.");
  if (readOptionValue(line.value(), value)) return true;
  // The refusal is recorded here; callers have only to return.
  line.refuseValue();
  return false;
}

void setSpacing(S& settings, ControlLine& line) {
  float spacing = 0;
  if (!readSectionValue(settings, line, spacing)) return;
  // Written this way round to refuse NaN together with zero and negative numbers.
  if (!(spacing > 0)) return line.refuseValue();
  printLine("\negc>> - Read default xs vertex spacing of ", strFromReal(spacing));
  // Reaches the sections that are in the list now. Those of a layer read later need another "Set
  // XS dx" behind it.
  xs_insert_vertices(settings.lines.sections, spacing);
}

// Writes over one member of each sample, whatever a grid has put there. Sections without samples
// stay as they are, though the message counts them.
template <auto value>
void setSamples(std::vector<XS_SECTION_TYPE>& sections, std::string_view what, float number) {
  printLine("\negc>> - Setting ", what, " for all ", strFromInt(std::ssize(sections)),
            " sections to ", strFromReal(number));
  for (XS_SECTION_TYPE& section : sections)
    for (Sample& sample : section.samples) sample.*value = number;
  printLine("   Done.");
}

void setMaterial(S& settings, ControlLine& line) {
  settings.egc_material_output = true;
  if (float material = 0; readSectionValue(settings, line, material))
    setSamples<&Sample::mat>(settings.lines.sections, "material value", material);
}

// Its place among the commands matters. Before a grid it is a background: after "Set XS Z == 10",
// samples that the grid doesn't reach keep 10. Behind the grid it replaces all elevations.
void setElevation(S& settings, ControlLine& line) {
  if (float elevation = 0; readSectionValue(settings, line, elevation))
    setSamples<&Sample::z>(settings.lines.sections, "elevations", elevation);
}

// Works in one direction: any value but "On" leaves the setting alone, so a later "Off" doesn't
// take it back. switchOff is its mirror image.
template <auto setting>
void switchOn(S& settings, ControlLine& line) {
  if (line.says("On")) settings.*setting = true;
}
template <auto setting>
void switchOff(S& settings, ControlLine& line) {
  if (line.says("Off")) settings.*setting = false;
}

// The GIS and MI spellings share a handler. A handler takes the settings and the line, and the
// templates bind a function or member to that form.
constexpr Command<S> commands[] = {
    {"Read GIS Branch", input<readLines<xs_read_branches>>},
    {"Read MI Branch", input<readLines<xs_read_branches>>},
    {"Read GIS XS", input<readLines<xs_read_sections>>},
    {"Read MI XS", input<readLines<xs_read_sections>>},
    {"Read GIS FLC", input<addFlcLayer>},
    {"Read MI FLC", input<addFlcLayer>},
    {"Set XS dx", setSpacing},
    {"Set XS Mat", setMaterial},
    {"Set XS Z", setElevation},
    {"Read Grid Z", input<readGridZ>},
    {"Read Grid Mat", input<readGridMat>},
    {"Branch Bendiness", switchOn<&S::egc_bendiness>},
    {"Write XS", switchOff<&S::egc_write_xs>},
    {"Write NWK", switchOff<&S::egc_write_nwk>},
    {"Output Nwk", nameOutput<&S::egc_output_nwk_name>},
    {"Output XS", nameOutput<&S::egc_output_xs_name>},
    {"Set XS Buffer Distance", command::value<&S::egc_buffer_distance>},
    {"FLC per Unit Length", command::value<&S::egc_flc_per_length>},
    {"Write Check", switchOn<&S::egc_write_check>},
    {"Spatial Database", command::spatialDatabase},
};

// ---- Outputs

// A run that only cuts the network needs no samples.
void reportKeptTables(const RiverLines& lines) {
  // Called only when sections are to be written, so keepsTable here means a section without
  // samples. If there are branches, the network is still worth making and a warning will do;
  // without them the run ends.
  std::vector<std::string_view> names;
  for (const XS_SECTION_TYPE& section : lines.sections)
    if (section.extract && section.keepsTable) names.push_back(section.attributes.Source);
  if (names.empty()) return;
  constexpr std::string_view hint =
      "          \"Set XS dx\" gives them points. It has to stand behind their layer.";
  if (lines.branchLayers.empty())
    failRun(joined("ERROR - Cross-sections without points: ", listNames(names)), hint);
  msgWrite(1,
           joined("WARNING - Cross-sections without points, whose tables stay as they are: ",
                  listNames(names)),
           hint);
}

// Judges by the first line alone, in capitals or not. A table that can't be opened or has no line
// counts as one without materials.
bool holdsMaterials(const std::string& table) {
  FileUnit file;
  std::string_view heading;
  return file.open(table, FileUnit::Access::read) && file.readLine(heading) &&
         strContainsNoCase(heading, R"("Mat")");
}

// One layer for each that was read, or one for all. Tables lie beside them.
void xs_write_sections_output(S& settings) {
  // The steps build on one another: keepsTable is settled first, then the tables get their names,
  // which the flags need to look into kept ones, and the layers are written with names and flags
  // in place.
  RiverLines& lines = settings.lines;
  std::vector<std::string> names;
  if (settings.egc_output_xs_name.empty()) {
    printLine("\nWriting ", strFromInt(std::ssize(lines.sectionLayers)), ", 1d_xs files.\n");
    for (const std::string& layer : lines.sectionLayers) names.push_back(sectionLayerName(layer));
  } else {
    printLine("\nUsing user-specified output file: ", settings.egc_output_xs_name);
    names = {settings.egc_output_xs_name};
    // xs_write_sections takes the sections of one index. With a single output, those of the second
    // layer, index 1, would otherwise be left out.
    for (XS_SECTION_TYPE& section : lines.sections) section.file_index = 0;
  }
  for (XS_SECTION_TYPE& section : lines.sections)
    section.keepsTable = section.samples.empty() || !settings.egc_write_xs;
  nameTables(lines, names);
  if (settings.egc_write_xs) {
    reportKeptTables(lines);
    // The flag has to agree with the table it stands for. A kept table is asked itself; a new one
    // has materials exactly when the setting says so, as xs_write_csv gets the same setting.
    for (XS_SECTION_TYPE& section : lines.sections)
      if (section.keepsTable ? holdsMaterials(section.tableFile) : settings.egc_material_output)
        section.attributes.Flags = "M";
    // The names were made in the order of the section layers, so i is also the file_index of their
    // sections.
    for (std::size_t i = 0; i < names.size(); ++i) xs_write_sections(names[i], lines.sections, i);
  }
  printLine("\nFinished writing 1d_xs files.");
  if (settings.egc_write_xs) xs_write_csv(lines.sections, settings.egc_material_output);
}

void writeNetworks(const S& settings, std::vector<XS_CHANNEL_TYPE>& channels) {
  const RiverLines& lines = settings.lines;
  const NetworkOutput output{{.exitLossDecimals = 6}, settings.egc_bendiness};
  if (settings.egc_output_nwk_name.empty()) {
    printLine("\nWriting ", strFromInt(std::ssize(lines.branchLayers)), " 1d_nwk files.\n");
    for (std::size_t i = 0; i < lines.branchLayers.size(); ++i)
      xs_write_network(networkLayerName(lines.branchLayers[i]), channels, i, output);
  } else {
    printLine("\nUsing user-specfied output file: ", settings.egc_output_nwk_name);
    // As for the sections: one output takes the channels of all branch layers, so they need the
    // same index.
    for (XS_CHANNEL_TYPE& channel : channels) channel.file_index = 0;
    xs_write_network(settings.egc_output_nwk_name, channels, 0, output);
  }
  printLine("\nFinished writing 1d_nwk file.");
}

void run(const Settings& settings) {
  printLine("\nProcessing .egc File... ");
  if (settings.inputs.size() > 1) failRun("ERROR - Only one .egc file can be specified.");
  printLine("\nInitialising cross-section array...\n   Done.");
  printLine("\nInitialising branches...\n   Done.");
  const std::string file = settings.inputs[0].file();
  printLine("\nOpening input .egc file: ", file);
  S egc;
  RiverLines& lines = egc.lines;
  // The order of the file is the order of the work. An unknown command is warned of and passed
  // over, while an unreadable one ends the run.
  for (ControlLine& line : readControlFile(file)) {
    const CommandResult result = line.apply(commands, egc);
    if (result == CommandResult::unknown) warnOfUnknownCommand(line);
    if (result == CommandResult::unreadable)
      failRun("ERROR - Reading following line in classes file:", joined("\n", line.text(), "\n"));
  }

  if (lines.layerCount() == 0)
    failRun(
        "ERROR - No lines specified.  Please use \"Read GIS XS == \" or \"Read GIS Branch == \".");

  OutputSet outputs;  // layers name the tables: all replace older ones, or none does
  // Has to wait for the last command, since any grid may still fill a sample, and to come before
  // the first output.
  fillGaps(lines.sections, egc.egc_material_output);
  // Goes before the tables are named, as a section without a name of its own takes one from its
  // branch, and before the network is split where sections meet it.
  xs_snap_sections(lines);
  xs_write_sections_output(egc);
  // The ending of the control file stays in the name: "a.egc" gives "a.egc_check.mif".
  if (egc.egc_write_check)
    xs_write_check(file + "_check.mif", lines.sections, egc.egc_material_output);

  std::vector<XS_CHANNEL_TYPE> network = xs_split_network(lines);
  for (const std::string& layer : lines.flcLayers) xs_read_flc(layer, network);
  // Comes after the layers and sets Exit_Loss rather than adding to it, so each channel ends up
  // with this same number.
  if (egc.egc_flc_per_length > 0)
    for (XS_CHANNEL_TYPE& channel : network) channel.attributes.Exit_Loss = egc.egc_flc_per_length;
  if (egc.egc_write_nwk) writeNetworks(egc, network);
  // Stays behind the last output: anything that ends the run further up does so before the names
  // are taken.
  outputs.takeNames();
}

}  // namespace

constexpr Operation operations::channels = {
    .run = run, .check = ignoreOutputName, .reads = Operation::texts};

}  // namespace vortan::cellmorph
