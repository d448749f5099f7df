// What programs of the flood model ask of the lines of their control files.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "common/messages/result.h"

namespace vortan {

// Splits at "==". Few commands may stand without a value, others get a WARNING or, when the options
// say so, an ERROR.
bool ctlSplitCommand(std::string_view line, std::string& command, std::string& value);

// One field of a line, without quotes, trimmed; "" when it isn't there. Column 1 and up: between
// commas, where quotes protect a comma. Column 0: after the keyword and its "=", up to a comma.
std::string ctlGetField(std::string_view line, std::string_view keyword, int column);
// The same from the start of the field to the end of the line.
std::string ctlGetFieldRest(std::string_view line, std::string_view keyword, int column);
// The default stands in for a blank field.
int ctlGetInteger(std::string_view line, std::string_view keyword, int column, int defaultValue);
float ctlGetReal(std::string_view line, std::string_view keyword, int column, float defaultValue);

// Reads the first fields of a line; those that hold no number are marked and get -99.
RESULT_T ctlParseRealColumns(std::string_view line, std::span<bool> found, std::span<float> values);

bool ctlHasValue(std::string_view text);  // neither blank nor "NONE"
// "Read GIS ..." and its older forms; the name is what follows directly.
bool ctlHasReadGis(std::string_view line, std::string_view name = {});
bool ctlHasReadMid(std::string_view line, std::string_view name = {});
bool ctlHasWriteGis(std::string_view line, std::string_view name = {});

bool ctlFileInFuture(std::string_view path);
// "VORTAN 2027-03-AB" as 20270302: year, month and release. -99 when the text is no build.
int ctlParseBuildId(std::string_view text);

}  // namespace vortan
