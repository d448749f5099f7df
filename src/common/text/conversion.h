// Dates, clock texts and character encodings at the suite's borders.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vortan {

// "2024-03-01T12:30:00" in the machine's standard time to seconds since 1970. False, with the value
// unchanged, when the text is no date.
bool UTC2Seconds(std::string_view text, std::int64_t& seconds);

bool isUtf8(std::string_view text);
// Text that is already valid UTF-8 passes unchanged; other text is taken for Latin-1.
std::string strLatin1ToUtf8(std::string_view text);
// UTF-8 in the local 8-bit code page; here that is UTF-8 itself, so valid text passes unchanged.
std::string strUtf8ToLocal(std::string_view text);

// Forms: "DECIMAL" ("0012.50"), "HHHH:MM:SS" ("000012:30:00"), "HHHH:MM", others the hours alone.
std::string strFromHours(float hours, std::string_view form, char separator);

}  // namespace vortan
