#include "common/text/clock.h"

#include <cmath>
#include <ctime>

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
bool UTC2Seconds(std::string_view text, std::int64_t& seconds) {
  static constexpr struct {
    char before;
    int std::tm::*field;
    int offset, digits, least, most;
  } fields[] = {{'\0', &std::tm::tm_year, 1900, 4, 0, 9999}, {'-', &std::tm::tm_mon, 1, 2, 1, 12},
                {'-', &std::tm::tm_mday, 0, 2, 1, 31},       {'T', &std::tm::tm_hour, 0, 2, 0, 23},
                {':', &std::tm::tm_min, 0, 2, 0, 59},        {':', &std::tm::tm_sec, 0, 2, 0, 60}};
  std::tm time{};
  text = strTrim(text);
  for (const auto& entry : fields) {
    if (entry.before) {
      if (!text.starts_with(entry.before)) return false;
      text.remove_prefix(1);
    }
    int value = 0, digits = 0;
    for (; digits < entry.digits && !text.empty() && text[0] >= '0' && text[0] <= '9'; ++digits) {
      value = value * 10 + (text[0] - '0');
      text.remove_prefix(1);
    }
    if (digits == 0 || value < entry.least || value > entry.most) return false;
    time.*entry.field = value - entry.offset;
  }
  seconds = std::mktime(&time);
  return true;
}

std::string strFromHours(float hours, std::string_view form, char separator) {
  if (strTrimRight(form) == "DECIMAL") {
    if (hours <= -999.995f) return "0000.00";
    const int decimals = hours > 99999.5f ? 0 : hours > 9999.95f ? 1 : 2;
    std::string text;
    appendFixed(text, hours, hours > 999999.5f ? 10 : 0, decimals);
    return text.size() < 7 ? strPadLeft(text, 7, '0') : text;
  }
  // A twentieth of a second more, so that 1.999999 hours are two.
  const float shown = hours + std::copysign(1.3888889e-5f, hours);
  const float whole = std::trunc(shown);
  std::string text = strFromInt(static_cast<std::int64_t>(whole));
  if (hours < 0 && whole == 0) text = "-0";
  text = strPadLeft(text, 6, '0');
  const auto seconds = static_cast<int>(std::abs(shown - whole) * 3600);
  const auto append = [&](int value) { text += separator + strFromIntPadded(value, 2); };
  form = strTrimRight(form);
  if (form == "HHHH:MM:SS" || form == "HHHH:MM") append(seconds / 60);
  if (form == "HHHH:MM:SS") append(seconds % 60);
  return text;
}

}  // namespace vortan
