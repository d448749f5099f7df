// What paths.h asks of the file system: finding files and creating folders.
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <unordered_set>
#include <utility>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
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

// In lower case, as other systems compare names: the letters from À to Þ, too, which have two
// bytes. Older archives unpack names in ANSI, while layers and control files hold UTF-8.
std::string withoutCase(std::string_view name) {
  std::string text = strLower(name);
  windowsLatin1ToUtf8(text);
  for (std::size_t i = 1; i < text.size(); ++i) {
    const auto second = static_cast<unsigned char>(text[i]);
    const bool isLetter = second >= 0x80 && second <= 0x9E && second != 0x97;  // ×
    if (text[i - 1] == '\xC3' && isLetter) text[i] = static_cast<char>(second + 0x20);
  }
  return text;
}

// Adds the paths to files, or to folders, that differ from this one at most in letter case. Files
// in the very folder come first: others count only when it holds none. False when a folder can't be
// searched.
bool findInAnyCase(const std::string& path, bool isFolder, std::vector<std::string>& found) {
  const std::string parent = pathFolder(path);
  const std::string name = withoutCase(pathFileName(path));
  const auto search = [&](const std::string& folder) {
    return forEachEntry(folder, [&](std::string_view entry, bool entryIsFolder) {
      const bool mayBe = entry.size() == name.size() || strHasNonAscii(entry);
      if (entryIsFolder == isFolder && mayBe && withoutCase(entry) == name)
        found.push_back(joined(folder, entry));
    });
  };
  std::error_code failure;
  const bool isThere = parent.empty() || fs::is_directory(parent, failure);
  bool isSearched = isThere && search(parent);
  if ((!isFolder && !found.empty()) || parent.size() < 2) return isSearched;
  std::vector<std::string> others;
  isSearched |= findInAnyCase(parent.substr(0, parent.size() - 1), true, others);
  for (const std::string& other : others)
    if (const std::string folder = pathWithSeparator(other); folder != parent)
      isSearched &= search(folder);
  return isSearched;
}

// Of files and folders, without regard to case.
using Names = std::unordered_set<std::string>;
void addNames(const std::string& folder, Names& names) {
  forEachEntry(folder, [&](std::string_view entry, bool) { names.insert(withoutCase(entry)); });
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

int VNFINDFILENOCASE(std::string_view path, std::string& match) {
  std::vector<std::string> found;
  const bool isSearched = findInAnyCase(pathNativeSeparators(path), false, found);
  match = found.empty() ? "" : found.front();
  return isSearched ? static_cast<int>(found.size()) : -1;
}

std::string findExactFile(std::string_view name) {
  std::string path(name);
  if (isFile(path)) return path;
  path = pathNativeSeparators(name);
  return path != name && isFile(path) ? path : std::string();
}

std::string findBeside(std::string_view file, std::initializer_list<std::string_view> extensions) {
  const std::string stem = pathStripExtension(file);
  for (const std::string_view extension : extensions) {
    for (const std::string& name : {joined(stem, extension), joined(stem, strUpper(extension))})
      if (name != file && !findExactFile(name).empty()) return name;
  }
  return "";
}

std::string findInputFile(std::string_view name) {
  if (std::string exact = findExactFile(name); !exact.empty()) return exact;
  std::string match;
  const int count = VNFINDFILENOCASE(name, match);
  if (count <= 0) return {};
  static std::set<std::string> reported;
  static const RunSettings ofRun(reported);
  if (reported.insert(match).second) {
    msgWrite(1, count == 1 ? joined("CHECK 0125 - Updated case for file ",
                                    pathNativeSeparators(name), " to ", match)
                           : joined("WARNING 0126 - For file ", name, " there are ",
                                    strFromInt(count), " case insensitive matches."));
  }
  return count == 1 ? match : "";
}

std::string findCompanion(std::string_view name) {
  if (std::string exact = findExactFile(name); !exact.empty()) return exact;
  return isFileInAnyCase(name) ? findInputFile(name) : "";
}

bool isFileInAnyCase(std::string_view name) {
  static std::map<std::string, Names> folders;
  static const RunSettings ofRun(folders);
  const std::string path = pathNativeSeparators(name);
  const auto [folder, isNew] = folders.try_emplace(pathFolder(path));
  if (isNew) {
    std::vector<std::string> alike{folder->first};
    findInAnyCase(pathStripTrailingSeparator(folder->first), true, alike);
    for (const std::string& each : alike) addNames(pathWithSeparator(each), folder->second);
  }
  return folder->second.contains(withoutCase(pathFileName(path)));
}

std::vector<std::string> expandWildcards(std::string_view name) {
  const std::string path = pathNativeSeparators(name);
  const std::string pattern = withoutCase(pathFileName(path));
  if (pattern.find_first_of("*?") == std::string::npos || isFile(std::string(name))) {
    return {std::string(name)};
  }
  std::string folder = pathFolder(path);
  if (std::string message; !folder.empty() && !pathCreateFolder(folder, false, message)) {
    std::vector<std::string> folders;
    findInAnyCase(pathStripTrailingSeparator(folder), true, folders);
    if (folders.size() == 1) folder = pathWithSeparator(folders.front());
  }
  std::vector<std::pair<std::string, std::string>> found;  // in lower case, as they are
  forEachEntry(folder, [&](std::string_view entry, bool isFolder) {
    if (isFolder || (entry.starts_with('.') && !pattern.starts_with('.'))) return;
    std::string lower = withoutCase(entry);
    if (matches(lower, pattern)) found.emplace_back(std::move(lower), entry);
  });
  std::sort(found.begin(), found.end());
  std::vector<std::string> files;
  for (const auto& [lower, file] : found) files.push_back(joined(folder, file));
  return files;
}

bool pathCreateFolder(std::string_view folder, bool create, std::string& message) {
  message.clear();
  const std::string path = pathWithSeparator(pathNativeSeparators(folder));
  std::error_code failure;
  if (!create) return fs::is_directory(path, failure);
  if (pathIsOnWindows(path)) {
    message = joined("Could not create directory: ", path, " (a place on a Windows system)");
    return false;
  }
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
