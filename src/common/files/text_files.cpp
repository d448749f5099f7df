#include "common/files/text_files.h"

#include "common/files/registry.h"

namespace vortan {

TextFile::TextFile(std::string_view mode, std::string_view name) {
  ENTEX_OPEN_FREE_UNIT(unit_, mode, name);
  file_ = &fileUnit(unit_);
}

void TextFile::close() { ENTEX_CLOSE_UNIT(unit_); }

OutputText::OutputText(std::string_view name, const KeepRule& keeps)
    : TextFile("O ", claimOutputName(name, keeps)) {}

}  // namespace vortan
