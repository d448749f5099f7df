#include "tools/resultcast/times.h"

#include <cmath>

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

// The code for the time of the peak has no text of its own.
bool isCode(float time) {
  return std::abs(time - timeOfPeakCode) < 0.001F || !timeCode(time).text.empty();
}

}  // namespace

TimeCode timeCode(float time) {
  struct Code {
    float time;
    std::string_view text;
  };
  constexpr Code codes[] = {{maximumCode, "Max"},   {minimumCode, "Min"},  {900001, "_time_hMax"},
                            {900002, "_time_VMax"}, {111111, "_MaxValue"}, {222222, "_MaxSource"}};
  for (const Code& code : codes)
    if (std::abs(time - code.time) < 0.001F) return {std::string(code.text)};
  constexpr float exceedance = 100000;
  constexpr float duration = 200000;
  const auto threshold = [time](std::string_view text, float from) {
    return TimeCode{joined(text, strFromRealDp(time - from, 2)), true};
  };
  if (time >= exceedance && time < duration) return threshold("time_exceed_", exceedance);
  if (time >= duration && time < duration + 100000) return threshold("durn_above_", duration);
  return {};
}

float shownTime(float time, const CAST_OPTIONS& options) {
  return options.timesInSeconds && !isCode(time) ? time * 3600 : time;
}

double distanceFromTyped(double time, float typed, const CAST_OPTIONS& options) {
  const bool isInSeconds = options.timesInSeconds && !isCode(static_cast<float>(time));
  return std::abs(time - static_cast<double>(typed) / (isInSeconds ? 3600 : 1));
}

double timeTolerance(const CAST_OPTIONS& options, double usual) {
  if (!options.timeTolerance) return usual;
  return static_cast<double>(*options.timeTolerance) / (options.timesInSeconds ? 3600 : 1);
}

}  // namespace vortan::resultcast
