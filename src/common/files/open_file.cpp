#include "common/files/open_file.h"

#include <algorithm>
#include <utility>

#include "common/files/registry.h"
#include "common/text/characters.h"
#include "common/text/encodings.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Letters beyond ASCII come in two encodings.
std::string significant(std::string_view heading) {
  std::string text(heading);
  windowsLatin1ToUtf8(text);
  std::erase_if(text, [](char c) { return !isAlnum(c) && c != '_' && (c & 0x80) == 0; });
  return text;
}

std::string whyOther(bool isOwn) { return isOwn ? "" : "is another table"; }

}  // namespace

OpenFile::OpenFile(std::string_view mode, std::string_view name) {
  ENTEX_OPEN_FREE_UNIT(unit_, mode, name);
  file_ = &fileUnit(unit_);
}

OpenFile& OpenFile::operator=(OpenFile&& other) noexcept {
  std::swap(unit_, other.unit_);
  std::swap(file_, other.file_);
  return *this;
}

void OpenFile::close() {
  file_ = nullptr;
  ENTEX_CLOSE_UNIT(unit_);
}

std::string beginningOf(const std::string& name, std::size_t length) {
  FileUnit file;
  std::string beginning;
  if (file.open(name, FileUnit::Access::read))
    for (std::string_view line; beginning.size() < length && file.readLine(line);)
      beginning.append(line) += '\n';
  return beginning;
}

KeepRule unlessItBegins(std::vector<std::string_view> texts) {
  return [texts = std::move(texts)](const std::string& name) {
    std::size_t longest = 1;
    for (const std::string_view text : texts) longest = std::max(longest, text.size());
    const std::string beginning = beginningOf(name, longest);
    return whyOther(beginning.empty() || std::ranges::any_of(texts, [&](std::string_view text) {
                      return beginning.starts_with(text);
                    }));
  };
}

KeepRule unlessItIsHeaded(std::string_view heading, std::vector<std::string_view> further) {
  return [own = significant(heading), further = std::move(further)](const std::string& name) {
    std::string found = headingOf(name);
    const bool isEmpty = found.empty();
    const auto takeOff = [&](std::string_view columns) { return takeOffEnding(found, columns); };
    while (std::ranges::any_of(further, takeOff)) {
    }
    return whyOther(isEmpty || found == own);
  };
}

std::string headingOf(const std::string& name) {
  FileUnit file;
  std::string heading;
  if (file.open(name, FileUnit::Access::read))
    for (std::string_view line; heading.empty() && file.readLine(line);)
      heading = significant(line);
  return heading;
}

}  // namespace vortan
