// The lines of a .mif file, for programs that compose their own headers and records on the units of
// common/gis/mi.h. Objects and header lines are those of common/gis/mif.h.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

// Leave the unit behind the line that they look for. False after a WARNING.
bool miFindData(int mif);
bool miReadColumnCount(int mif, int& count);
bool miReadAttributeDefinition(int mif, GisField& definition);
// The lines before the columns.
void miCopyHeader(int source, int target);
// Writes those lines: with the CoordSys line, else as they stand in the header file. Where there is
// neither, a WARNING says so and the coordinates have no projection. `bounds` says where they lie;
// when the line or the file does so, it gets that.
void miWriteMifHeader(int mif, std::string_view coordSys, std::string_view headerFile, Box& bounds);

// Whether an object begins with this line; its rest then stands in `rest`.
bool miObjectType(std::string_view line, std::string& rest, GIS_OBJECT_TYPE& object);
// Its coordinates. False when there are none; a part with more vertices than `limit` ends the run.
bool miReadObject(int mif, std::string_view rest, GIS_OBJECT_TYPE& object, std::size_t limit);
void miWriteObject(int mif, const GIS_OBJECT_TYPE& object, std::string_view style1 = {},
                   std::string_view style2 = {});

}  // namespace vortan
