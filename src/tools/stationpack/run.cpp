// stationpack's main routine.
#include "common/files/run.h"

#include <algorithm>

#include "common/control/command_line.h"
#include "common/files/claims.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stationpack/station_file.h"
#include "tools/stationpack/usage.h"

namespace vortan::stationpack {
namespace {

// Gives back the path as findInputFile() found it, which is also what the output's name is made
// from.
std::string findInput(const std::string& name) {
  printLine("\nSpecified input NetCDF file... ", name);
  std::string found = findInputFile(name);
  if (found.empty()) failRunAtOnce("ERROR - Input NetCDF file does not exist.");
  printLine("   file exists.");
  noteInput({found, ""});
  return found;
}

// The names of the locations of each kind.
std::vector<Names> readLocations(const ResultsFile& results) {
  // One entry for each of resultKinds, in the same order. A kind without locations still gets an
  // empty entry, because readResults() pairs the two by index.
  std::vector<Names> locations;
  for (const ResultKind& kind : resultKinds)
    locations.push_back(locationCount(results, kind) > 0 ? readNames(results, kind) : Names());
  // One kind with names is enough to go on.
  if (std::ranges::all_of(locations, &Names::empty))
    failRunAtOnce(
        joined("ERROR - No Reporting Location data in input NetCDF file: ", results.file.name()));
  return locations;
}

std::vector<StationVariable> readResults(const ResultsFile& results, const Stations& stations,
                                         const std::vector<Names>& locations) {
  // Stands before any values are read. A station's row is one float for each time, so 1000 times
  // ask for 4000 bytes a station.
  requireRoom(results, stations.names().size(), results.times.size() * sizeof(float));
  std::vector<StationVariable> variables;
  for (std::size_t i = 0; i < locations.size(); ++i) {
    const ResultKind& kind = resultKinds[i];
    // A kind without locations gets no variable in the output. valuesOfStations() must not see it
    // either, as it divides by the number of locations.
    if (locations[i].empty()) continue;
    variables.push_back(
        {kind.output, valuesVariable(results, kind),
         valuesOfStations(stations, locations[i], readValues(results, kind), kind.word)});
  }
  return variables;
}

}  // namespace

void run(const Arguments& arguments) {
  printLine("\nstationpack Build: ", versionText, "\n");
  ncPrintLibraryVersion();
  CommandLine line(arguments);
  if (!line.next()) {
    print(usageText);
    failRun();
  }
  entexRegistry().exitPrompt = false;
  const std::string typed = line.argument();
  if (line.next())
    failRunAtOnce("ERROR - Too many input arguments, expecting one input argument.",
                  "Correct Usage is stationpack input_nc.nc");
  // The name is looked up only after the check for a second argument, so a wrong call ends before
  // any file is touched.
  const std::string name = findInput(typed);
  ResultsFile results = openResults(name);
  // The stations must be built from these very lists: Stations::find() knows no other names.
  const std::vector<Names> locations = readLocations(results);
  const Stations stations(locations);
  // "input_results_TS.nc" gives "input_results_TS_FEWS.nc". The arguments are worked out before
  // the call, so results that can't be read end the run before an output is created. The input
  // stays open until afterwards, since attributes are still copied from it.
  NetcdfFile output = writeStationFile(pathStripExtension(name) + "_FEWS.nc", results,
                                       stations.names(), readResults(results, stations, locations));
  printLine("\nClosing input NetCDF file...");
  results.file.close();
  printLine("   Closed.\n\nClosing output NetCDF file...");
  output.close();
  printLine("   Closed.");
  finishRun(true, "\nFinished.");
}

}  // namespace vortan::stationpack
