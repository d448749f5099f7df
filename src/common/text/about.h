// What messages say about the suite itself.
#pragma once

#include <string_view>

namespace vortan {

extern const std::string_view versionText;     // "2027.0.0"
extern const std::string_view supportAddress;  // after "Please contact"
extern const std::string_view manualAddress;   // under which the pages of the manual lie

}  // namespace vortan
