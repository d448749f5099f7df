// Which text a value has in a file. Who measures the room that a column needs asks the same
// function as who fills it.
#pragma once

#include <string>
#include <string_view>

#include "common/gis/layer.h"
#include "common/gis/value.h"

namespace vortan {

// Numbers as every program reads them, texts without their trailing blanks. "" where a column of
// numbers can't take the value. The buffer holds what has to be written in another way.
std::string_view storedText(GisFieldType type, const GisValue& value, std::string& buffer);

// Of a column of texts: as declared, or 100, and wider where a value needs it. Other programs
// accept no more than 254; longer texts stay whole where the format has room for them.
int textWidth(const GisField& field);

// The digits of a date or time in a record, spelled out for formats that have no such columns. A
// text that is none passes as it is.
constexpr std::string_view datePattern = "0000-00-00", timePattern = "00:00:00.000",
                           dateTimePattern = "0000-00-00T00:00:00.000";
std::string_view spelledOut(std::string_view digits, std::string_view pattern, std::string& buffer);

}  // namespace vortan
