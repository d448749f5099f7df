#include "common/netcdf/file.h"

#include <gtest/gtest.h>
#include <netcdf.h>

#include "common/files/session.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan::test {
namespace {

constexpr int unknownFile = 12345;

void writeLevels(std::vector<float> levels) {
  NetcdfFile file = NetcdfFile::create("levels.nc", NC_NETCDF4);
  const int x = file.addDimension("x", levels.size());
  const int level = file.addVariable("level", NC_FLOAT, {x});
  file.putText(level, "units", "m");
  const char* name = "river";
  ncCall("nf90_put_att", nc_put_att_string, file, level, "long_name", 1, &name);
  ncCall("nf90_put_var(level)", nc_put_var_float, file, level, levels.data());
  file.close();
}

}  // namespace

TEST(NetcdfFile, HoldsWhatWasWritten) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, [] {
    writeLevels({1.5F, 2.5F});
    const NetcdfFile file = NetcdfFile::open("LEVELS.nc");
    const NetcdfVariable level = file.variables().at(0);
    float levels[2];
    ncCall("nf90_get_var(level)", nc_get_var_float, file, 0, levels);
    printLine(level.name, " ", strFromInt(level.dimensions.at(0)), " ",
              strFromInt(static_cast<int>(file.dimensions().at(0).length)), " ",
              shortestText(levels[1]), " ", file.text(0, "units"), " ", file.text(0, "long_name"),
              file.hasAttribute(0, "axis") ? " axis" : "");
    ncPrintLibraryVersion();
  });
  EXPECT_EQ(run.status, 0) << run.output;
  EXPECT_TRUE(run.printed("\nlevel 0 2 2.5 m river\n")) << run.output;
  EXPECT_TRUE(run.printed("Checking netcdf version: \n 4.")) << run.output;
}

TEST(NetcdfFile, FailedCallEndsTheRunAndLeavesTheOlderFile) {
  const TemporaryFolder folder;
  folder.write("levels.nc", "old");
  const ProgramResult run = session(folder, [] {
    NetcdfFile file = NetcdfFile::create("levels.nc", NC_NETCDF4);
    ncCheckStatus(0, "fine");
    ncCall("nf90_sync (levels)", nc_sync, unknownFile);
  });
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(
      run.printed("\nERROR 2720 - With NETCDF call nf90_sync (levels)\n"
                  "    Netcdf error message: NetCDF: Not a valid ID\n"))
      << run.output;
  EXPECT_EQ(folder.read("levels.nc"), "old");
  EXPECT_EQ(folder.names().size(), 1u);
}

// The library itself would read zeros behind the end, and copy a name of any length.
TEST(NetcdfFile, RefusesClassicFilesThatAreNotWhole) {
  const TemporaryFolder folder;
  for (const int format : {0, NC_64BIT_OFFSET, NC_64BIT_DATA}) {
    for (const bool hasTwo : {false, true}) {
      const ProgramResult written = session(folder, [&] {
        NetcdfFile file = NetcdfFile::create("gauges.nc", format);
        const int time = file.addDimension("time", NC_UNLIMITED),
                  letter = file.addDimension("x", 3);
        const int names = file.addVariable("name", NC_CHAR, {time, letter});
        file.putText(names, "long_name", "gauge");
        if (hasTwo) file.addVariable("last", NC_CHAR, {time, letter});
        ncCall("nf90_enddef", nc_enddef, file);
        const std::size_t start[] = {0, 0}, count[] = {5, 3};
        for (int variable = 0; variable <= hasTwo; ++variable)
          ncCall("nf90_put_var", nc_put_vara_text, file, variable, start, count, "abcdefghijklmno");
        file.close();
      });
      ASSERT_EQ(written.status, 0) << written.output;
      const std::string whole = folder.read("gauges.nc");
      const std::size_t end = whole.rfind("mno") + 3;
      const auto opens = [&](const std::string& bytes) {
        folder.write("copy.nc", bytes);
        return session(folder, [] { NetcdfFile::open("copy.nc"); }).status == 0;
      };
      EXPECT_TRUE(opens(whole.substr(0, end)));
      EXPECT_TRUE(opens(whole + "more"));
      for (const std::size_t length : {end - 1, end / 2, std::size_t{30}})
        EXPECT_FALSE(opens(whole.substr(0, length))) << format << " " << length;
    }
  }
  std::string longName("CDF\1\0\0\0\0\0\0\0\12\0\0\0\1\0\0\1\220", 20);
  longName += std::string(400, 'n') + std::string("\0\0\0\1", 4) + std::string(16, '\0');
  folder.write("long.nc", longName);
  const ProgramResult run = session(folder, [] { NetcdfFile::open("long.nc").dimensions(); });
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("A name in it is too long")) << run.output;
}

}  // namespace vortan::test
