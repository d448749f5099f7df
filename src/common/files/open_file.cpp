#include "common/files/open_file.h"

#include <algorithm>
#include <string>

#include "common/files/registry.h"

namespace vortan {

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

KeepRule unlessItBegins(std::vector<std::string_view> texts) {
  return [texts = std::move(texts)](const std::string& name) {
    std::size_t longest = 0;
    for (const std::string_view text : texts) longest = std::max(longest, text.size());
    FileUnit file;
    std::string beginning;
    if (file.open(name, FileUnit::Access::read))
      for (std::string_view line; beginning.size() <= longest && file.readLine(line);)
        beginning.append(line) += '\n';
    const bool isOther =
        !beginning.empty() && std::ranges::none_of(texts, [&](std::string_view text) {
          return beginning.starts_with(text);
        });
    return std::string(isOther ? "is another table" : "");
  };
}

}  // namespace vortan
