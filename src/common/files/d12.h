// Text files of 12d Model (.12da, .4da): lines of a keyword and its value, and blocks in braces.
#pragma once

#include <string_view>

#include "common/files/file_unit.h"

namespace vortan {

// The next line that says something, without its comment ("// ...") and without blanks and tabs
// around it. False at the end of the file; the line is then empty.
bool d12ReadLine(FileUnit& file, std::string_view& line);
// The next row of a block that holds nothing but rows. False behind the last one.
bool d12ReadRow(FileUnit& file, std::string_view& row);

// How many blocks the line opens, less those that it closes.
int d12BlocksOpened(std::string_view line);

}  // namespace vortan
