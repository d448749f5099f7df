// -linetopolygon: turns breaklines into strips of their width, with elevations from the points on
// their vertices.
#include <algorithm>
#include <cmath>
#include <optional>

#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/breakline_layers.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

constexpr float leastWidth = 0.000001f;

// The points on which elevations were taken, to be looked up by position.
class ElevationPoints {
 public:
  struct Entry {
    Point position;
    float z, width;
    std::size_t order;  // in the layer
  };

  explicit ElevationPoints(FeatureReader& layer);
  std::size_t size() const { return entries_.size(); }
  // The first in the layer that lies on the place; nullptr when none does.
  const Entry* at(Point place) const;

 private:
  std::vector<Entry> entries_;  // sorted by x
};

ElevationPoints::ElevationPoints(FeatureReader& layer) {
  while (layer.next("P")) {
    const BreaklineValues values = readBreaklineValues(layer);
    entries_.push_back({layer.points()[0], values.z, values.width, entries_.size()});
  }
  std::ranges::sort(entries_, {}, [](const Entry& e) { return e.position.x; });
}

const ElevationPoints::Entry* ElevationPoints::at(Point place) const {
  constexpr double tolerance = 0.01f;
  const Entry* found = nullptr;
  const auto x = [](const Entry& e) { return e.position.x; };
  for (auto entry = std::ranges::lower_bound(entries_, place.x - 2 * tolerance, {}, x);
       entry != entries_.end() && entry->position.x < place.x + 2 * tolerance; ++entry)
    if (std::abs(entry->position.x - place.x) < tolerance &&
        std::abs(entry->position.y - place.y) < tolerance &&
        (!found || entry->order < found->order))
      found = &*entry;
  return found;
}

// The direction from one vertex to the next one that lies elsewhere, as a unit vector.
std::optional<Point> directionFrom(std::span<const Point> line, std::size_t vertex, int step) {
  const Point from = line[vertex];
  for (std::size_t i = vertex; i < line.size(); i += static_cast<std::size_t>(step)) {
    const double dx = line[i].x - from.x, dy = line[i].y - from.y;
    if (const double length = std::hypot(dx, dy); length > 0)
      return Point{dx / length, dy / length};
  }
  return std::nullopt;
}

// Points to the left of the line, half way between its directions before and after the vertex.
// Nothing when all vertices are one place.
std::optional<Point> normalAt(std::span<const Point> line, std::size_t vertex) {
  const auto next = directionFrom(line, vertex, 1);
  const auto previous = directionFrom(line, vertex, -1);
  if (!next && !previous) return std::nullopt;
  const Point after = next ? *next : Point{-previous->x, -previous->y};
  const Point before = previous ? Point{-previous->x, -previous->y} : after;
  const Point sum{before.x + after.x, before.y + after.y};
  const double length = std::hypot(sum.x, sum.y);
  if (length < 1e-9) return Point{-before.y, before.x};  // the line turns back on itself
  return Point{-sum.y / length, sum.x / length};
}

struct Strip {
  std::vector<Point> ring;  // along the left side of the line, then back along the right side
  std::vector<float> z;     // of each vertex; `none` where there was no point
  static constexpr float none = -99999;
};

Strip stripAlong(std::span<const Point> line, float width, const ElevationPoints& points) {
  const std::size_t n = line.size();
  Strip strip{std::vector<Point>(2 * n + 1), std::vector<float>(2 * n + 1, Strip::none)};
  for (std::size_t i = 0; i < n; ++i) {
    const std::size_t opposite = 2 * n - 1 - i;
    if (const ElevationPoints::Entry* point = points.at(line[i])) {
      strip.z[i] = strip.z[opposite] = point->z;
      if (point->width > leastWidth) width = point->width;  // from here on
    }
    const Point normal = *normalAt(line, i);
    const double half = 0.5 * width;
    strip.ring[i] = {line[i].x + half * normal.x, line[i].y + half * normal.y};
    strip.ring[opposite] = {line[i].x - half * normal.x, line[i].y - half * normal.y};
  }
  strip.ring.back() = strip.ring.front();
  strip.z.back() = strip.z.front();
  return strip;
}

}  // namespace

void linesToPolygons(const Settings& settings) {
  printLine("\nProcessing -linetoregion option... ");
  requireOneGrid(settings);
  FeatureReader lines(settings.breaklineLayer);
  lines.get_layer_projection();
  FeatureReader pointLayer(settings.breaklinePointLayer);
  FeatureWriter output(breaklineLayerName(settings.breaklineLayer, "_tin"), "PR",
                       breaklineFields());

  printLine("\nReading point layer: ", settings.breaklinePointLayer);
  const ElevationPoints points(pointLayer);
  pointLayer.close();
  printLine("\n", strFromInt(std::ssize(points)), " points found.");

  printLine("\nConverting polyline to polygon, breakline file: ", settings.breaklineLayer);
  printLine("\nSearching for Lines and Polylines...");
  for (std::int64_t count = 1; lines.next("L"); ++count) {
    const BreaklineValues values = readBreaklineValues(lines);
    printLine("\nPolyline ", strFromInt(count), " with ", lines.vertexCount(), " nodes...");
    if (values.width < leastWidth) failRun("ERROR - shape_width not defined");
    if (!normalAt(lines.points(), 0)) {
      printLine("WARNING - Line has no length and is skipped.");
      continue;
    }
    printLine("Creating polygon.");
    const Strip strip = stripAlong(lines.points(), values.width, points);
    printLine("checking vertices.");
    output.write(GisKind::region, strip.ring,
                 {{values.z, 16, 3}, {0, 8, 3}, {-1, 8}, values.options});
    for (std::size_t i = 0; i + 1 < strip.ring.size(); ++i)
      if (strip.z[i] > Strip::none + 1)
        output.writePoint(strip.ring[i], breaklinePointRecord(strip.z[i], values.options));
  }
  lines.close();
  output.close();
}

}  // namespace vortan::cellmorph
