#include "tools/cellmorph/tables.h"

#include "common/text/text.h"

namespace vortan::cellmorph {

KeepRule unlessItBegins(std::string_view text) {
  return [text](const std::string& name) {
    FileUnit file;
    std::string_view line;
    const bool isOther = file.open(name, FileUnit::Access::read) && file.readLine(line) &&
                         (text.empty() || !line.starts_with(text));
    return std::string(isOther ? "is another table" : "");
  };
}

OutputTable::OutputTable(std::string_view name, std::string_view columns, std::string_view more)
    : OutputText(name, unlessItBegins(columns)) {
  (*this)->writeLine(joined(columns, more));
}

}  // namespace vortan::cellmorph
