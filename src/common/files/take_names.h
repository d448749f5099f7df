// The last step of an output: finished files take their names, all together or none.
#pragma once

#include <string>
#include <vector>

namespace vortan {

struct Renaming {
  std::string from;
  std::string to;
};

// Where a file can't be renamed its bytes are copied into place. When that fails too the user is
// asked to free the name, and where nobody answers the files are kept under another. False, with
// the reason and that name, when they didn't take theirs.
bool takeNames(const std::vector<Renaming>& files, std::string& reason);

}  // namespace vortan
