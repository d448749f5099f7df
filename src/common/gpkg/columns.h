// Attribute columns of feature tables: what the declared types are as fields of a layer, and how
// their values stand in a record.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"
#include "common/gis/record.h"
#include "common/gpkg/table.h"

namespace vortan {

// The columns of a table without its key and geometry.
std::vector<GisField> gpkgTableColumns(const GPKG_TABLE& table);
// The field as it is kept here: decimal numbers become integers or real numbers.
GisField gpkgStoredField(GisField field);
std::string gpkgTypeOf(const GisField& field);

// As SQL: the column with its dates in digits, as records have them.
std::string gpkgSelectedValue(const GisField& field);
// A value of the current row. Texts are copied: an output in the same file ends the query. Blanks
// take the place of their line ends, which `hasLineEnds` then tells.
GisValue gpkgValue(GisFieldType type, const SQLITE_STATEMENT& row, int column, KeptTexts& kept,
                   bool& hasLineEnds);

// Binds a value of a record as the field's type wants it; NULL when it is none of that type. A text
// that is longer than the field widens it. The buffer holds what had to be written in another way,
// until the statement has run.
void gpkgBindValue(SQLITE_STATEMENT& statement, int parameter, GisField& field,
                   const GisValue& value, std::string& buffer);

}  // namespace vortan
