// GIS vector layers, the same for every format: open, read objects with their records, write them,
// close.
//
// Reading:
//   const OpenLayer layer = gisOpenLayer(name, LayerMode::input);
//   gisReadHeader(layer);
//   while (gisNextObject(layer, object, record)) ...
// Writing:
//   OpenLayer layer = gisOpenLayer(name, LayerMode::output, "PL");
//   gisWriteHeader(layer, {.fields = {{"ID", GisFieldType::character, 20}, ...}});
//   gisWriteObject(layer, object, {"north", 12.5});
//   layer.close();
// Programs that link the suite keep the number that gisOpenLayer gives, and call gisCloseLayer.
//
// Every failure is reported and ends the run, unless a comment says otherwise.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"
#include "common/files/open_number.h"
#include "common/geometry/point.h"
#include "common/gis/value.h"

namespace vortan {

enum class GisFormat { csv = -1, none = 0, mif = 1, shapefile = 2, geopackage = 4 };
enum class LayerMode { input, output };

// ---- Objects

enum class GisKind {
  none,  // an object without geometry
  point,
  multipoint,
  line,           // two points
  polyline,       // one part
  multiPolyline,  // several parts
  region,         // rings, in the order of the file
  text,           // its position, then two opposite corners of its box
  rectangle,      // two opposite corners; it and those below can only be read
  roundedRectangle,
  ellipse,  // without points
  arc       // without points
};

struct GIS_OBJECT_TYPE {
  GisKind kind = GisKind::none;
  std::vector<Point> points{};            // of all parts, one after the other; rings are closed
  std::vector<std::size_t> partStarts{};  // 0-based; empty where there is one part
  std::string text{};                     // of a text object
  bool hasCentre = false;                 // the file names a centre
  Point centre{};

  std::size_t partCount() const { return partStarts.empty() ? 1 : partStarts.size(); }
  std::size_t partBegin(std::size_t part) const {
    return partStarts.empty() ? 0 : partStarts[part];
  }
  std::size_t partEnd(std::size_t part) const {
    return part + 1 < partStarts.size() ? partStarts[part + 1] : points.size();
  }
  std::span<const Point> partPoints(std::size_t part) const {
    return std::span(points).subspan(partBegin(part), partEnd(part) - partBegin(part));
  }
};

// Ready for the next object; memory is kept.
void gisInitialiseObject(GIS_OBJECT_TYPE& object);
bool gisIsLine(GisKind kind);  // line, polyline or polyline of several parts
std::string_view gisKindName(GisKind kind);
// 'P', 'L' or 'R': the letter under which such an object is written; a blank for the others.
char gisLetter(GisKind kind);
// The count that messages and limits know: every ring has one vertex more than it has points.
std::size_t gisVertexCount(const GIS_OBJECT_TYPE& object);

// ---- Headers

enum class GisFieldType {
  character,
  smallInteger,
  integer,
  largeInteger,  // 64 bits
  decimal,       // width and decimals are part of the type
  real,
  logical,
  date,  // 20240301
  time,
  dateTime
};

constexpr bool isNumber(GisFieldType type) {
  return type >= GisFieldType::smallInteger && type <= GisFieldType::real;
}
std::string_view gisFieldTypeName(GisFieldType type);  // as MapInfo writes it: "Char", "Float"

struct GisField {
  std::string name{};
  GisFieldType type = GisFieldType::character;
  int width = 0;  // as declared; 0: the usual one of the type in each format
  int decimals = 0;
  // The room that all values of an input need, once gisMeasure has looked; 0: the usual one is
  // enough.
  int neededWidth = 0;
  int neededDecimals = 0;
  bool isQuoted = true;  // a text in a .mid file: else only where it has to be
};

// A projection as each format writes it. A layer fills the text of its own format; what another
// format needs is worked out from it when it is written.
struct GisProjection {
  std::string wkt{};       // the text of a .prj file, or the definition in a GeoPackage
  std::string coordSys{};  // the CoordSys line of a .mif file
  std::string organization{};
  int code = 0;        // "EPSG" and 28355, where the file says so
  std::string name{};  // in a GeoPackage; else that of the text

  bool empty() const { return wkt.empty() && coordSys.empty() && code == 0; }
  bool operator==(const GisProjection&) const = default;
};

struct GisHeader {
  std::vector<GisField> fields{};
  GisProjection projection{};     // of an output: when empty, the one in the settings
  std::string letters{};          // of the geometry that an input may hold: "P", "LR", ...
  bool exactCoordinates = false;  // of a .mif output: degrees keep all their digits
  int decimals = 0;               // of its coordinates, where they aren't the usual ones
  bool isUnicode = false;         // it has texts with letters that the Windows code page lacks
  // Of an input, once gisMeasure has looked: what no output holds, "heights", and whether there are
  // text objects, whose words only some hold.
  std::vector<std::string_view> lost{};
  bool hasWords = false;
};

// ---- Layers

// A handle is 1 to 100; 0 means no layer. `letters` names the geometry that an output takes: P
// points, L lines, R regions; shapefiles and GeoPackages have a file or table for each of them.
// `acceptTables` admits .dbf and .csv files. 0 when an input shapefile doesn't exist.
int gisOpenLayer(std::string_view fileName, LayerMode mode, std::string_view letters = {},
                 bool acceptTables = false);
void gisCloseLayer(int& gisID);
bool gisIsInput(int gisID);  // false when the handle is free
using OpenLayer = OpenNumber<gisIsInput, gisCloseLayer>;
void gisFlushLayer(int gisID);
// Closes what is still open; true when there was something.
bool gisCloseAllLayers();

// A layer that has been closed and is whole.
struct GisClosedLayer {
  int gisID;
  std::string name;
  GisFormat format;
  LayerMode mode;
  std::string letters;  // as it was opened
  GisProjection projection;
  bool hasObjects;
};
using GisLayerListener = void (*)(const GisClosedLayer& layer);
void gisSetLayerListener(GisLayerListener listener);  // gets every further one

GisFormat gisFormatFromFileName(const DataName& name, bool acceptTables);
GisFormat gisLayerFormat(int gisID);
const std::string& gisLayerName(int gisID);

// ---- Reading

const GisHeader& gisReadHeader(int gisID);
// Looks through the data for what the header of the format doesn't say: which geometry there is and
// how much room the values need. The layer then stands at its beginning.
const GisHeader& gisMeasure(int gisID);
int gisNumberAttributes(int gisID);
std::int64_t gisNumberRecords(int gisID);
std::string gisColNameByIndex(int gisID, int index);  // from 1
void gisGotoBeginningOfData(int gisID);

// Steps to the next object and reads it with its record, which is valid until the next call.
// Objects that can't be used are passed over. Tables have objects without geometry. False: the
// layer has ended.
bool gisNextObject(int gisID, GIS_OBJECT_TYPE& object, GisRecord& record);

// ---- Writing

void gisWriteHeader(int gisID, const GisHeader& header);
void gisWriteObject(int gisID, const GIS_OBJECT_TYPE& object, const GisRecord& record);
// Fills the empty object and record of item `i`; false when it has none. Texts must outlive the
// call.
using GisRule = std::function<bool(std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record)>;
// Writes the objects of items 0 to `count`, which are all of one kind, in their order. Several
// threads call the rule, in any order.
void gisWriteObjects(int gisID, GisKind kind, std::size_t count, const GisRule& rule);
// Two lines that a MIF layer writes behind every further object, such as a Symbol clause.
void gisSetStyle(int gisID, std::string_view line1, std::string_view line2 = {});

// ---- Settings of the run

struct GisSettings {
  std::string spatialDatabase;         // the GeoPackage of layers whose names have no extension
  GisProjection output;                // of new layers
  bool fidIsError = true;              // a first field "fid" outside a GeoPackage
  std::string gridExtension = ".shp";  // of grids that are written as layers
  // Of all layers that the program writes, where it can tell them from others: a .mif or .shp file
  // whose name the user hasn't typed replaces no layer with other columns.
  std::vector<std::vector<GisField>> ownColumns;
};
GisSettings& gisSettings();

}  // namespace vortan
