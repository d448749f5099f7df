// The one routine through which every file is opened on a unit.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// Mode codes. Input: "I " text, "UI", "BI", "SI" bytes, "BE", "DE" bytes with the high byte first,
// "DI" records. Output that replaces: "O ", "F " text, "UO", "BO", "BN", "SO", "LL" bytes. Others:
// "A ", "AB" append, "S ", "SB", "SE", "DX", "IO" read and write.
//
// Echoes what it opens, corrects letter case, asks for a missing name, creates missing folders and
// retries locked files. The unit is 0 afterwards when nothing was opened; the name is the one that
// was opened in the end.
void ENTEX_OPEN(int& unit, std::string& name, std::string_view mode, std::string_view label);

}  // namespace vortan
