// Keeping a run's files together: inputs copied and outputs written below one folder, with the
// folders that they come from, and lists of both. Off unless the registry's settings ask for it.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// The path that a file has below the copy root. Its folder is made; a failure ends the run.
void ENTEX_COPY_DESTINATION(std::string& path);
// Copies an input and the files that belong to it: the header and the projection of a grid.
void copyInputFile(const std::string& name);
// Writes the name on the list of inputs (mode with "I"), of outputs ("O") or both.
void ENTEX_LIST_FILE(std::string_view name, std::string_view mode);

}  // namespace vortan
