// The text of .mif files: header and objects, read and written on a file unit.
//
//   Version 300
//   Charset "WindowsLatin1"
//   Delimiter ","
//   CoordSys Earth Projection 8, 116, "m", 153, 0, 0.9996, 500000, 10000000
//   Columns 2
//     ID Integer
//     Name Char(20)
//   Data
//
//   Pline 2
//      500000.000000  6900000.000000
//      500010.000000  6900000.000000
#pragma once

#include <string>
#include <string_view>

#include "common/files/file_unit.h"
#include "common/geometry/box.h"
#include "common/gis/code_page.h"
#include "common/gis/layer.h"

namespace vortan {

// Upper case, without blanks, tabs and quotes: two CoordSys lines of the same projection are then
// equal.
std::string mifNormaliseText(std::string_view text);

// The rest of a line behind its first word, when that is `word` in any case.
bool mifLineStartsWith(std::string_view line, std::string_view word, std::string_view* rest);

// "Depth Decimal(12,3)"
GisField mifAttributeDefinition(std::string_view line);

// The first CoordSys line from the unit's position on; "" when there is none.
std::string mifFindCoordSysLine(FileUnit& mif);

struct MifHeader {
  char delimiter = '\t';
  CodePage codePage;
  std::string coordSys;
  Point factor{1, 1}, shift{0, 0};  // that the file's coordinates still need
  std::vector<GisField> fields;
};
// Leaves the unit behind the "Data" line.
MifHeader mifReadHeader(FileUnit& mif);
// Those of a system without a projection. MapInfo cuts off what lies beyond them.
struct MifBounds {
  Box box;
  std::int64_t place = 0;  // in the file; 0: there are none
  std::size_t room = 0;
};
// "(0, 0) (100, 200)". False when these are no numbers.
bool mifReadBounds(std::string_view text, Box& box);
MifBounds mifWriteHeader(FileUnit& mif, const GisHeader& header);
// Once all objects are known: where the bounds don't hold them, wider ones take their place.
void mifWidenBounds(FileUnit& mif, const MifBounds& bounds, const Box& extent);
// Its lines before the columns.
void mifWriteCoordSys(FileUnit& mif, std::string_view coordSys, std::string_view version = "300",
                      bool isUnicode = false);
// For texts that the Windows code page lacks, once the header has been written for it.
void mifChangeToUnicode(FileUnit& mif);

// Of a region: a triangle has three corners, is closed, and each ring counts one more.
constexpr std::size_t leastRegionVertices = 5;
// The kind of object that begins with this line; the rest is what follows the keyword. False for
// coordinates and for clauses such as Pen, Brush and Center.
bool mifObjectType(std::string_view line, GisKind& kind, std::string_view& rest);
// The coordinates of such an object. The rest may lie in the unit's last line. False for a region
// with too few points.
bool mifReadObject(FileUnit& mif, std::string_view rest, GIS_OBJECT_TYPE& object);
// The next object, whole. False at the end of the file.
bool mifNextObject(FileUnit& mif, GIS_OBJECT_TYPE& object);

struct MifCoordinates {
  bool exact = false;  // degrees in full where the decimals can't hold them
  int decimals = 6;
};
void mifAppendObject(std::string& text, const GIS_OBJECT_TYPE& object, MifCoordinates form = {});

}  // namespace vortan
