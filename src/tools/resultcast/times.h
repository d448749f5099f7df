// Times of results. Some datasets aren't of one time; a code in its place then tells what they are.
#pragma once

#include <string>

#include "tools/resultcast/options.h"

namespace vortan::resultcast {

inline constexpr float maximumCode = 99999.0F;
inline constexpr float minimumCode = -99999.0F;
inline constexpr float timeOfPeakCode = 99999.1F;

// A code as it stands in names of files: "Max", "time_exceed_0.10"; "" for a time. Those of
// thresholds begin a name of their own.
struct TimeCode {
  std::string text;
  bool isThreshold = false;
};
TimeCode timeCode(float time);

// Files have hours. With -sec the user types and sees seconds.
float shownTime(float time, const CAST_OPTIONS& options);
// In hours, between a time of the file and the one that the user typed.
double distanceFromTyped(double time, float typed, const CAST_OPTIONS& options);
double timeTolerance(const CAST_OPTIONS& options, double usual);

}  // namespace vortan::resultcast
