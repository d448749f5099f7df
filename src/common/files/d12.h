// Text files of 12d Model (.12da, .4da): lines of a keyword and its value, and blocks in braces.
// What stands in quotes is a text: braces and "//" mean nothing there, and \" is a quote within it.
// Some programs write "" for that.
#pragma once

#include <string>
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
// Whether it opens a block and holds these words, in any letter case: "data {" and "data_3d {" hold
// "data".
bool d12OpensBlock(std::string_view line, std::string_view words);

// "name" in `name "Kerb"`, with its value.
bool d12IsProperty(std::string_view line, std::string_view keyword, std::string_view& value);
// The first text of a value, without its quotes. One without quotes ends at a blank or comma.
std::string d12Text(std::string_view value);
void d12AppendText(std::string& line, std::string_view text);  // in quotes

}  // namespace vortan
