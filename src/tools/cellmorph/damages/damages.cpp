// The run of -damages, and what it writes: a layer of buildings and a table with the same values.
#include "tools/cellmorph/damages/damages.h"

#include <algorithm>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/gis/formats.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/tables.h"

namespace vortan::cellmorph {
namespace {

// The most frequent flood first.
void sortResults(std::vector<DMG_RESULT_TYPE>& results) {
  printLine("\nTotal number of grid files to read: ", strFromInt(std::ssize(results)));
  printLine("\nSorting results grids by frequency: ");
  std::ranges::stable_sort(results, std::ranges::greater{}, &DMG_RESULT_TYPE::aep);
  printLine("   Done");
  printLine("\nOrdered Grids: ");
  std::int64_t number = 0;
  for (const DMG_RESULT_TYPE& result : results)
    printLine("Grid ", strFromInt(++number), " is: ", result.name);
}

struct OutputNames {
  std::string layer, table;
};

OutputNames outputNames(const std::string& given, const DataName& buildings) {
  if (given.empty()) {
    const std::string_view ending = "_Damages";
    return {buildings.beside(ending).text(), joined(buildings.base(), ending, ".csv")};
  }
  printLine("\nUsing specified output file.");
  if (pathExtension(given) == ".csv") return {given + buildings.format(), given};
  const std::string layer = givenLayerName(given, buildings);
  return {layer, DataName(layer).base() + ".csv"};
}

std::vector<GisField> damageFields(const std::vector<DMG_RESULT_TYPE>& results) {
  constexpr int textWidth = 100, longestName = 20;
  std::vector<GisField> fields{{"Prop_Type", GisFieldType::character, textWidth},
                               {"Prop_ID", GisFieldType::character, textWidth},
                               {"FFL", GisFieldType::real},
                               {"Multiplier", GisFieldType::real}};
  for (const DMG_RESULT_TYPE& result : results)
    fields.push_back(
        {strLeft(strToIdentifier(joined("Dmg_", strFromReal(result.aep), "AEP")), longestName),
         GisFieldType::real});
  fields.push_back({"AAD", GisFieldType::real});
  return fields;
}

std::string resultColumns(const std::vector<DMG_RESULT_TYPE>& results) {
  std::string heading;
  for (const DMG_RESULT_TYPE& result : results)
    heading += joined(",Damages ", strFromRealDp(result.aep, 3), " AEP (%)");
  return heading + ",Average Annual Damage";
}

void dmg_write_gis(const OutputNames& names, const DamagesStudy& study,
                   const std::vector<BUILDING_TYPE>& buildings) {
  constexpr float aad = 0;  // not worked out yet
  printLine("Writing building damages data to GIS...");
  OutputSet files;
  FeatureWriter layer(names.layer, "PR", damageFields(study.results));
  const std::string columns = resultColumns(study.results);
  OutputTable table(names.table, "Property Type,Property ID, Floor Level, Multiplier", columns,
                    {"Damages#AEP", "AverageAnnualDamage"});
  printLine("Columns of the layer: Prop_Type,Prop_ID,FFL,Multiplier", columns);
  std::vector<std::string> numbers;
  for (const BUILDING_TYPE& building : buildings) {
    const std::string& curve = study.curves[building.curve].name;
    numbers = {strFromReal(building.ffl), strFromReal(building.multiplier)};
    for (const float damage : building.damage) numbers.push_back(strFromReal(damage));
    numbers.push_back(strFromReal(aad));

    GisRecord record{curve, building.prop_id};
    std::string line = recordLine(record);
    for (const std::string& number : numbers) {
      record.add(number);
      line += joined(",", number);
    }
    layer.write(building.isPoint() ? GisKind::point : GisKind::region, building.points, record);
    table->writeLine(line);
  }
  printLine("\n Finished write building damages data.");
  layer.close();
  table.close();
  files.takeNames();
}

void run(const Settings& settings) {
  printLine("\nDamage Calculation.");
  if (settings.inputs.size() > 1) failRun("ERROR - Only one .dmg file can be specified.");
  DamagesStudy study = readDamagesFile(settings.inputs[0].file());
  if (study.layers.empty())
    failRun("ERROR - No buildings specified.  Please use \"Read GIS Building == \".");

  printLine("\nAllocating memory for GIS data...");
  std::vector<BUILDING_TYPE> buildings;
  printLine("   Done");
  printLine("\nTotal number of building GIS files to read: ", strFromInt(std::ssize(study.layers)));
  for (const std::string& layer : study.layers) {
    printLine("\nReading GIS File: ", layer);
    dmg_read_buildings(study, layer, buildings);
  }
  if (buildings.empty()) failRun("ERROR - No points or regions found in the layers of buildings.");
  sortResults(study.results);
  printLine("\nExtracting Results from grids:");
  for (const DMG_RESULT_TYPE& result : study.results) dmg_calc_res(study, result, buildings);
  printLine("\nDone extracting results from grids");

  const OutputNames names = outputNames(settings.outputName, study.layers[0]);
  printLine("\nOutput GIS File: ", names.layer);
  printLine("Output CSV File: ", names.table);
  dmg_write_gis(names, study, buildings);
}

}  // namespace

constexpr Operation operations::damages = {.run = run, .reads = Operation::texts};

}  // namespace vortan::cellmorph
