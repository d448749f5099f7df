// reachlay's main routine.
#include "common/files/run.h"

#include "common/files/command_line.h"
#include "common/files/output_file.h"
#include "common/files/questions.h"
#include "common/files/text_files.h"
#include "common/gis/projection_template.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/reachlay/outputs.h"
#include "tools/reachlay/usage.h"

namespace vortan::reachlay {
namespace {

struct Settings {
  std::string input;
  bool toShapefile = false, toMif = false;
  bool keepsAll = false;  // also what lies beyond the levees
};

constexpr Option<Settings> options[] = {
    {"shp", option::set<&Settings::toShapefile>},
    {"mif", option::set<&Settings::toMif>},
    {"notrim", option::set<&Settings::keepsAll>},
};

Settings readOptions(const Arguments& arguments) {
  Settings settings;
  for (CommandLine line(arguments); line.next();) {
    if (!line.isOption())
      takeInputName(settings.input, line.argument());
    else if (line.apply(options, settings) != OptionResult::applied)
      failRun(joined("ERROR - Unknown option: ", line.argument()));
  }
  if (settings.toShapefile && settings.toMif)
    failRun("ERROR - Both mif and shp outputs specified, please use only one.");
  return settings;
}

}  // namespace

void run(const Arguments& arguments) {
  printBuildAndArguments(arguments);
  if (arguments.empty()) {
    printIndented(usageText);
    finishRun(false);
  }
  const Settings settings = readOptions(arguments);
  const std::string input =
      settleInput(settings.input, {.question = "Please enter the .sdf file (blank to exit)",
                                   .extension = ".sdf",
                                   .blankEnds = true});
  if (settings.toShapefile || settings.toMif)
    takeProjectionBeside(input, settings.toMif ? GisFormat::mif : GisFormat::shapefile,
                         MissingTemplate::endsTheRun);
  InputText file(input);
  std::vector<SDF_SECTION> sections = readSections(*file);
  file.close();
  if (settings.keepsAll)
    for (SDF_SECTION& section : sections) section.levees.clear();
  const std::vector<Profile> profiles = profilesOf(sections);
  if (profiles.empty()) failRun(joined("ERROR - No cross-sections found in ", input));

  const std::string_view extension = settings.toMif ? ".mif" : ".shp";
  OutputSet outputs;  // layers name the tables: all replace older ones, or none does
  writeStreams(input, extension);
  writeSections(input, extension, profiles);
  outputs.takeNames();
  finishRun(false, "\nFinished.");
}

}  // namespace vortan::reachlay
