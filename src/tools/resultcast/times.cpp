#include "tools/resultcast/times.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

using enum ResultTime::Kind;

// In the order of testing. A threshold is added to its code.
struct Code {
  ResultTime::Kind kind;
  double code;
  std::string_view text;
};
constexpr Code codes[] = {{maximum, 99999, "Max"},
                          {minimum, -99999, "Min"},
                          {peak, 99999.1, ""},
                          {levelPeak, 900001, "_time_hMax"},
                          {velocityPeak, 900002, "_time_VMax"},
                          {maximumValue, 111111, "_MaxValue"},
                          {maximumSource, 222222, "_MaxSource"},
                          {exceedance, 100000, "time_exceed_"},
                          {duration, 200000, "durn_above_"}};

const Code* codeWith(ResultTime::Kind kind) {
  const Code* found = std::ranges::find(codes, kind, &Code::kind);
  return found == std::end(codes) ? nullptr : found;
}

// 200000.15 is stored as 200000.156. Of the thresholds with the same code the roundest is meant.
double thresholdOf(double code, double from) {
  for (const double parts : {10, 20, 100, 1000}) {
    const double threshold = std::round((code - from) * parts) / parts;
    if (static_cast<float>(from + threshold) == static_cast<float>(code)) return threshold;
  }
  return code - from;
}

// With two decimals, or as many as it has.
std::string thresholdText(double threshold) {
  const auto value = static_cast<float>(threshold);
  std::string text = shortestText(value);
  const std::size_t point = text.find('.');
  return point == std::string::npos || text.size() < point + 4 ? strFromRealDp(value, 2) : text;
}

}  // namespace

ResultTime timeFromCode(float code, double unit) {
  for (const Code& row : codes) {
    if (!ResultTime{row.kind}.hasThreshold()) {
      if (std::abs(code - static_cast<float>(row.code)) < 0.001F) return {row.kind};
    } else if (const double given = static_cast<double>(code);
               given >= row.code && given < row.code + 100000) {
      return {row.kind, thresholdOf(given, row.code)};
    }
  }
  return {moment, static_cast<double>(code) * unit};
}

double codeOf(const ResultTime& time) {
  const Code* row = codeWith(time.kind);
  return (row ? row->code : 0) + time.value;
}

std::string kindText(const ResultTime& time) {
  const Code* row = codeWith(time.kind);
  if (!row) return "";
  return joined(row->text, time.hasThreshold() ? thresholdText(time.value) : "");
}

double timeUnit(bool inSeconds, std::string_view fileUnit) {
  if (!inSeconds || strEqualNoCase(fileUnit, "Seconds")) return 1;
  return strEqualNoCase(fileUnit, "Minutes") ? 60 : strEqualNoCase(fileUnit, "Days") ? 86400 : 3600;
}

NearestTime nearestTime(std::span<const ResultTime> times, double code, double tolerance) {
  if (times.empty()) return {};
  const auto distance = [code](const ResultTime& time) { return std::abs(codeOf(time) - code); };
  const auto nearest = std::ranges::min_element(times, {}, distance);
  const double precision =
      std::abs(code) * static_cast<double>(std::numeric_limits<float>::epsilon());
  return {static_cast<std::size_t>(nearest - times.begin()),
          distance(*nearest) <= std::max(nearest->isMoment() ? tolerance : 0, precision)};
}

}  // namespace vortan::resultcast
