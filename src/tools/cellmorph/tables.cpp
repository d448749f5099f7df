#include "tools/cellmorph/tables.h"

#include "common/text/text.h"

namespace vortan::cellmorph {

OutputTable::OutputTable(std::string_view name, std::string_view columns, std::string_view more,
                         std::vector<std::string_view> further)
    : OutputText(name, unlessItIsHeaded(columns, std::move(further))) {
  (*this)->writeLine(joined(columns, more));
}

}  // namespace vortan::cellmorph
