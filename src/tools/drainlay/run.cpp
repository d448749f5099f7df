// drainlay's main routine.
#include "common/files/run.h"

#include <vector>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/gis/layer.h"
#include "common/gis/layer_settings.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/usage.h"

namespace vortan::drainlay {
namespace {

using namespace option;
constexpr Option<LayerSettings> options[] = {
    {"shp", set<&LayerSettings::toShapefile>},
    {"mif", set<&LayerSettings::toMif>},
};

// Every conduit, weir and orifice has a cross-section.
void checkCounts(const SwmmModel& model) {
  const auto text = [](std::size_t count) { return strFromInt(static_cast<std::int64_t>(count)); };
  const std::size_t conduits = model.conduits.size(), weirs = model.weirs.size();
  printLine("\nChecking number of sections matches number of CONDUITS...");
  // Only totals are compared: 3 conduits, 1 weir and 1 orifice call for 5 cross-sections. A name
  // that comes twice counts twice, as NamedItems keeps both items. A mismatch is a warning and
  // does not end the run through failRun.
  if (conduits + weirs + model.orifices.size() == model.xsections.size()) {
    printLine("   Done.");
    return;
  }
  printLine("\nWARNING number of xsection and CONDUITS + ORIFICES + WEIRS do not match.");
  printLine("  Number of conduits: ", text(conduits));
  printLine("  Number of weir: ", text(weirs));
  printLine("  Number of xsections: ", text(model.xsections.size()));
  ENTEX_PAUSE();
}

void nameWhatIsMissing(const SwmmModel& model) {
  const struct {
    std::string_view text;
    // A reference, so the table copies none of the model's lists.
    const std::vector<std::string_view>& links;
  } remarks[] = {
      {"WARNING - Cross-sections without a size: ", model.withoutSize},
      {"WARNING - Transects are missing or have no points: ", model.withoutTransect},
      {"CHECK - Offsets of conduits are not converted: ", model.withOffsets},
      {"CHECK - Pumps and outlets are not converted: ", model.pumpsAndOutlets},
  };
  for (const auto& remark : remarks)
    if (!remark.links.empty()) msgWrite(1, joined(remark.text, listNames(remark.links)));

  if (model.conduitsWithLosses > 0)
    msgWrite(1,
             joined("CHECK - Coefficients of [LOSSES] are not converted. Conduits that have some: ",
                    strFromInt(model.conduitsWithLosses)));
  if (model.usesTransects)
    msgWrite(
        1, "CHECK - Tables of [TRANSECTS] keep the levels of the file.",
        "        SWMM takes their shape alone and puts the lowest point at the conduit's invert.");
}

// The flags are collected while the links and sections are converted, so this belongs after the
// writers. For orifices it is enough that the model has one, of whatever type.
void showChecks(const Conversion& conversion) {
  const struct {
    bool isDue;
    std::string_view text;
  } checks[] = {
      {conversion.hasSections,
       "CHECK - Please check if the 1d_xs, 1d_hw lines are crossing the correct 1d_nwk channels "
       "and only intersect a single channel."},
      {conversion.hasUnsupportedWeirs,
       "CHECK - Please check for unsupported weir types in 1d_nwk denoted with [?] in the TYPE "
       "attribute"},
      {conversion.model.orifices.size() > 0,
       "CHECK - Please check unsupported ORIFICE types in 1d_nwk denoted with [?] in the TYPE "
       "attribute"},
  };
  // The free function, not the member of Conversion: each text that is due is passed on without
  // the count of subjects.
  for (const auto& check : checks)
    if (check.isDue) vortan::warnAndPause(check.text);
}

}  // namespace

void run(const Arguments& arguments) {
  entexRegistry().programName = "drainlay";
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    print(usageText);
    failRun();
  }
  const LayerSettings settings = readLayerSettings(
      arguments, options, {.question = "Please enter the .inp file -> ", .extension = ".inp"});

  // The model keeps views into the texts of this object, so it has to be declared first and live
  // until the last message that names a link.
  const SwmmFile file(settings.input);
  SwmmModel model(file);
  if (file.has("CONDUITS")) checkCounts(model);
  // The conversion refers to the model rather than copying it, so table names that writeLinks
  // gives to orifices are seen by the later steps.
  Conversion conversion = {.model = model,
                           .folder = pathFolder(settings.input),
                           .inputName = pathFileName(settings.input),
                           .extension = settings.extension()};
  giveIds(model);
  OutputSet outputs;  // layers name the tables: all replace older ones, or none does
  if (file.has("CONDUITS") || file.has("WEIRS") || file.has("ORIFICES")) writeLinks(conversion);
  if (file.has("JUNCTIONS")) writeJunctions(conversion);
  writeSections(conversion);
  // Has to follow writeLinks, which names the tables. Before that hasMatrices is false for each
  // orifice and nothing would be written.
  writeOrificeMatrices(conversion);
  // Sections alone are not enough: without a link or a junction written, the run ends here, before
  // the new files take their names.
  if (!conversion.hasOutputs) failRun(joined("ERROR - No network found in ", settings.input));
  outputs.takeNames();
  // The remarks and the checks that wait for the user come after takeNames, so the outputs already
  // have their names while the run is paused.
  nameWhatIsMissing(model);
  showChecks(conversion);
  gisCloseAllLayers();
  finishRun(false, "\nFinished.");
}

}  // namespace vortan::drainlay
