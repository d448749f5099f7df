// GIS layers as most tools use them: objects one by one with their attribute values, and new
// objects with theirs.
//
//   FeatureReader lines(name);
//   while (lines.next("L")) {
//     const std::string id = lines.text(0);
//     const float width = lines.number(1).value_or(5);
//     ...
//   }
//
//   FeatureWriter points(name, "P", {{"Level", GisFieldType::real}});
//   points.writePoint({1, 2}, {12.5});
//   points.close();
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"

namespace vortan {

// What a tool says in its own words. Blank: nothing.
struct FeatureMessages {
  // For each object of another kind than those asked for.
  std::string_view otherKind{};
  // End the run. An object of several parts is read when its message is blank.
  std::string_view severalLines =
      "ERROR - Combined polylines not yet supported.  Please disaggregate.";
  std::string_view severalRings =
      "ERROR - Multiple region objects not yet supported.  Please disaggregate / remove holes.";
  // Ends the run at a text where a number should be; the record follows.
  std::string_view noNumber = "ERROR - Reading following line in classes file:";
};

class FeatureReader {
 public:
  explicit FeatureReader(const std::string& name, const FeatureMessages& messages = {});
  // Further layers of the run carry the projection of this one, too. Ends the run when it has none.
  const GisProjection& get_layer_projection() const;
  const GisProjection& projection() const { return header_.projection; }
  // How far apart two places may lie that are meant to be one: so many metres, or 1e-6 degrees.
  double tolerance(double metres) const;

  // Steps to the next object of the kinds asked for: "P" for points, "L" for lines, "R" for
  // regions, or several of them. The others are passed over. False at the end of the layer.
  bool next(std::string_view letters);

  char letter() const { return letter_; }  // of the object: 'P', 'L' or 'R'
  const GIS_OBJECT_TYPE& object() const { return object_; }
  const std::vector<Point>& points() const { return object_.points; }
  // As messages show them: "object 2 of roads.mif" counts all objects.
  std::string objectName() const;
  std::string vertexCount() const;

  // Values by column, from 0. A column that the layer doesn't have ends the run: where one may be
  // absent, look at the size of fields().
  std::string text(std::size_t column) const;  // "" when there is no value
  std::string name() const;                    // the first text; ends the run without one
  std::optional<float> number(std::size_t column) const;  // nothing when there is no value
  const GisRecord& record() const { return record_; }

  const std::vector<GisField>& fields() const { return header_.fields; }
  GisFormat format() const { return gisLayerFormat(layer_); }
  // After the last object: says which others were passed over, and ends the run when there was none
  // of the kinds asked for.
  void checkFound(std::string_view level = "CHECK") const;

 private:
  const GisValue& value(std::size_t column) const;

  OpenLayer layer_;
  GisHeader header_;
  FeatureMessages messages_;
  GIS_OBJECT_TYPE object_;
  GisRecord record_;
  char letter_ = ' ';
  std::int64_t recordNumber_ = 0, found_ = 0;
  std::string_view wanted_;
  std::map<GisKind, std::int64_t> passedOver_;
};

class FeatureWriter {
 public:
  // The letters as in gisOpenLayer, the decimals as in GisHeader.
  FeatureWriter(const std::string& name, std::string_view letters, std::vector<GisField> fields,
                int decimals = 0);
  // Of the objects that follow, in a MapInfo layer: "Pen (1,59,0)", and a Brush clause for regions.
  void style(std::string_view clause, std::string_view brush = {}) {
    gisSetStyle(layer_, clause, brush);
  }
  void write(GisKind kind, std::span<const Point> points, const GisRecord& record);
  void writePoint(Point point, const GisRecord& record) {
    write(GisKind::point, {&point, 1}, record);
  }
  void writeLine(Point from, Point to, const GisRecord& record) {
    const Point line[] = {from, to};
    write(GisKind::line, line, record);
  }
  // Millions of objects by several threads: see gisWriteObjects.
  void writeAll(GisKind kind, std::size_t count, const GisRule& rule) {
    gisWriteObjects(layer_, kind, count, rule);
  }
  void close() { layer_.close(); }

 private:
  OpenLayer layer_;
  GIS_OBJECT_TYPE object_;
};

}  // namespace vortan
