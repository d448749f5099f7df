#include "tools/resultcast/vector_objects.h"

#include <algorithm>
#include <cmath>

#include "common/geometry/angles.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

constexpr float usualSlant = 12;  // the head's half angle is 180 degrees divided by it
constexpr float leastComponent = 0.001F;

std::string symbol(float speed, float angle, const std::optional<float>& largest) {
  int size = 10;
  if (largest && *largest > 0.001F)
    size = static_cast<int>(std::lround(std::min(speed / *largest, 1.0F) * 46)) + 2;
  std::string text = "    Symbol (100,16711680,";
  appendFixed(text, size, 3);
  text += ",\"MapInfo Cartographic\",0,";
  appendFixed(text, static_cast<int>(std::lround(angle)) - 90, 4);
  return text + ")";
}

}  // namespace

VectorObjects::VectorObjects(const CAST_OPTIONS& options, double unitLength)
    : options_(options),
      scale_(static_cast<float>(static_cast<double>(options.scaleFactor) *
                                (unitLength > 0 ? unitLength : 1.0))),
      slant_(options.arrowSlant > 0 ? options.arrowSlant : usualSlant) {
  if (!options.vectorOutput) return;
  printLine("\n\nUsing ", options.arrowSlant > 0 ? "user defined" : "default",
            " arrow head slant of ", strFromReal(slant_));
}

std::vector<GisField> VectorObjects::fields(std::string_view ofSpeed) const {
  constexpr GisFieldType real = GisFieldType::real;
  std::vector<GisField> fields{{std::string(ofSpeed), real}};
  if (options_.verbose || !options_.vectorOutput) fields.push_back({"Angle", real});
  if (options_.verbose)
    for (const char* name : {"X_component", "Y_component", "Bearing"})
      fields.push_back({name, real});
  return fields;
}

GisRecord VectorObjects::record(float u, float v) const {
  const float speed = std::sqrt(u * u + v * v);
  const float angle = atan2Degrees(static_cast<double>(v), static_cast<double>(u));
  const auto value = [](float number, int width, int decimals) {
    return GisValue(static_cast<double>(number), width, decimals);
  };
  const GisValue magnitude =
      options_.precisionDecimals
          ? value(speed, options_.precisionWidth, *options_.precisionDecimals)
          : value(speed, options_.vectorOutput && !options_.verbose ? 8 : 12, 3);
  if (options_.verbose) {
    const float bearing = 90 - angle;
    return {magnitude, value(angle, 6, 1), value(u, 12, 3), value(v, 12, 3),
            value(bearing < 0 ? bearing + 360 : bearing, 12, 3)};
  }
  if (options_.vectorOutput) return {magnitude};
  return {magnitude, value(angle, 6, 1)};
}

void VectorObjects::write(FeatureWriter& layer, Point place, float u, float v) const {
  const float speed = std::sqrt(u * u + v * v);
  const float angle = atan2Degrees(static_cast<double>(v), static_cast<double>(u));
  if (!options_.vectorOutput) {
    layer.style(symbol(speed, angle, options_.vectorMax));
    return layer.writePoint(place, record(u, v));
  }
  if (std::abs(u) <= leastComponent && std::abs(v) <= leastComponent) return;
  layer.style("    Pen (1,2,0)", "    Brush (2,0,16777215)");
  layer.write(GisKind::region, arrow(place, speed, angle), record(u, v));
}

// From the tail to the tip, with a head of a third of its length. A tail that has a thickness ends
// a little behind the head's corners.
std::vector<Point> VectorObjects::arrow(Point place, float speed, float angle) const {
  const bool isFixed = options_.vectorLength > 0;
  const float size = isFixed ? options_.vectorLength : speed, scale = isFixed ? 1 : scale_;
  const float length = size * scale;
  const auto from = [](Point start, float direction, float distance) {
    return Point{start.x + static_cast<double>(cosDegrees(direction) * distance),
                 start.y + static_cast<double>(sinDegrees(direction) * distance)};
  };
  const float headAngle = 180 / slant_;
  const Point tail = from(place, angle, -length / 2);
  const Point tip = from(place, angle, length / 2);
  const Point left = from(tip, angle - headAngle, -length / 3);
  const Point right = from(tip, angle + headAngle, -length / 3);
  if (options_.tailFactor == 0) return {tail, tip, left, right, tip, tail};

  const float thickness =
      options_.tailFactor < 0 ? -options_.tailFactor : options_.tailFactor * scale * size;
  const Point neck = from(place, angle, length / 2 * (10.0F / 27.0F));
  const auto beside = [&](Point point, float side) {
    return from(point, angle + 90, side * thickness / 2);
  };
  return {beside(tail, 1),  beside(neck, 1),  left,           tip, right,
          beside(neck, -1), beside(tail, -1), beside(tail, 1)};
}

}  // namespace vortan::resultcast
