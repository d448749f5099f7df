// -cp: compares values observed at points with those of a grid.
#include <algorithm>
#include <optional>

#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/classes.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/sampling.h"
#include "tools/cellmorph/surroundings.h"
#include "tools/cellmorph/tables.h"

namespace vortan::cellmorph {
namespace {

// Marks a modelled value, distance or difference that couldn't be had, both here and in the
// outputs. It lies above highestValue, so one comparison with that limit sorts out this mark as
// well as large values from the grid. A float holds it exactly, which lets run test for it with
// ==.
constexpr float notFound = 99999;
constexpr float highestValue = 99998;  // above it, a value counts as none

// ---- Symbols by classes of the difference

struct SymbolClass {
  // It belongs to the class itself; the class begins just above the threshold of the one before.
  float threshold;  // the highest difference of the class
  int shape, colour, size;
};

// The order of the lines is kept, because symbolFor takes the first class that fits. Too few
// classes, thresholds that fall or a line that can't be read end the run before any point is
// looked at.
std::vector<SymbolClass> readSymbols(const std::string& name) {
  printLine("\nReading calibration point config file: ", name);
  printLine("Maximum number of thrsholds: ", strFromInt(mostClasses));
  std::vector<SymbolClass> classes;
  for (const std::string& line :
       readClassLines(name, "ERROR - Number of lines in CP config file exceeds maximum.")) {
    SymbolClass& next = classes.emplace_back();
    if (!readFree(line, next.threshold, next.shape, next.colour, next.size))
      failRun("ERROR - Reading following line in classes file:", line);
  }
  printLine("\nNumber of thresholds in CP file: ", strFromInt(std::ssize(classes)));
  if (classes.size() < 2) failRun("ERROR - Less than two thresholds found.");
  // Equal neighbours pass this test. Of two equal thresholds symbolFor finds the first, so the
  // second class gets no points.
  if (!std::ranges::is_sorted(classes, {}, &SymbolClass::threshold))
    failRun("ERROR - Thresholds in CP config file not in increasing order.");
  printLine("   Finished reading config file.");
  return classes;
}

// With thresholds -1, 0 and 1, a difference of 0.4 gets the symbol of 1, and -3 that of -1, as the
// lowest class has no lower end. 1.2 fits none: it gives a warning and an empty symbol. So does
// the 99999 of a point without a modelled value, unless a threshold is that high.
std::string symbolFor(const std::vector<SymbolClass>& classes, float difference) {
  const auto found = std::ranges::find_if(
      classes, [=](const SymbolClass& c) { return c.threshold >= difference; });
  if (found == classes.end()) {
    printLine("\nWarning above difference is above highest value in config file.");
    return {};
  }
  return joined("Symbol (", strFromInt(found->shape), ",", strFromInt(found->colour), ",",
                strFromInt(found->size), ")");
}

// ---- The comparison

struct Names {
  std::string results, connectors, summary;
};

// Without a name from the user, all three outputs lie beside the point layer. With one, the
// connectors still keep the format of the point layer, even where the results have another.
Names outputNames(const Settings& settings) {
  const DataName points = settings.pointLayer;
  if (settings.outputName.empty())
    return {points.beside("_Res").text(), points.beside("_Cn").text(), points.base() + ".csv"};
  const std::string given = specifiedLayer(settings.outputName, points);
  const DataName results = given;
  const DataName connectors =
      results.format() == points.format() ? results : results.stem + points.format();
  return {given, connectors.beside("_Cn").text(), results.base() + ".csv"};
}

// A dBASE table has one type for all numbers.
bool isFloat(const GisField& field, GisFormat format) {
  return field.type == GisFieldType::real ||
         (isNumber(field.type) && format == GisFormat::shapefile);
}

// The order of these columns is a contract with run and addResults: observed value, label,
// modelled value, difference, distance, then the two extremes. A column added here needs its value
// at the same place there.
std::vector<GisField> resultFields(const FeatureReader& points, bool withExtremes) {
  const std::vector<GisField>& given = points.fields();
  if (given.empty()) failRun("ERROR - Unable to detect any existing attributes.");
  if (!isFloat(given[0], points.format()))
    failRun("ERROR - 1st GIS attribute is not a float type.",
            joined("   Attribute 1 type: ", gisFieldTypeName(given[0].type)));
  if (given.size() < 2)
    failRun("ERROR - Expecting at least 2 GIS attirbutes for input calibration point layer.");
  // The observed column keeps only its name and becomes real. The label keeps its whole
  // definition, whose width run may raise.
  std::vector<GisField> fields{{given[0].name, GisFieldType::real}, given[1]};
  for (const char* name : {"Modelled", "Difference", "Distance"})
    fields.push_back({name, GisFieldType::real});
  if (withExtremes)
    for (const char* name : {"CP_min", "CP_max"}) fields.push_back({name, GisFieldType::real});
  return fields;
}

struct Observation {
  Point position;
  std::optional<float> value;
  std::string label;
  float modelled = notFound;  // when the layer gives it

  // A number above 99998 in the layer counts as not given, so compare asks the grid for that
  // point.
  bool hasModelled() const { return modelled <= highestValue; }
};

// Relies on resultFields having checked that the first two attributes exist. The results of this
// operation have Modelled as their third attribute, so a layer of results that is read again
// brings its old values along and the grid isn't asked for them.
std::vector<Observation> readObservations(FeatureReader& layer) {
  constexpr std::size_t modelled = 2;  // the attribute
  // A column of texts or dates may hold the year of a flood.
  const bool mayHaveModelled =
      layer.fields().size() > modelled && isNumber(layer.fields()[modelled].type);
  std::vector<Observation> observations;
  while (layer.next("P")) {
    Observation& o = observations.emplace_back();
    o.position = layer.points()[0];
    o.value = layer.number(0);
    o.label = layer.text(1);
    if (!o.value) printLine("\nWARNING - Point without observed value: ", o.label);
    // Also keeps the record from being asked for a third attribute in a layer that has just two.
    if (!mayHaveModelled) continue;
    const std::optional<double> given = layer.record()[modelled].real();
    if (given) o.modelled = static_cast<float>(*given);
  }
  // Can be above zero only if there is a third attribute, which is why the message may name it.
  const auto count = std::ranges::count_if(observations, &Observation::hasModelled);
  if (count > 0)
    msgWrite(1,
             joined("CHECK - The attribute \"", layer.fields()[modelled].name,
                    "\" is taken for the modelled value."),
             joined("        The grid isn't asked for ", strFromInt(count),
                    " points. To compare them with it, leave out the third attribute."));
  return observations;
}

struct Comparison {
  float modelled = notFound, distance = notFound;
  // Has three states: a number, 99999 where only the modelled value is missing, and nothing where
  // the observed one is.
  std::optional<float> difference = notFound;  // nothing without an observed value
  // Set only when the grid gave the modelled value; writeConnectors draws a line for it.
  std::optional<NearCell> closest;
  ExtremeCells extremes;
};

// A value in the layer goes before one from the grid. The searches get half of the distances in
// the settings: a cpsd of 10 looks up to 5 from the point. The extremes come from the grid in
// either case.
Comparison compare(const Observation& observed, const Grid& grid, const DataCells& data,
                   const Settings& settings) {
  Comparison result;
  const Point place = observed.position;
  const bool isInside = liesInGrid({&place, 1}, grid);
  if (observed.hasModelled()) {
    result.modelled = observed.modelled;
    // No real distance is negative, so this tells a value of the layer from one that was found in
    // a cell.
    result.distance = -1;
  } else if (isInside && (result.closest = closestCell(grid, data, place, 0.5f * settings.cpsd))) {
    result.modelled = result.closest->value;
    result.distance = result.closest->distance;
  }
  // The closest cell may itself hold a value above the limit. It then gets no connector, and the
  // difference stays 99999.
  if (result.modelled > highestValue) {
    result.closest.reset();
  } else if (observed.value) {
    // Positive where the modelled value is the higher: 2.5 against an observed 2.2 gives 0.3.
    result.difference = result.modelled - *observed.value;
  }
  if (!observed.value) result.difference.reset();
  if (isInside && settings.cpmm) result.extremes = extremeCells(grid, place, 0.5f * *settings.cpmm);
  return result;
}

std::vector<Comparison> compareAll(const std::vector<Observation>& observations, const Grid& grid,
                                   const Settings& settings) {
  // Has its full size before the threads start: each call writes its own element, so none has to
  // wait and the order of the points is kept.
  std::vector<Comparison> results(observations.size());
  const DataCells data(grid);
  inAnyOrder(std::ssize(results), [&](std::int64_t number) {
    const auto i = static_cast<std::size_t>(number);
    results[i] = compare(observations[i], grid, data, settings);
  });
  return results;
}

// Serves the layer and the summary, so both hold the same columns in the same order after the
// first two.
void addResults(GisRecord& record, const Comparison& result, int decimals, bool withExtremes) {
  record.add({result.modelled, 9, 3});
  record.add({result.difference, 9, 3});
  record.add({result.distance, 9, decimals});
  if (!withExtremes) return;
  const auto& [lowest, highest] = result.extremes;
  // Cells that weren't found show by opposite signs: 99999 as the minimum, -99999 as the maximum.
  record.add({lowest ? lowest->value : notFound, 9, 3});
  record.add({highest ? highest->value : -notFound, 9, 3});
}

void writeSummary(const std::string& name, const std::vector<Observation>& observations,
                  const std::vector<Comparison>& results, int decimals, bool withExtremes) {
  OutputTable file(name, R"("Label","Observed","Modelled","Difference","Distance")",
                   withExtremes ? R"(,"Minimum","Maximum")" : "", {"MinimumMaximum"});
  for (std::size_t i = 0; i < results.size(); ++i) {
    // The label stands first here, as in the heading above; in the layer the observed value does.
    GisRecord record{observations[i].label, {observations[i].value, 9, 3}};
    addResults(record, results[i], decimals, withExtremes);
    file->writeLine(recordLine(record));
  }
  file.close();
}

// A line from each point to the cells that gave its values.
void writeConnectors(const std::string& name, const std::vector<Observation>& observations,
                     const std::vector<Comparison>& results, int decimals) {
  FeatureWriter layer(name, "L",
                      {{"distance", GisFieldType::real}, {"cp_type", GisFieldType::character, 20}});
  layer.style("Pen (1,59,0)");
  for (std::size_t i = 0; i < results.size(); ++i) {
    // Gives a point between none and three lines, as each kind of cell may be missing.
    const auto connect = [&](const std::optional<NearCell>& cell, std::string_view type) {
      if (cell)
        layer.writeLine(cell->corner, observations[i].position,
                        {{cell->distance, 9, decimals}, type});
    };
    connect(results[i].closest, "Closest");
    connect(results[i].extremes.lowest, "Min");
    connect(results[i].extremes.highest, "Max");
  }
  layer.close();
}

void run(const Settings& settings) {
  printLine("\nProcessing calibration points.");
  printLine("\nUsing search distance of ", strFromReal(settings.cpsd));
  printLine("   Use -cpsd<distance> input argument to modify.");
  const bool withExtremes = settings.cpmm.has_value();
  if (withExtremes)
    printLine("\nExtracting max/min with search disatnce of ", strFromReal(*settings.cpmm));
  std::vector<SymbolClass> classes;
  if (!settings.configurationFile.empty()) classes = readSymbols(settings.configurationFile);

  FeatureReader layer(settings.pointLayer);
  layer.get_layer_projection();
  // The attributes are checked before the grid is read, so an unfit layer ends the run early.
  std::vector<GisField> fields = resultFields(layer, withExtremes);
  const Names names = outputNames(settings);
  const Grid grid = readInputGrid(settings);
  printLine("\nSearching for Points...\n");
  const std::vector<Observation> observations = readObservations(layer);
  layer.checkFound();
  for (const Observation& each : observations)  // another format may need more room for a label
    fields[1].neededWidth = std::max(fields[1].neededWidth, static_cast<int>(each.label.size()));
  const std::vector<Comparison> results = compareAll(observations, grid, settings);
  // Values given by the layer count too: a single one keeps this warning away, even if the grid
  // gave none.
  if (std::ranges::all_of(results, [](const auto& result) { return result.modelled == notFound; }))
    msgWrite(1,
             "WARNING - No point has a value near it. Do they lie in the same place as the grid?");

  const int decimals = decimalsFor(grid.dx, 3);  // of distances
  FeatureWriter points(names.results, "P", fields);
  for (std::size_t i = 0; i < results.size(); ++i) {
    const std::optional<float> difference = results[i].difference;
    // Without an observed value there is no difference to classify, so symbolFor isn't called and
    // doesn't warn.
    if (!classes.empty()) points.style(difference ? symbolFor(classes, *difference) : "");
    GisRecord record{{observations[i].value, 9, 3}, observations[i].label};
    addResults(record, results[i], decimals, withExtremes);
    points.writePoint(observations[i].position, record);
  }
  points.close();
  writeConnectors(names.connectors, observations, results, decimals);
  printLine("\nWriting summary data to: ", names.summary);
  writeSummary(names.summary, observations, results, decimals, withExtremes);
}

}  // namespace

constexpr Operation operations::calibration = {.run = run, .inputs = Operation::first};

}  // namespace vortan::cellmorph
