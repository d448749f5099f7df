// Breaklines, with heights from the points on them, as 3D strings (conversions.h).
#include <algorithm>
#include <vector>

#include "common/files/data_name.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stringlay/breakline_points.h"
#include "tools/stringlay/conversions.h"
#include "tools/stringlay/gis_input.h"
#include "tools/stringlay/string_writer.h"

namespace vortan::stringlay {
namespace {

// Reads all points before any line is looked at. With `hasLines` the layer holds both kinds, and
// forHeights passes over the lines.
BreaklinePoints readPoints(const std::string& name, bool hasLines) {
  printLine("\nSearching for point objects...");
  FeatureReader layer(name, {.severalLines = ""});
  std::vector<BreaklinePoint> points;
  forHeights(layer, hasLines ? "PL" : "P", [&](Point place, double height) {
    // Tested before the point is added, so exactly `mostPoints` of them are still accepted.
    if (points.size() == mostPoints)
      failRun(
          joined("ERROR - Exceeded maximum number of breakline points: ", strFromInt(mostPoints)));
    points.push_back({place, height});
  });
  if (hasLines) layer.checkFound();
  printLine("\nFound ", strFromInt(std::ssize(points)), " breakline points.\n");
  return BreaklinePoints(std::move(points));
}

// Lines whose points give all heights needn't have one.
double heightOfLine(const FeatureReader& line) {
  // The blank is tested first because requiredNumber ends the run when the column holds no number.
  // The various numbers for a missing height all become `nullHeight`.
  const double height = strIsBlank(line.text(0)) ? nullHeight : requiredNumber(line, 0);
  return isMissingHeight(height) ? nullHeight : height;
}

// One object serves all sections in turn. The two vectors run parallel to `places`, which is only
// a view of points held elsewhere.
struct Vertices {
  std::span<const Point> places;
  std::vector<double> heights{};
  std::vector<char> haveHeight{};  // from a point
};

// Between those that have a height, by their distance along the line. False when an end had none:
// it then has that of the nearest.
bool interpolate(Vertices& line) {
  std::vector<double>& z = line.heights;
  // The caller has found at least one vertex with a height, so the line isn't empty and this can't
  // wrap round. With a single vertex the loop doesn't run.
  const std::size_t last = z.size() - 1;
  for (std::size_t from = 0, to; from < last; from = to) {
    // Each pass covers the stretch up to the next vertex with a height, or to the end of the line.
    // That vertex then begins the next stretch.
    to = from + 1;
    while (to < last && !line.haveHeight[to]) ++to;
    // Only the first vertex of the line can lack a height here, and below only the last. Copying
    // the height from the other side makes the stretch level: none, 10, none becomes 10, 10, 10.
    if (!line.haveHeight[from]) z[from] = z[to];
    if (!line.haveHeight[to]) z[to] = z[from];
    if (to == from + 1) continue;
    const std::vector<double> along = chainagesAlong(line.places.subspan(from, to - from + 1));
    for (std::size_t i = 1; i < to - from; ++i) {
      // Heights of 10 and 16 with vertices at 0, 1, 2 and 6 along the line give 11 and 12 between
      // them. When all vertices of the stretch lie in one place, its length is 0 and the middle
      // height avoids a division by zero.
      const double share = along.back() > 0 ? along[i] / along.back() : 0.5;
      z[from + i] = z[from] + (z[to] - z[from]) * share;
    }
  }
  return line.haveHeight.front() && line.haveHeight.back();
}

// A layer beside an input, of what the user has to look at.
class CheckLayer {
 public:
  // Creates the layer at once, whether or not anything will be written to it. `isEmpty_` then
  // decides if the user is warned.
  CheckLayer(const DataName& input, std::string_view ending, std::string_view letter,
             std::string_view style)
      : layer_(input.beside(ending).text(), letter, checkFields()) {
    // The files of a shapefile are named after their geometry.
    const bool isShapefile = input.format() == ".shp";
    // The warning has to name the file as it is on disk: for a shapefile "_dangles" with the
    // letter L becomes "_dangles_L".
    file_ = input.beside(isShapefile ? joined(ending, "_", letter) : ending).text();
    layer_.style(style);
  }

  void write(GisKind kind, std::span<const Point> places, const GisValue& z) {
    layer_.write(kind, places, {z});
    isEmpty_ = false;
  }
  void close(std::string_view warning) {
    if (!isEmpty_) msgWrite(1, warning, joined("          See ", file_));
    layer_.close();
  }

 private:
  FeatureWriter layer_;
  std::string file_;
  bool isEmpty_ = true;
};

}  // namespace

std::vector<GisField> checkFields() { return {{"Z", GisFieldType::real}}; }

// Works in three steps: read the points, give each section of the lines its heights while marking
// the points used, then report the points that no vertex took.
void convert_gis_breaklines_to_12da(const std::string& pointsName, const std::string& linesName,
                                    std::string_view model, const std::string& output,
                                    bool areChecksColoured) {
  printLine("\nConverting gis breaklines to .12da format...");
  const bool isOneLayer = pointsName == linesName;
  BreaklinePoints points = readPoints(pointsName, isOneLayer);
  FeatureReader lines(linesName, {.severalLines = ""});
  // In a single layer, forHeights has already checked the column while reading the points.
  if (!isOneLayer) checkHeightColumn(lines);
  if (!lines.projection().empty())
    lines.get_layer_projection();
  else
    msgWrite(1,
             joined("WARNING - ", linesName, " has no projection. The layers to check have none."));
  CheckLayer dangles(linesName, "_dangles", "L", areChecksColoured ? "    Pen (3,2,16711680)" : "");
  StringWriter strings(output, model);

  const double reach = lines.tolerance(0.001F);
  Vertices line;
  forSections(lines, [&](std::int64_t number, std::span<const Point> places) {
    const double height = heightOfLine(lines);
    line.places = places;
    // All vertices start with the height of the line itself. d12MatchPoint leaves that untouched
    // where it finds no point, so a line without points keeps it throughout.
    line.heights.assign(places.size(), height);
    // Marks of the previous section may remain after this; the loop below overwrites each of them.
    line.haveHeight.resize(places.size());
    for (std::size_t i = 0; i < places.size(); ++i)
      line.haveHeight[i] = points.d12MatchPoint(places[i], reach, line.heights[i]);
    if (std::ranges::find(line.haveHeight, true) == line.haveHeight.end()) {
      print("no snapped points - using polyline elevation.");
    } else {
      print("found snapped points - interpolating.");
      // The line is listed when its first or last vertex has no point, with the height of its own
      // attribute. It still goes into the strings, with level ends.
      if (!interpolate(line)) dangles.write(GisKind::polyline, places, {height, 16, 3});
    }
    strings.write(strFromIntPadded(number, 8), places, line.heights);
  });
  if (!isOneLayer) lines.checkFound();

  CheckLayer unsnapped(
      pointsName, "_unsnapped_points", "P",
      areChecksColoured ? "    Symbol (41,16711935,24,\"MapInfo Symbols\",16,0)" : "");
  // Has to wait until all lines are done, since a point may be used by the last of them.
  for (const BreaklinePoint& point : points.all())
    if (!points.isOnVertex(point))
      unsnapped.write(GisKind::point, {&point.place, 1}, inFull(point.z, 12, 4));
  unsnapped.close("WARNING - Found unsnapped points.");
  dangles.close("WARNING - Found dangling polylines.");
  strings.close();
}

void tdrdmifblf(const std::string& points, const std::string& lines) {
  // The output and the model are both named after the lines, without their extension.
  const std::string stem = pathStripExtension(lines);
  convert_gis_breaklines_to_12da(points, lines, joined("from ", stem, " mif"), stem + ".12da",
                                 true);
}

}  // namespace vortan::stringlay
