// The control file of -damages (.dmg).
#include <algorithm>

#include "common/control/commands.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"
#include "tools/cellmorph/damages/damages.h"

namespace vortan::cellmorph {
namespace {

constexpr std::size_t mostLayers = 2000;

constexpr CurveWords curveWords = {
    .start = "Getting damages Curve...",
    .count = "Number of points in damage curve found: ",
    .tooMany = "ERROR - Number of bins exceeds maximum.",
    .tooManyHint =
        "   This can be specified with Maximum Point in Curve == <maximum points> in the .dmg "
        "file.",
    .unreadable = "ERROR - Reading following line in damages curve file:",
    .tooFew = "ERROR - Less than 2 points in damages curve.",
    .notAscending = "ERROR - Depth values in damages curve not increasing."};

void printCounts(std::string_view first, std::string_view second, std::size_t count) {
  const std::string number = strFromInt(static_cast<std::int64_t>(count));
  printLine("\nDebug - ", first, ": ", number);
  printLine("\nDebug - ", second, ": ", number);
}

void addLayer(DamagesStudy& study, ControlLine& line) {
  study.layers.push_back(line.inputName());
  printCounts("nGISF", "k", study.layers.size());
  if (study.layers.size() > mostLayers)
    failRun(joined("ERROR - Number of building polygons exceeds maximum: ",
                   strFromInt(static_cast<std::int64_t>(mostLayers))));
  if (study.layers.size() > 1) {
    printLine("\nProjection check not yet implemented.");
    return;
  }
  FeatureReader layer(study.layers[0]);
  layer.get_layer_projection();
}

void addCurve(DamagesStudy& study, ControlLine& line) {
  printCounts("dmg_curve_%ncurve", "i", study.curves.size() + 1);
  if (std::ssize(study.curves) >= study.maxCurves)
    failRun(
        joined("ERROR - Number of damage curves exceeds maximum: ", strFromInt(study.maxCurves)),
        "   This can be specified with Maximum Damage Curve == <maximum curves> in the .dmg "
        "file.");
  const std::string name = line.behind("Read Curve");
  printLine("\nFound new damages curve: ", name);
  study.curves.push_back(readCurve(name, line.inputName(), study.maxpoints, curveWords));
}

// "Read Result % 1" and "Read Result 0.01" are the same flood. Without "%", neither 20 nor "1 in
// 50" is a probability.
void addResult(DamagesStudy& study, ControlLine& line) {
  if (std::ssize(study.results) >= study.maxResults)
    failRun(joined("ERROR - Number of damages results files exceeds maximum: ",
                   strFromInt(study.maxResults)),
            "   This can be specified with Maximum Results == <maximum results> in the .dmg file.");
  std::string probability = line.behind("Read Result");
  const bool isPercent = probability.find('%') != std::string::npos;
  std::ranges::replace(probability, '%', ' ');
  float aep = 0;
  FreeFormatReader reader(probability);
  const bool isRead = reader.next(aep) == FreeValue::read && readOptionValue(probability, aep);
  const bool hasSecond =
      probability.find_first_of("0123456789", reader.position()) != probability.npos;
  if (!isRead || (!isPercent && (aep > 1 || (aep == 1 && hasSecond)))) return line.refuseValue();
  study.results.push_back({line.inputName(), isPercent ? aep : 100 * aep});
  // A wrong name shows before the work begins.
  const OpenGrid result = gridOpenLayer(study.results.back().name, LayerMode::input);
}

void chooseMethod(DamagesStudy& study, ControlLine& line) {
  if (!line.says("Max") && !line.says("Avg"))
    failRun("ERROR - Unexpected Region Inspection Method use \"Max\" or \"Avg\"");
  study.method = line.says("Max") ? InspectionMethod::maximum : InspectionMethod::average;
}

constexpr Command<DamagesStudy> commands[] = {
    {"Read GIS Building", addLayer},
    {"Read MI Building", addLayer},
    {"Read Curve", addCurve},
    {"Read Result", addResult},
    {"Region Inspection Method", chooseMethod},
    {"Maximum"},  // one of the limits
};

// They hold for the whole file, wherever they stand.
constexpr Command<DamagesStudy> limits[] = {
    {"Maximum Building", command::value<&DamagesStudy::maxBuildings>},
    {"Maximum Vertice", command::value<&DamagesStudy::maxvertices>},
    {"Maximum Vertex", command::value<&DamagesStudy::maxvertices>},
    {"Maximum Damage Curve", command::value<&DamagesStudy::maxCurves>},
    {"Maximum Point in Curve", command::value<&DamagesStudy::maxpoints>},
    {"Maximum Results", command::value<&DamagesStudy::maxResults>},
};

void dmg_scan_sizes(std::vector<ControlLine>& lines, DamagesStudy& study) {
  for (ControlLine& line : lines)
    if (line.apply(limits, study) == CommandResult::unreadable)
      failRun(
          "ERROR - Extracting maximum arrays size as parameter on following line in damages "
          "file:",
          joined("\n", line.text(), "\n"));
  printLine("   Done.");
  const auto show = [](std::string_view of, int most) {
    printLine("\nMaximum number of ", of, ": ", strFromInt(most));
  };
  show("buildings", study.maxBuildings);
  show("vertices in a single building", study.maxvertices);
  show("damages curves", study.maxCurves);
  show("points in damage curve", study.maxpoints);
  show("results grids", study.maxResults);
}

}  // namespace

DamagesStudy readDamagesFile(const std::string& name) {
  DamagesStudy study;
  printLine("\nScanning damages file to determine if maximum array sizes are defined...");
  std::vector<ControlLine> lines = readControlFile(name);
  dmg_scan_sizes(lines, study);
  printLine("\nAllocating memory for damage curves...");
  printLine("   Done");

  printLine("\nOpening damages .dmg file: ", name);
  for (ControlLine& line : lines) {
    const CommandResult result = line.apply(commands, study);
    if (result == CommandResult::unknown) warnOfUnknownCommand(line);
    if (result == CommandResult::unreadable)
      failRun("ERROR - Reading the probability on following line in damages file:",
              joined("\n", line.text(), "\n"),
              "        It is a number up to 1, or has a percent sign: \"% 2\".");
  }
  printLine("\nFinished Read Damages File.");
  printLine("\nDebug - dmg_curve_%ncurve: ", strFromInt(std::ssize(study.curves)));
  printLine("\nDebug - dmg_res_%nRes: ", strFromInt(std::ssize(study.results)));
  return study;
}

}  // namespace vortan::cellmorph
