#include "common/files/text_files.h"

#include <algorithm>

#include "common/files/registry.h"

namespace vortan {

TextFile::TextFile(std::string_view mode, std::string_view name) {
  ENTEX_OPEN_FREE_UNIT(unit_, mode, name);
  file_ = &fileUnit(unit_);
}

void TextFile::close() { ENTEX_CLOSE_UNIT(unit_); }

KeepRule unlessItBegins(std::vector<std::string_view> texts) {
  return [texts = std::move(texts)](const std::string& name) {
    FileUnit file;
    std::string_view line;
    const bool isOther =
        file.open(name, FileUnit::Access::read) && file.readLine(line) &&
        std::ranges::none_of(texts, [&](std::string_view text) { return line.starts_with(text); });
    return std::string(isOther ? "is another table" : "");
  };
}

OutputText::OutputText(std::string_view name, const KeepRule& keeps)
    : TextFile("O ", claimOutputName(name, keeps)) {}

}  // namespace vortan
