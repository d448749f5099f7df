// Parts of paths that common/files/paths.h doesn't have.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

std::string pathBaseNameBeforeLastUnderscore(std::string_view path);  // "r/Run_A_h.asc": "Run_A"
std::string pathUpLevels(std::string_view path, int levels);          // "/a/b/c", 2: "/a/"

}  // namespace vortan
