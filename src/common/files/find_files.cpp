// What paths.h asks of the file system: finding files and creating folders.
#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "common/files/paths.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/folder.h"

namespace vortan {

namespace fs = std::filesystem;

namespace {

bool isFile(const std::string& name) {
  std::error_code failure;
  const fs::file_status status = fs::status(name, failure);
  return fs::exists(status) && !fs::is_directory(status);
}

bool differsAtMostInCase(std::string_view a, std::string_view b) {
  const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c; };
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [&](char x, char y) { return lower(x) == lower(y); });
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
  const bool searched =
      forEachEntry(std::string(folder), [&](std::string_view found, bool isFolder) {
        if (isFolder || !differsAtMostInCase(found, name)) return;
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
  std::vector<std::pair<std::string, std::string>> found;  // in lower case, as they are
  forEachEntry(pathFolder(path), [&](std::string_view entry, bool isFolder) {
    if (isFolder || (entry.starts_with('.') && !pattern.starts_with('.'))) return;
    std::string lower = strLower(entry);
    if (matches(lower, pattern)) found.emplace_back(std::move(lower), entry);
  });
  std::sort(found.begin(), found.end());
  std::vector<std::string> files;
  for (const auto& [lower, file] : found) files.push_back(joined(pathFolder(path), file));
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
