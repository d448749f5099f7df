// Whole runs of stationpack. Inputs are written and outputs read with the netCDF library.
#include <gtest/gtest.h>
#include <netcdf.h>
#include <sys/resource.h>

#include <array>
#include <random>
#include <utility>

#include "common/files/session.h"
#include "common/netcdf/file.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stationpack/name_order.h"
#include "tools/stationpack/results_file.h"

namespace vortan::test {
namespace {

// Runs stationpack as a whole and compares what it leaves on disk. writeResults turns a list of
// Locations into a small netCDF file in a temporary folder, runIn starts the program there, and
// dump turns the resulting file into text, so that one comparison covers dimensions, attributes,
// station order and values. The refusal cases build their own incomplete files, and the last two
// tests call the name sort directly inside a session to catch what it prints. An input has to be
// written and closed before the program starts.
struct Locations {
  std::size_t kind;  // 0 levels, 1 flows, 2 volumes
  // A name with two values, one for each time that writeResults defines.
  std::vector<std::pair<std::string, std::vector<float>>> rows;
  std::string units{};
  // Left at the library's default, no _FillValue attribute is defined.
  float filling = NC_FILL_FLOAT;
};

// The file comes back open so that callers can add dimensions and variables. Of the three
// attributes, history must not reach the output, which the full dump in the first test checks.
NetcdfFile startResults(const std::string& name) {
  NetcdfFile file = NetcdfFile::create(name, NC_NETCDF4);
  file.putText(NC_GLOBAL, "simulation_name", "creek");
  file.putText(NC_GLOBAL, "vortan_build", "2026.1");
  file.putText(NC_GLOBAL, "history", "not copied");
  return file;
}

int addTimes(NetcdfFile& file, int time) {
  const int times = file.addVariable("Time", NC_FLOAT, {time});
  file.putText(times, "units", "hours since 2024-03-01 00:00");
  file.putText(times, "axis", "T");
  return times;
}

// Results at 0 and 0.5 hours. Names are filled up with NULs.
void writeResults(const TemporaryFolder& folder, const std::string& name,
                  const std::vector<Locations>& all, std::size_t nameLength = 32) {
  const ProgramResult written = session(folder, [&] {
    NetcdfFile file = startResults(name);
    const int time = file.addDimension("time", 2);
    const int letters = file.addDimension("letters", nameLength);
    const float hours[] = {0, 0.5F};
    // Values go in while further variables are still to be defined. The netCDF-4 format switches
    // between defining and writing by itself; a classic file would need nc_enddef first.
    ncCall("put", nc_put_var_float, file, addTimes(file, time), hours);
    for (const Locations& locations : all) {
      const stationpack::ResultKind& kind = stationpack::resultKinds[locations.kind];
      const int count = file.addDimension(std::string(kind.count), locations.rows.size());
      const int names = file.addVariable(std::string(kind.names), NC_CHAR, {count, letters});
      const int values = file.addVariable(std::string(kind.values), NC_FLOAT, {count, time});
      if (!locations.units.empty()) file.putText(values, "units", locations.units);
      // The fill value has to be set before the values are put, since the library refuses a change
      // afterwards.
      if (locations.filling != NC_FILL_FLOAT)
        ncCall("fill", nc_def_var_fill, file, values, NC_FILL, &locations.filling);
      std::string text;
      std::vector<float> numbers;
      for (const auto& [location, series] : locations.rows) {
        // The count is unsigned: a name longer than nameLength would wrap it around to a huge
        // number and make append throw.
        text.append(location).append(nameLength - location.size(), '\0');
        // Locations follow one another here, so {1, 2} and {3, 4} become 1 2 3 4. The output has
        // time as its first dimension instead.
        numbers.insert(numbers.end(), series.begin(), series.end());
      }
      ncCall("put", nc_put_var_text, file, names, text.data());
      ncCall("put", nc_put_var_float, file, values, numbers.data());
    }
    file.close();
  });
  // ASSERT_EQ leaves this helper but not the test that called it.
  ASSERT_EQ(written.status, 0) << written.output;
}

// With NC_GLOBAL as the variable, this lists the attributes of the file itself.
std::string attributesOf(const NetcdfFile& file, int variable) {
  std::string text;
  int count = 0;
  ncCall("count", nc_inq_varnatts, file, variable, &count);
  for (int i = 0; i < count; ++i) {
    std::array<char, NC_MAX_NAME + 1> name{};
    ncCall("name", nc_inq_attname, file, variable, i, name.data());
    float number = 0;
    // The library refuses to convert text to a number, which tells the two sorts apart. A numeric
    // attribute has to hold a single value, because the call stores its whole length from this
    // address on.
    const bool isNumber = nc_get_att_float(file, variable, name.data(), &number) == NC_NOERR;
    text += joined("  ", name.data(), "=",
                   isNumber ? shortestText(number) : file.text(variable, name.data()));
  }
  return text + "\n";
}

// The file in lines: dimensions, attributes, each variable with its attributes and values.
std::string dump(const std::string& path) {
  const NetcdfFile file = NetcdfFile::open(path);
  const std::vector<NetcdfDimension> dimensions = file.dimensions();
  std::string text;
  for (const NetcdfDimension& dimension : dimensions)
    text +=
        joined(dimension.name, "=", strFromInt(static_cast<std::int64_t>(dimension.length)), " ");
  text += attributesOf(file, NC_GLOBAL);
  // Counts along with the list, as netCDF numbers variables from 0 in the order of their
  // definition.
  int id = 0;
  for (const NetcdfVariable& variable : file.variables()) {
    std::size_t size = 1;
    text += variable.name + "(";
    for (const int dimension : variable.dimensions) {
      text += dimensions.at(static_cast<std::size_t>(dimension)).name + ",";
      size *= dimensions.at(static_cast<std::size_t>(dimension)).length;
    }
    // Replaces the comma after the last dimension, so a variable needs at least one.
    text.back() = ')';
    text += attributesOf(file, id);
    if (variable.type == NC_CHAR) {
      std::string letters(size, ' ');
      ncCall("get", nc_get_var_text, file, id, letters.data());
      text += letters;
    } else {
      std::vector<double> numbers(size);
      ncCall("get", nc_get_var_double, file, id, numbers.data());
      // A blank follows the last number too, hence the expected lines that end in one.
      for (const double number : numbers) text += shortestText(number) + " ";
    }
    text += "\n";
    ++id;
  }
  return text;
}

// Names go into the input filled up with NULs but are expected in the output filled up with
// blanks.
std::string padded(std::string name, std::size_t length = 32) {
  name.resize(length, ' ');
  return name;
}

// Site1 and SITE1 differ in case alone and become one station under the spelling met first. The
// argument differs in case from the file on disk, and the output takes its name from the file.
TEST(Stationpack, MakesOneStationOfEachName) {
  const TemporaryFolder folder;
  writeResults(folder, "creek_TS.nc",
               {{0, {{"Site1", {1, 2}}, {"10", {3, 4}}, {"9", {5, 6}}}},
                {1, {{"SITE1", {7, 8}}, {"gauge", {9, 10}}}},
                {2, {{"9", {11, -99999}}}}});
  const ProgramResult run = runIn(folder, "stationpack", {"CREEK_ts.nc"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(run.output.ends_with("\nFinished.\n")) << run.output;
  // The names start as Site1, 10, 9, gauge. The first pass moves Site1 past the other three, which
  // makes 3 swaps; the second swaps 10 and 9. A pass without swaps prints no number.
  EXPECT_TRUE(run.printed("Alphanumerically ordering text data... 3 1\n...done\n")) << run.output;
  // Stations stand side by side for one time after the other. H begins with 5 3 -99999 1, the
  // first levels of 9, 10, gauge and Site1; gauge has a flow but no level, so it gets the fill
  // value.
  EXPECT_EQ(
      dump(folder.path("creek_TS_FEWS.nc")),
      "time=2 stations=4 char_leng_name=32   simulation_name=creek  vortan_build=2026.1  "
      "post_adaptor_build=stationpack Build: 2027.0.0  featureType=timeSeries\n"
      "time(time)  units=hours since 2024-03-01 00:00  axis=T\n0 0.5 \n"
      "station_id(stations,char_leng_name)  long_name=station identification code  "
      "cf_role=timeseries_id\n" +
          padded("9") + padded("10") + padded("gauge") + padded("Site1") +
          "\n"
          "H(time,stations)  _FillValue=-99999\n5 3 -99999 1 6 4 -99999 2 \n"
          "Q(time,stations)  _FillValue=-99999\n-99999 -99999 9 7 -99999 -99999 10 8 \n"
          "VOL(time,stations)  _FillValue=-99999\n11 -99999 -99999 -99999 -99999 -99999 -99999 "
          "-99999 \n");
}

TEST(Stationpack, KeepsWholeNamesAndTellsOfRepeatedOnes) {
  const TemporaryFolder folder;
  const std::string start = "a name that is longer than usual: ";
  // The names have 39 letters in a field of 40. The output field is expected to be 39 wide, the
  // longest name, and not the width of the input.
  writeResults(
      folder, "a",
      {{0, {{start + "north", {1, 2}}, {start + "south", {3, 4}}, {start + "north", {5, 6}}}}}, 40);
  const ProgramResult run = runIn(folder, "stationpack", {"a"});
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(
      run.printed("\nWARNING - Several level locations have the name \"" + start + "north\""))
      << run.output;
  const std::string text = dump(folder.path("a_FEWS.nc"));
  EXPECT_NE(text.find("\n" + padded(start + "north", 39) + start + "south\nH("), std::string::npos)
      << text;
  // Of two locations with one name the later wins: north shows 5 and 6 from the third row, not 1
  // and 2 from the first.
  EXPECT_TRUE(text.ends_with("\n5 3 6 4 \n")) << text;

  // Names in a field of 3 still come out in one of 32, the least width.
  writeResults(folder, "short.nc", {{1, {{"b", {1, 2}}}}}, 3);
  EXPECT_EQ(runIn(folder, "stationpack", {"short.nc"}).status, 0);
  EXPECT_NE(dump(folder.path("short_FEWS.nc")).find("\n" + padded("b") + "\nQ("),
            std::string::npos);
}

TEST(Stationpack, KeepsMissingValuesAndUnits) {
  const TemporaryFolder folder;
  // The levels rely on the library's default fill value. The flows declare -999 as their own, yet
  // hold the default too, and both have to come out as -99999.
  writeResults(
      folder, "a.nc",
      {{0, {{"A", {NC_FILL_FLOAT, 2}}}}, {1, {{"A", {-999, NC_FILL_FLOAT}}}, "ft3/s", -999}});
  ASSERT_EQ(runIn(folder, "stationpack", {"a.nc"}).status, 0);
  const std::string text = dump(folder.path("a_FEWS.nc"));
  EXPECT_TRUE(
      text.ends_with("\nH(time,stations)  _FillValue=-99999\n-99999 2 \n"
                     "Q(time,stations)  _FillValue=-99999  units=ft3/s\n-99999 -99999 \n"))
      << text;
}

TEST(Stationpack, ReplacesItsOwnFilesOnly) {
  const TemporaryFolder folder;
  writeResults(folder, "a.nc", {{0, {{"A", {1, 2}}}}});
  ASSERT_EQ(runIn(folder, "stationpack", {"a.nc"}).status, 0);
  const std::string result = folder.read("a_FEWS.nc");
  // Half a file stands for a run that was broken off. The next run has to overwrite it and give
  // the same bytes as before.
  folder.write("a_FEWS.nc", result.substr(0, result.size() / 2));
  EXPECT_EQ(runIn(folder, "stationpack", {"a.nc"}).status, 0);
  // Compared within EXPECT_TRUE, so a failure doesn't print two binary files.
  EXPECT_TRUE(folder.read("a_FEWS.nc") == result) << "one that was cut off is no other's";

  const std::string others = folder.read("a.nc");
  folder.write("a_FEWS.nc", others);
  // The first run has to step aside to a_FEWS_2.nc, as a_FEWS.nc now holds a copy of the input.
  // The second has to replace a_FEWS_2.nc rather than add another file.
  for (int night = 1; night <= 2; ++night)
    EXPECT_EQ(runIn(folder, "stationpack", {"a.nc"}).status, 0);
  EXPECT_TRUE(folder.read("a_FEWS.nc") == others);
  EXPECT_EQ(folder.names(), (std::vector<std::string>{"a.nc", "a_FEWS.nc", "a_FEWS_2.nc"}));
}

TEST(Stationpack, RefusesWhatItCannotConvert) {
  const TemporaryFolder folder;
  folder.write("text.nc", "no netCDF file");
  const ProgramResult written = session(folder, [] {
    NetcdfFile::create("bare.nc", NC_NETCDF4).close();
    startResults("timeless.nc").close();
    NetcdfFile file = startResults("empty.nc");
    addTimes(file, file.addDimension("time", 2));
    file.close();
    file = startResults("nameless.nc");
    addTimes(file, file.addDimension("time", 2));
    // Announces a location but has no variable with its name.
    file.addDimension("nRLL", 1);
    file.close();
    file = startResults("endless.nc");
    // 2^40 floats would take 4 TiB. No values are put, so the file stays tiny and the size has to
    // be refused before memory is asked for.
    addTimes(file, file.addDimension("time", std::size_t{1} << 40));
    file.close();
    file = startResults("wide.nc");
    // Each dimension is modest by itself, but 10,000 times 10,000 floats make 400 MB. The product
    // has to be checked, not just the single lengths.
    const int times = file.addDimension("time", 10'000), levels = file.addDimension("nRLP", 10'000);
    addTimes(file, times);
    file.addVariable("name_water_levels_rl", NC_CHAR, {levels, file.addDimension("letters", 8)});
    file.addVariable("water_levels_rl", NC_FLOAT, {levels, times});
    file.close();
    file = startResults("grid.nc");
    const int x = file.addDimension("x", 2);
    // Found as "time" just like the Time of addTimes, but with two dimensions.
    file.addVariable("time", NC_FLOAT, {x, x});
    file.close();
  });
  ASSERT_EQ(written.status, 0) << written.output;
  const struct {
    std::vector<std::string> arguments;
    std::string message;
  } cases[] = {
      {{"a.nc", "b.nc"},
       "ERROR - Too many input arguments, expecting one input argument.\n"
       "Correct Usage is stationpack input_nc.nc\n"},
      {{"none.nc"}, "ERROR - Input NetCDF file does not exist.\n"},
      {{"text.nc"}, "ERROR 2720 - With NETCDF call nf90_open\n"},
      {{"bare.nc"},
       "ERROR 2720 - With NETCDF call nf90_get_att - simulation_name\n"
       "    Netcdf error message: NetCDF: Attribute not found\n"},
      {{"timeless.nc"}, "ERROR - Unable to find variable \"time\".\n"},
      {{"endless.nc"}, "ERROR - The netCDF file is too small for its dimensions.\n"},
      {{"wide.nc"}, "ERROR - The netCDF file is too small for its dimensions.\n"},
      {{"grid.nc"}, "ERROR - Expecting only 1 dimension for variable \"time\", found: 2\n"},
      {{"empty.nc"}, "ERROR - No Reporting Location data in input NetCDF file: empty.nc\n"},
      {{"nameless.nc"},
       "ERROR 2720 - With NETCDF call nf90_get_var (RL names)\n"
       "    Netcdf error message: NetCDF: Variable not found\n"},
  };
  // Counted before the runs, to show that a refused input leaves no output behind.
  const std::size_t fileCount = folder.names().size();
  for (const auto& refused : cases) {
    const ProgramResult run = runIn(folder, "stationpack", refused.arguments);
    EXPECT_EQ(run.status, 1) << refused.message;
    EXPECT_TRUE(run.printed("\n" + refused.message)) << run.output;
    EXPECT_FALSE(run.printed("Press Enter")) << run.output;
  }
  EXPECT_EQ(folder.names().size(), fileCount);
}

TEST(Stationpack, EndsInOrderOnAFullDisk) {
  const TemporaryFolder folder;
  std::vector<std::pair<std::string, std::vector<float>>> rows;
  for (int i = 0; i < 2000; ++i) rows.push_back({"S" + std::to_string(i), {1, 2}});
  // The input is written before the limit is set. Its 2000 names take 64,000 bytes in the output
  // at 32 each, well over the 20,000 allowed.
  writeResults(folder, "a.nc", {{0, rows}});
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // Lowers the soft limit and keeps the hard one, so that the old value can be put back. Processes
  // started from here inherit it.
  const rlimit smallDisk{20'000, before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &smallDisk);
  const ProgramResult run = runIn(folder, "stationpack", {"a.nc"});
  // Restored before the checks, so that later tests can write again whatever the result.
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(run.status, 1) << run.output;
  EXPECT_TRUE(run.printed("ERROR 2720 - With NETCDF call"));
  // The output begun on the full disk has to be gone.
  EXPECT_EQ(folder.names(), std::vector<std::string>{"a.nc"});
}

TEST(StationNames, StandInTheOrderOfNumbersAndLetters) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, [] {
    // The result lists places in the input: 5 is "#3", before the numbers. Then come 007, 7, 9 and
    // 10 by value, with the equal 007 and 7 in input order. "1\t2" and "1A" are no numbers and
    // follow. Letters come last, without regard to case or outer blanks: a, b, B.
    for (const std::size_t place : stationpack::sort_names_alphanumeric(
             {"b", "1A", "10", "B ", "007", "#3", "7", "1\t2", " a", "9"}))
      print(strFromInt(static_cast<std::int64_t>(place)), " ");
  });
  EXPECT_TRUE(run.output.find("...done\n5 4 6 9 2 7 1 8 0 3 ") != std::string::npos) << run.output;
}

// An exchange sort itself says how many swaps each pass makes.
TEST(StationNames, TellTheSwapsOfEachPass) {
  std::minstd_rand random(1);
  for (const std::size_t count : {0U, 1U, 2U, 20U, 100U}) {
    std::vector<std::string> names(count);
    // Two digits let plain text comparison agree with the order of the numbers. Among 100 names
    // from 70 values some must repeat.
    for (std::string& name : names) name = strFromIntPadded(static_cast<int>(random() % 70), 2);
    const TemporaryFolder folder;
    const ProgramResult run = session(folder, [&] { stationpack::sort_names_alphanumeric(names); });
    std::string passes;
    // Sorts the names in place, so it has to come after the session has used them unsorted.
    // Starting at 1 lets the first pass run, and a pass without swaps ends the loop.
    for (int swaps = 1; swaps > 0;) {
      swaps = 0;
      for (std::size_t i = 1; i < count; ++i) {
        // Equal names stay where they are; swapping them would never end.
        if (names[i - 1] <= names[i]) continue;
        std::swap(names[i - 1], names[i]);
        ++swaps;
      }
      if (swaps > 0) passes += " " + strFromInt(swaps);
    }
    EXPECT_TRUE(run.printed("\nAlphanumerically ordering text data..." + passes + "\n...done\n"))
        << passes << run.output;
  }
}

}  // namespace
}  // namespace vortan::test
