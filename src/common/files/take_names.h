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
// asked to free the name, and where nobody answers the files are kept under another: the result is
// the file that was refused, with the reason and that name. Null when all have theirs; then what is
// outdated goes, unless one of them has its name.
const Renaming* takeNames(const std::vector<Renaming>& files,
                          const std::vector<std::string>& outdated, std::string& reason);

}  // namespace vortan
