// -linetopolygon: turns breaklines into strips of their width, with elevations from the points on
// their vertices.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/geometry/measures.h"
#include "common/geometry/place_index.h"
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/breakline_layers.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/run_files.h"

namespace vortan::cellmorph {
namespace {

// The points on which elevations were taken, to be looked up by position.
class ElevationPoints {
 public:
  struct Entry {
    float z, width;
  };

  ElevationPoints(FeatureReader& layer, double reach) : reach_(reach) {
    std::vector<Point> places;
    while (layer.next("P")) {
      const BreaklineValues values = readBreaklineValues(layer);
      if (!values.z) continue;
      places.push_back(layer.points()[0]);
      entries_.push_back({*values.z, values.width});
    }
    index_ = PlaceIndex(places);
  }
  std::size_t size() const { return entries_.size(); }
  // The nearest one that lies on a vertex; nullptr when none does.
  const Entry* at(Point vertex) const {
    const auto found = index_.nearest(vertex, reach_);
    return found ? &entries_[*found] : nullptr;
  }

 private:
  double reach_;
  std::vector<Entry> entries_;
  PlaceIndex index_;
};

// From one point to another; {0, 0} when they are one place.
Point unitVector(Point from, Point to) {
  if (point_distance(from, to) == 0) return {};
  const double length = std::hypot(to.x - from.x, to.y - from.y);
  return {(to.x - from.x) / length, (to.y - from.y) / length};
}

// Points to the left of the line, half way between its directions before and after the vertex.
Point normalAt(Point vertex, const Neighbours& neighbours) {
  const Point before = unitVector(neighbours.before, vertex);
  const Point after = unitVector(vertex, neighbours.after);
  Point along = unitVector({}, {before.x + after.x, before.y + after.y});
  if (along == Point{}) along = before;  // the line turns back on itself
  return {-along.y, along.x};
}

struct Strip {
  std::vector<Point> ring;  // along the left side of the line, then back along the right side
  std::vector<float> z;     // of each vertex; `none` where there was no point
  static constexpr float none = -99999;
};

Strip stripAlong(std::span<const Point> line, float width, const ElevationPoints& points) {
  const std::size_t n = line.size();
  const std::vector<Neighbours> neighbours = neighboursAlong(line);
  Strip strip{std::vector<Point>(2 * n + 1), std::vector<float>(2 * n + 1, Strip::none)};
  for (std::size_t i = 0; i < n; ++i) {
    const std::size_t opposite = 2 * n - 1 - i;
    if (const ElevationPoints::Entry* point = points.at(line[i])) {
      strip.z[i] = strip.z[opposite] = point->z;
      if (point->width > 0) width = point->width;  // from here on
    }
    const Point normal = normalAt(line[i], neighbours[i]);
    const double half = 0.5 * width;
    strip.ring[i] = {line[i].x + half * normal.x, line[i].y + half * normal.y};
    strip.ring[opposite] = {line[i].x - half * normal.x, line[i].y - half * normal.y};
  }
  strip.ring.back() = strip.ring.front();
  strip.z.back() = strip.z.front();
  return strip;
}

void run(const Settings& settings) {
  printLine("\nProcessing -linetoregion option... ");
  requireOneGrid(settings);
  FeatureReader lines(settings.breaklineLayer);
  lines.get_layer_projection();
  FeatureReader pointLayer(settings.breaklinePointLayer);
  FeatureWriter output(breaklineLayerName(settings.breaklineLayer, "_tin"), "PR",
                       breaklineFields());

  printLine("\nReading point layer: ", settings.breaklinePointLayer);
  const ElevationPoints points(pointLayer, lines.tolerance(0.01F));
  printLine("\n", strFromInt(std::ssize(points)), " points found.");

  printLine("\nConverting polyline to polygon, breakline file: ", settings.breaklineLayer);
  printLine("\nSearching for Lines and Polylines...");
  for (std::int64_t count = 1; lines.next("L"); ++count) {
    const BreaklineValues values = readBreaklineValues(lines);
    printLine("\nPolyline ", strFromInt(count), " with ", lines.vertexCount(), " nodes...");
    if (!(values.width > 0)) failRun("ERROR - shape_width not defined");
    if (chainagesAlong(lines.points()).back() == 0) {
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
  lines.checkFound();
  output.close();
}

}  // namespace

constexpr Operation operations::linesToPolygons = {
    .run = run, .check = ignoreOutputName, .inputs = Operation::none};

}  // namespace vortan::cellmorph
