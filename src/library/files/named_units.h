// The eight named units of the registry, one for each of a program's standing files.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

void OPENER(int slot, int& unit, std::string_view mode, std::string_view label, int required);
void ENTEX_SET_NAME_AND_OPEN(int slot, int& unit, std::string_view name, std::string_view mode,
                             std::string_view label, int required);
void ENTEX_DERIVE_NAME_AND_OPEN(int slot, int& unit, std::string_view mode, std::string_view label,
                                int required, std::string_view prefix);
void ENTEX_OPEN_PREFIXED(int& unit, std::string_view mode, std::string_view prefix,
                         std::string_view suffix);
void ENTEX_OPEN_INPUT_OUTPUT();
void ENTEX_CLEAR_NAME(int slot);
bool NAMED(int slot);
std::string GETNAM(int slot);

}  // namespace vortan
