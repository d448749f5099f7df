/*
 * Works on paths as text, without asking whether they exist.
 */
#include "library/files/paths.h"

#include <filesystem>

#include "common/files/paths.h"

namespace vortan {

namespace fs = std::filesystem;

std::string pathBaseNameBeforeLastUnderscore(std::string_view path) {
  const std::string name = pathBaseName(path);
  // Without "_", rfind gives npos and the name stays whole.
  return name.substr(0, name.rfind('_'));
}

std::string pathUpLevels(std::string_view path, int levels) {
  std::string steps = pathWithSeparator(pathNativeSeparators(path));
  for (int level = 0; level < levels; ++level) steps += "../";
  std::error_code failure;
  const fs::path full = fs::absolute(steps, failure);
  // "/a/b/c/../../" is folded to "/a/" without following links.
  return failure ? pathWithSeparator(path) : full.lexically_normal().string();
}

}  // namespace vortan
