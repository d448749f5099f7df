// The control file of -rf.
#include <algorithm>
#include <cmath>
#include <limits>

#include "common/control/commands.h"
#include "common/files/run.h"
#include "common/gis/formats.h"
#include "common/gis/spatial_database.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/rainfall/rainfall.h"

namespace vortan::cellmorph {
namespace {

using S = RF_SETTINGS_TYPE;

// Handed to readCurve by addHyetograph. The command named in tooManyHint is the one that the
// limits table reads into max_hyetograph_points.
constexpr CurveWords hyetographWords = {
    .start = "Getting rainfall hyetograph...",
    .count = "Number of points in hyetograph found: ",
    .tooMany = "ERROR - Number of data points in hyetogprah exceeds maximum.",
    .tooManyHint = "   Please specify with \"Maximum Points in Hyetograph == \"",
    .unreadable = "ERROR - Reading following line in rainfall hyetograph:",
    .tooFew = "ERROR - Less than 2 points in rainfall hyetograph.",
    .notAscending = "ERROR - Time values in rainfall hyetograph not in ascending order."};

// The first entry whose word the value holds, in any letter case; nullptr: none does.
template <typename Choice, std::size_t count>
const Choice* chosen(const std::pair<std::string_view, Choice> (&choices)[count],
                     const ControlLine& line) {
  // The value need only contain a word, so the order of the entries decides if it holds two: "FLT
  // or TIF" gives FLT. The entry is bound by reference because its address is returned; it points
  // into the caller's array and is valid as long as that array is.
  for (const auto& [word, choice] : choices)
    if (strContainsNoCase(line.value(), word)) return &choice;
  return nullptr;
}

void readCellSize(S& settings, ControlLine& line) {
  if (!readOptionValue(line.value(), settings.cell_size)) return line.refuseValue();
  // Written as a negation so that NaN is refused too, which a test for 0 or less would let
  // through. Later code divides by this size.
  if (!(settings.cell_size > 0))
    failRun(joined("ERROR - Invalud RF GRID CELL SIZE Option: ", line.value()));
}

// Two numbers. More than two come from decimal commas.
template <typename Number>
bool readPair(const ControlLine& line, Number& first, Number& second) {
  // With decimal commas, 1,5 2,5 counts as four numbers and is refused. Without the count it could
  // pass as the pair 1 and 5, since just two values are read.
  return std::abs(strCountNumbers(line.value())) <= 2 && readFree(line.value(), first, second);
}

void readSize(S& settings, ControlLine& line) {
  // The order of the two numbers differs: (X,Y) has the width first, (N,M) has the rows first.
  // With cells of 10, the extents 1000,500 and the counts 50,100 mean the same grid. A file that
  // gives both is refused later, by settleSize.
  bool isRead = true;
  if (line.holds("(X,Y)"))
    isRead = readPair(line, settings.extent_x, settings.extent_y);
  else if (line.holds("(N,M)"))
    isRead = readPair(line, settings.rows, settings.columns);
  else
    failRun("ERROR - Unregonised RF GRID SIZE Option. Expecting \"(X,Y)\" or \"(N,M)\"");
  if (!isRead) line.refuseValue();
}

void readOrigin(S& settings, ControlLine& line) {
  // The origin counts as given from here on, which is what settleSize looks for. A second such
  // line starts again from a new point.
  Point& origin = settings.origin.emplace();
  if (!readPair(line, origin.x, origin.y)) line.refuseValue();
}

void chooseFormat(S& settings, ControlLine& line) {
  // The choice serves the rf_index and rf_fac grids. The rain grids take it only if neither the
  // run's format nor its output name settles one, but NC adds a netCDF file in either case.
  constexpr std::pair<std::string_view, GridFormatCode> formats[] = {{"ASC", GRID_FORMAT_ASC},
                                                                     {"FLT", GRID_FORMAT_FLT},
                                                                     {"NC", GRID_FORMAT_NC},
                                                                     {"TIF", GRID_FORMAT_TIF},
                                                                     {"GPKG", GRID_FORMAT_GPKG}};
  const GridFormatCode* format = chosen(formats, line);
  if (!format)
    failRun("ERROR - Unregonised RF GRID Format Option. Expecting \"ASC\", \"FLT\" or \"NC\"");
  settings.grid_format = *format;
}

void chooseMethod(S& settings, ControlLine& line) {
  // Letter case does not matter, so "POLY" finds "Poly".
  constexpr std::pair<std::string_view, RainfallMethod> methods[] = {
      {"Poly", RainfallMethod::polygons},
      {"TIN", RainfallMethod::triangles},
      {"IDW", RainfallMethod::distances}};
  const RainfallMethod* method = chosen(methods, line);
  if (!method)
    failRun(
        "ERROR - Unregonised RF Interpolation Method Option. Expecting \"POLY\", \"TIN\" or "
        "\"IDW\"",
        joined("    Found: ", line.value()));
  settings.method = *method;
}

void takeProjection(S& settings, const std::string& layerName) {
  // The first projection that is not empty stays, so the order of the layers in the control file
  // decides. A layer without one leaves the choice to the next.
  if (!settings.projection.empty()) return;
  // Opened just for its projection; the features are read by another reader.
  FeatureReader layer(layerName);
  settings.projection = layer.projection();
}

void readPoints(S& settings, ControlLine& line) {
  const std::string name = line.inputName();
  takeProjection(settings, name);
  // Points are appended, so several such lines add up. Their order matters, because a point's
  // index is also the number of its gauge in the method by distances.
  rf_read_points(name, settings.points);
}

// The template argument is the list that the layer joins, so that polygons and triangles share
// this code. Layers are merely noted here: they can be read into cells only when the grid's size
// and origin are settled.
template <auto layers>
void addLayer(S& settings, ControlLine& line) {
  if (line.value().empty()) return line.refuseValue();
  (settings.*layers).push_back(withSpatialDatabase(line.inputName()));
  // Taken from the list's last entry, so that the projection is read under the same full name as
  // the features later on.
  takeProjection(settings, (settings.*layers).back());
}

void addHyetograph(S& settings, ControlLine& line) {
  // This name ties the curve to its points and polygons: gaugeOf looks for it by their name
  // attribute.
  const std::string name = line.behind("Rainfall Hyetograph");
  printLine("New hyetogrpah :", name);
  // The limit is already final, even if its command stands further down, because rf_scan_sizes has
  // gone through the whole file before.
  settings.hyetographs.push_back(
      readCurve(name, line.inputName(), settings.max_hyetograph_points, hyetographWords));
}

// The two "Maximum" entries have no action, since the limits table has already taken their values.
// They must still be listed, or the second pass would refuse them as unknown commands.
constexpr Command<S> commands[] = {
    {"RF GRID Cell Size", readCellSize},
    {"RF GRID Size", readSize},
    {"RF GRID Origin", readOrigin},
    {"Read GIS RF Points", readPoints},
    {"RF Grid Format", chooseFormat},
    {"Rainfall Hyetograph", addHyetograph},
    {"RF Interpolation Method", chooseMethod},
    {"IDW Max Point", command::value<&S::idw_max_points>},
    {"IDW Max Distance", command::value<&S::idw_max_distance>},
    {"IDW Exponent", command::value<&S::idw_exponent>},
    {"Maximum RF Locations"},
    {"Maximum Points in Hyetograph"},
    {"Read GIS RF Polygon", addLayer<&S::polygonLayers>},
    {"Read GIS RF Triangle", addLayer<&S::triangleLayers>},
    {"Spatial Database", command::spatialDatabase},
};

// They hold for the whole file, wherever they stand.
constexpr Command<S> limits[] = {
    {"Maximum RF Locations", command::value<&S::max_locations>},
    {"Maximum Points in Hyetograph", command::value<&S::max_hyetograph_points>},
};

void rf_scan_sizes(std::vector<ControlLine>& lines, S& settings) {
  // Most commands are unknown to the limits table, and that is no error here: the second pass
  // judges them. Only a limit whose value cannot be read ends the run.
  for (ControlLine& line : lines)
    if (line.apply(limits, settings) == CommandResult::unreadable)
      failRun(
          "ERROR - Extracting maximum arrays size as parameter on following line in rainfall "
          "control file:",
          joined("\n", line.text(), "\n"));
  printLine("   Done.");
  printLine("\nMaximum number of rainfall locations: ", strFromInt(settings.max_locations));
  printLine("\nMaximum number of points in hyetograph: ",
            strFromInt(settings.max_hyetograph_points));
}

// The run takes its times from the first hyetograph and uses one step number for the values of all
// of them, so they must agree in count and times.
void checkTimes(const std::vector<CURVE_TYPE>& hyetographs) {
  printLine("\nChecking rainfall hyetographs have consistent times.");
  if (hyetographs.empty()) failRun("ERROR - No rainfall hyetogrpahs specified.");
  const CURVE_TYPE& first = hyetographs[0];
  for (const CURVE_TYPE& other : hyetographs) {
    const std::string message =
        joined("ERROR - Rainfall times in hyteographs do not match. Names: ", first.name, " and ",
               other.name);
    // The counts must be compared before the loop, which uses indexes of the first curve on the
    // other one.
    if (other.x.size() != first.x.size()) failRun(message);
    // Times may differ by rounding: 0.5 and 0.5005 pass as the same step, 0.5 and 0.502 do not.
    for (std::size_t t = 0; t < first.x.size(); ++t)
      if (std::abs(first.x[t] - other.x[t]) > 0.001F)
        failRun(message,
                joined("    Times for timestep ", strFromInt(static_cast<std::int64_t>(t) + 1),
                       " are ", strFromReal(first.x[t]), " and ", strFromReal(other.x[t])));
  }
  printLine("   OK.");
}

void settleSize(S& settings) {
  if (settings.rows >= 1 && settings.extent_x > 0)
    failRun("ERROR - Both \"Grid Size (X,Y) == \" and \"Grid Size (N,M) ==\" specified.");
  // Leaves rows and columns as they are when the size was given as (N,M), since the extents are
  // then still 0.
  if (settings.extent_x > 0 && settings.extent_y > 0 && settings.cell_size > 0) {
    printLine("\nDetermining rainfall grid size.");
    const auto cells = [&](double extent) {
      // Rounded to the nearest whole cell: with cells of 10, an extent of 1004 gives 100 cells and
      // one of 1006 gives 101. A count too large for an int becomes 0, because converting it would
      // be undefined, and the check below then refuses the grid.
      const double count = std::round(extent / settings.cell_size);
      return count < std::numeric_limits<int>::max() ? static_cast<int>(count) : 0;
    };
    settings.rows = cells(settings.extent_y);
    settings.columns = cells(settings.extent_x);
  }
  printLine("\nRainfall Grid Dimensions (N,M): ", strFromInt(settings.rows), ",",
            strFromInt(settings.columns));
  // Catches a size or cell size that was never given, as both start at 0, and an extent below half
  // a cell, which rounds to 0.
  if (settings.rows < 1 || settings.columns < 1 || settings.cell_size <= 0)
    failRun("ERROR - Rainfall grid dimensions are invalid.");
  // headerOf reads the origin without asking whether there is one.
  if (!settings.origin)
    failRun("ERROR - Rainfall grid origin not specified.  Please use \"RF Grid Origin == \"");
}

}  // namespace

RF_SETTINGS_TYPE readRainfallFile(const std::string& name) {
  RF_SETTINGS_TYPE settings;
  printLine("\nScanning rainfaill control file to determine if maximum array sizes are defined...");
  // Read once and gone through twice: first for the limits, then for the commands in the order of
  // the file.
  std::vector<ControlLine> lines = readControlFile(name);
  rf_scan_sizes(lines, settings);
  printLine("\nAllocating memory for rainfall curves...");
  printLine("   Done");

  printLine("\nOpening rainfall control file file: ", name);
  for (ControlLine& line : lines) {
    const CommandResult result = line.apply(commands, settings);
    if (result == CommandResult::unknown)
      failRun(joined("ERROR - Unregonised Rainfall control file command: ", line.text()));
    if (result == CommandResult::unreadable)
      failRun(joined("ERROR - Reading line number in rainfall control file: ", line.text()));
  }
  printLine("\nFinished first processing rf control file.");
  // This has to stop here, because sharesOf treats every method other than polygons and triangles
  // as distances.
  if (settings.method == RainfallMethod::none)
    failRun(
        "ERROR - Rainfall Interpolation method not specified.  Please use \"RF Interpolation "
        "Method == \"");
  checkTimes(settings.hyetographs);
  settleSize(settings);
  return settings;
}

}  // namespace vortan::cellmorph
