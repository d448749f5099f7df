// XP/SWMM interface files: the flows of a model's locations over time, in one of five layouts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::stormseries {

struct InterfaceFile {
  std::vector<std::string> locationIds;
  std::vector<double> times;              // seconds from midnight of the first step's date
  std::vector<std::vector<float>> flows;  // of each location, one for each time
  std::string_view shortcoming{};         // why not all of its steps are there
};

// Finds out the layout and reads the file up to its end or to the first step that lies 10^7 seconds
// or more from the one before. A file that can't be read or recognised has no times.
InterfaceFile readInterfaceFile(std::string_view name);

}  // namespace vortan::stormseries

// The same for other programs: all arguments by reference but the last two, which give the lengths
// of the file name and of each series name. Texts are padded with blanks. Logical arguments are
// true when their lowest bit is set.
extern "C" void XPREADSWMMINTFILE(const char* fileName, const std::int32_t* allLocations,
                                  char* seriesNames, float* stepTimes, float* flowValues,
                                  const std::int32_t* maxSteps, const std::int32_t* maxLocations,
                                  std::int32_t* stepCount, std::int32_t* seriesCount,
                                  std::int32_t* found, const std::int32_t* countOnly,
                                  std::int64_t fileNameLength, std::int64_t nameLength);
