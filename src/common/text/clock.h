// Points in time and hours as texts.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vortan {

// "2024-03-01T12:30:00" in the machine's standard time to seconds since 1970. False, with the value
// unchanged, when the text is no date.
bool UTC2Seconds(std::string_view text, std::int64_t& seconds);

// Forms: "DECIMAL" ("0012.50"), "HHHH:MM:SS" ("000012:30:00"), "HHHH:MM", others the hours alone.
std::string strFromHours(float hours, std::string_view form, char separator);

}  // namespace vortan
