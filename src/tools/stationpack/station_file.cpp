/*
 * Writes the time series into a new netCDF-4 file in which all variables share one time axis and
 * one list of stations. Dimensions, variables and attributes are defined first; nc_enddef ends
 * that phase, and only then do the values follow. Some attributes are copied straight from the
 * results, whose file must therefore still be open. The caller gets the new file open and closes
 * it.
 */
#include "tools/stationpack/station_file.h"

#include <netcdf.h>

#include <algorithm>

#include "common/files/claims.h"
#include "common/files/paths.h"
#include "common/text/about.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stationpack {
namespace {

constexpr std::size_t leastNameLength = 32;
// Attribute that writeStationFile() puts into its output and by which keepOthers() knows such a
// file again. Both must use the same name.
constexpr const char* builtBy = "post_adaptor_build";

// A KeepRule. Its own files say so, unless they were cut off and can't be read.
std::string keepOthers(const std::string& name) {
  // An empty text means no objection to the name; here there is no file that could be lost.
  if (findExactFile(name).empty()) return "";
  try {
    if (!NetcdfFile::open(name).hasAttribute(NC_GLOBAL, builtBy)) return "isn't an earlier result";
  } catch (const NetcdfError&) {
  }
  return "";
}

void copyAttributes(const NetcdfFile& from, int fromVariable, const NetcdfFile& to, int toVariable,
                    std::string_view owner, std::initializer_list<const char*> names) {
  for (const char* name : names)
    ncCall(joined("nf90_copy_att(", owner, " - ", name, ")"), nc_copy_att, from, fromVariable, name,
           to, toVariable);
}

// Shuffling puts bytes of equal rank side by side, which lets even the lowest deflate level pack
// numbers well. This needs a netCDF-4 file and must come before the variable gets data.
int addPacked(NetcdfFile& file, const char* name, int type, const std::vector<int>& dimensions) {
  constexpr int shuffled = 1, deflated = 1, level = 1;
  const int variable = file.addVariable(name, type, dimensions);
  ncCall(joined("nf90_def_var(", name, ")"), nc_def_var_deflate, file, variable, shuffled, deflated,
         level);
  return variable;
}

// In rows of one length, filled up with blanks.
std::string nameTable(const Names& names, std::size_t length) {
  // The length must be no less than the longest name, or the unsigned subtraction wraps. With 32,
  // a name of 5 characters gets 27 blanks.
  std::string table;
  for (const std::string& name : names) table.append(name).append(length - name.size(), ' ');
  return table;
}

}  // namespace

NetcdfFile writeStationFile(const std::string& name, const ResultsFile& results,
                            const Names& stations, const std::vector<StationVariable>& variables) {
  printLine("\nCreating FEWS compatible NetCDF (.nc) file... ", name);
  NetcdfFile out = NetcdfFile::create(claimOutputName(name, keepOthers), NC_NETCDF4);
  printLine("   Created.");

  // All rows of station_id have one length: 32, or that of the longest name if it is longer.
  std::size_t nameLength = leastNameLength;
  for (const std::string& station : stations) nameLength = std::max(nameLength, station.size());
  const int timeCount = out.addDimension("time", results.times.size());
  const int stationCount = out.addDimension("stations", stations.size());
  const int letterCount = out.addDimension("char_leng_name", nameLength);

  copyAttributes(results.file, NC_GLOBAL, out, NC_GLOBAL, "global",
                 {"simulation_name", "vortan_build"});
  out.putText(NC_GLOBAL, builtBy, joined("stationpack Build: ", versionText));
  out.putText(NC_GLOBAL, "featureType", "timeSeries");

  const int time = addPacked(out, "time", NC_DOUBLE, {timeCount});
  copyAttributes(results.file, results.timeVariable, out, time, "time", {"units", "axis"});
  const int id = out.addVariable("station_id", NC_CHAR, {stationCount, letterCount});
  out.putText(id, "long_name", "station identification code");
  out.putText(id, "cf_role", "timeseries_id");
  std::vector<int> ids;
  for (const StationVariable& variable : variables) {
    // Time comes first and so varies slowest, which is the order valuesOfStations() leaves the
    // values in.
    ids.push_back(addPacked(out, variable.name, NC_FLOAT, {timeCount, stationCount}));
    // Declares as fill value the same number that stands in the values where a station has none,
    // so that readers take it for a gap.
    ncCall(joined("nf90_def_var_fill(", variable.name, ")"), nc_def_var_fill, out, ids.back(),
           NC_FILL, &missing);
    // Results may lack units, so their presence is asked for before they are copied.
    if (nc_inq_attid(results.file, variable.source, "units", nullptr) == NC_NOERR)
      copyAttributes(results.file, variable.source, out, ids.back(), variable.name, {"units"});
  }
  ncCall("nf90_enddef", nc_enddef, out);

  ncCall("nf90_put_var (time)", nc_put_var_double, out, time, results.times.data());
  ncCall("nf90_put_var (station_id)", nc_put_var_text, out, id,
         nameTable(stations, nameLength).c_str());
  // ids and variables run in parallel: the loop above added one ID for each variable.
  for (std::size_t i = 0; i < ids.size(); ++i)
    ncCall(joined("nf90_put_var (", variables[i].name, ")"), nc_put_var_float, out, ids[i],
           variables[i].values.data());
  return out;
}

}  // namespace vortan::stationpack
