// GIS layers as the operations along lines and regions use them: objects one by one, each with its
// attribute values, and new objects with their records.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"
#include "common/text/free_format.h"

namespace vortan::cellmorph {

// Objects of other kinds than the one asked for are passed over, each with its record.
class FeatureReader {
 public:
  explicit FeatureReader(const std::string& name);
  // Further layers of the run carry the projection of this one. Ends the run when it has none.
  void get_layer_projection() const;

  // False at the end of the layer.
  bool nextPoint();
  bool nextLine();    // ends the run at a line of several parts
  bool nextRegion();  // ends the run at a region of several rings
  void close() { gisCloseLayer(layer_); }

  const std::vector<GisField>& fields() const { return header_.fields; }
  GisFormat format() const { return gisLayerFormat(layer_); }
  const std::vector<Point>& points() const { return object_.points; }
  std::string vertexCount() const;  // as messages show it
  // The first attribute values. Ends the run when there are fewer or one can't be read; a value
  // that was left out keeps what the variable holds.
  template <typename... Values>
  void read(Values&... values) const {
    FreeFormatReader reader(record_);
    (check(reader.next(values)), ...);
  }
  // The same, where the first one names a file: "north/1.csv" is one value without quotes too.
  template <typename... Values>
  void readNamed(std::string& name, Values&... values) const {
    FreeFormatReader reader(record_);
    check(reader.nextFileName(name));
    (check(reader.next(values)), ...);
  }

 private:
  bool next(bool (*wanted)(const GIS_OBJECT_TYPE& object));
  void check(FreeValue result) const;

  int layer_;
  GisHeader header_;
  GIS_OBJECT_TYPE object_;
  std::string record_;
  std::int64_t recordNumber_ = 0;
};

// An attribute record or a line of a table, value by value.
class RecordText {
 public:
  RecordText& number(double value, int width, int decimals);
  RecordText& integer(std::int64_t value, int width);
  RecordText& text(std::string_view value);  // in quotes
  const std::string& line() const { return line_; }

 private:
  void separate();
  std::string line_;
};

class FeatureWriter {
 public:
  FeatureWriter(const std::string& name, std::string_view letters, std::vector<GisField> fields);
  // Of the objects that follow, in a MapInfo layer: "Pen (1,59,0)".
  void style(std::string_view clause) { gisSetStyle(layer_, clause); }
  void write(GisKind kind, std::span<const Point> points, const RecordText& record);
  void writePoint(Point point, const RecordText& record) {
    write(GisKind::point, {&point, 1}, record);
  }
  void writeLine(Point from, Point to, const RecordText& record) {
    const Point line[] = {from, to};
    write(GisKind::line, line, record);
  }
  void close() { gisCloseLayer(layer_); }

 private:
  int layer_;
  GIS_OBJECT_TYPE object_;
};

}  // namespace vortan::cellmorph
