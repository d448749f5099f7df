// What paths.h asks of the file system: finding files and creating folders.
#include <algorithm>
#include <filesystem>
#include <set>

#include "common/files/paths.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {

namespace fs = std::filesystem;

namespace {

bool isFile(const std::string& name) {
  std::error_code failure;
  const fs::file_status status = fs::status(name, failure);
  return fs::exists(status) && !fs::is_directory(status);
}

// Calls visit(name) for every entry; false when the folder can't be read.
template <typename Visit>
bool forEachEntry(std::string_view folder, const Visit& visit) {
  std::error_code failure;
  fs::directory_iterator entry(folder.empty() ? "." : folder, failure);
  for (; !failure && entry != fs::directory_iterator(); entry.increment(failure)) {
    visit(*entry, entry->path().filename().native());
  }
  return !failure;
}

// "*" stands for any characters, "?" for one, which may have several bytes.
bool matches(std::string_view name, std::string_view pattern) {
  std::size_t afterStar = std::string_view::npos, retry = 0, n = 0, p = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      afterStar = ++p;
      retry = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || pattern[p] == name[n])) {
      ++n;
      while (pattern[p] == '?' && n < name.size() && (name[n] & 0xC0) == 0x80) ++n;
      ++p;
    } else if (afterStar != std::string_view::npos) {
      p = afterStar;
      n = ++retry;
    } else {
      return false;
    }
  }
  return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

}  // namespace

int VNFINDFILENOCASE(std::string_view folder, std::string_view name, std::string& match) {
  match.clear();
  int count = 0;
  const std::string wanted = strLower(name);
  const bool searched = forEachEntry(folder, [&](const auto& entry, const std::string& found) {
    std::error_code failure;
    if (found.size() != wanted.size() || strLower(found) != wanted) return;
    if (entry.is_directory(failure)) return;
    if (count++ == 0) match = found;
  });
  return searched ? count : -1;
}

std::string findExactFile(std::string_view name) {
  std::string path(name);
  if (isFile(path)) return path;
  path = pathNativeSeparators(name);
  return path != name && isFile(path) ? path : std::string();
}

std::string findInputFile(std::string_view name) {
  if (std::string exact = findExactFile(name); !exact.empty()) return exact;
  const std::string path = pathNativeSeparators(name);
  const std::string folder = pathFolder(path);
  std::string match;
  if (path.empty() || VNFINDFILENOCASE(folder, pathFileName(path), match) != 1) return {};
  static std::set<std::string> reported;
  match.insert(0, folder);
  if (reported.insert(match).second) {
    msgWrite(1, joined("CHECK 0125 - Updated case for file ", path, " to ", match));
  }
  return match;
}

std::vector<std::string> expandWildcards(std::string_view name) {
  const std::string path = pathNativeSeparators(name);
  const std::string pattern = strLower(pathFileName(path));
  if (pattern.find_first_of("*?") == std::string::npos || isFile(std::string(name))) {
    return {std::string(name)};
  }
  const std::string folder = pathFolder(path);
  std::vector<std::string> files;
  forEachEntry(folder, [&](const auto& entry, const std::string& found) {
    std::error_code failure;
    if (found.starts_with('.') && !pattern.starts_with('.')) return;
    if (matches(strLower(found), pattern) && !entry.is_directory(failure))
      files.push_back(folder + found);
  });
  std::sort(files.begin(), files.end(), [](const std::string& a, const std::string& b) {
    const int order = strLower(a).compare(strLower(b));
    return order != 0 ? order < 0 : a < b;
  });
  return files;
}

bool pathCreateFolder(std::string_view folder, bool create, std::string& message) {
  message.clear();
  const std::string path = pathWithSeparator(pathNativeSeparators(folder));
  std::error_code failure;
  if (!create) return fs::is_directory(path, failure);
  for (std::size_t end = path.find(pathSeparator); end != std::string::npos;
       end = path.find(pathSeparator, end + 1)) {
    const std::string level = path.substr(0, end + 1);
    if (fs::is_directory(level, failure)) continue;
    // Another run may have made it in the meantime: only the outcome counts.
    fs::create_directory(level, failure);
    if (std::error_code ignored; !failure || fs::is_directory(level, ignored)) continue;
    message = joined("Could not create directory: ", level, " (", failure.message(), ")");
    return false;
  }
  return true;
}

}  // namespace vortan
