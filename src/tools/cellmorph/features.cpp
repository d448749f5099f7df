#include "tools/cellmorph/features.h"

#include "common/files/paths.h"
#include "common/gis/exits.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::cellmorph {

FeatureReader::FeatureReader(const std::string& name)
    : layer_(gisOpenLayer(name, GisMode::input)), header_(gisReadHeader(layer_)) {}

bool FeatureReader::next(bool (*wanted)(const GIS_OBJECT_TYPE& object)) {
  while (gisObjectType(layer_, object_)) {
    ++recordNumber_;
    if (!gisReadRecord(layer_, record_)) endRunWithMessage("ERROR - Reading attribute record");
    if (record_.ends_with(',')) record_ += ',';  // the last value was left out, not forgotten
    if (object_.points.empty() || !wanted(object_)) continue;
    gisReadObject(layer_, object_, object_.points.size() + object_.partCount());
    return true;
  }
  return false;
}

bool FeatureReader::nextPoint() {
  return next([](const GIS_OBJECT_TYPE& object) {
    return object.kind == GisKind::point ||
           (object.kind == GisKind::multipoint && object.points.size() == 1);
  });
}

bool FeatureReader::nextLine() {
  if (!next([](const GIS_OBJECT_TYPE& object) { return gisIsLine(object.kind); })) return false;
  if (object_.partCount() > 1)
    endRunWithMessage("ERROR - Combined polylines not yet supported.  Please disaggregate.");
  return true;
}

bool FeatureReader::nextRegion() {
  if (!next([](const GIS_OBJECT_TYPE& object) { return object.kind == GisKind::region; }))
    return false;
  if (object_.partCount() > 1)
    endRunWithMessage(
        "ERROR - Multiple region objects not yet supported.  Please disaggregate / remove holes.");
  return true;
}

std::string FeatureReader::vertexCount() const {
  return strFromInt(static_cast<std::int64_t>(gisVertexCount(object_)));
}

void FeatureReader::check(FreeValue result) const {
  if (result == FreeValue::end) {
    std::string message = "ERROR - Reading row";
    appendFixed(message, recordNumber_, 8);
    endRunWithMessage(message + " of .asc file");
  }
  if (result == FreeValue::error)
    endRunWithMessage("ERROR - Reading following line in classes file:", record_);
}

void FeatureReader::get_layer_projection() const {
  printLine("\nGetting Projection...");
  const std::string& name = gisLayerName(layer_);
  const GisProjection& projection = header_.projection;
  const std::string prj = pathStripExtension(name) + ".prj";
  switch (gisLayerFormat(layer_)) {
    case GisFormat::geopackage:
      if (projection.empty()) endRunWithMessage("ERROR - Reading projection");
      break;
    case GisFormat::shapefile:
      if (findInputFile(prj).empty())
        endRunWithMessage(joined("ERROR - Projection file does not exist in folder: ", prj));
      printLine("\nUsing ", prj, " for setting projection.");
      if (!strContainsNoCase(projection.wkt, "PROJCS"))
        endRunWithMessage(joined("ERROR - Unable to find PROJCS line in ", prj));
      printLine("shp Projection: ", projection.wkt);
      break;
    case GisFormat::mif:
      printLine("\nUsing ", name, " for setting projection.");
      if (projection.coordSys.empty())
        endRunWithMessage(joined("ERROR - Unable to find CoordSys line in ", name));
      printLine("mif Projection: ", projection.coordSys);
      break;
    default:
      endRunWithMessage(joined(
          "ERROR - Unable to determine gis file type, expecting .mif or .shp. File: ", name));
  }
  gisSettings().output = projection;
}

void RecordText::separate() {
  if (!line_.empty()) line_ += ',';
}
RecordText& RecordText::number(double value, int width, int decimals) {
  separate();
  appendFixed(line_, value, width, decimals);
  return *this;
}
RecordText& RecordText::integer(std::int64_t value, int width) {
  separate();
  appendFixed(line_, value, width);
  return *this;
}
RecordText& RecordText::text(std::string_view value) {
  separate();
  appendQuoted(line_, strTrim(value));
  return *this;
}

FeatureWriter::FeatureWriter(const std::string& name, std::string_view letters,
                             std::vector<GisField> fields)
    : layer_(gisOpenLayer(name, GisMode::output, letters)) {
  gisWriteHeader(layer_, {.fields = std::move(fields), .projection = {}, .letters = {}});
}

void FeatureWriter::write(GisKind kind, std::span<const Point> points, const RecordText& record) {
  gisInitialiseObject(object_);
  object_.kind = kind;
  object_.points.assign(points.begin(), points.end());
  gisWriteObject(layer_, object_);
  gisWriteRecord(layer_, object_, record.line());
}

}  // namespace vortan::cellmorph
