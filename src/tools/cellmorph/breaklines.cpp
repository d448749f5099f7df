// -brkline: gives elevations from a grid to the vertices of breaklines.
#include <optional>

#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/breakline_layers.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/run_files.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

// Also fills the Z field of records that stand for a whole line and have no single elevation.
constexpr float outside = 99999;

// Finds the elevation at the vertices of one breakline.
class ElevationFinder {
 public:
  // Grid, values and line are kept by reference or view, so they must outlive the finder. Without
  // a check layer the pointer is null.
  ElevationFinder(const Grid& grid, const BreaklineValues& values, std::span<const Point> line,
                  FeatureWriter* check)
      : grid_(grid),
        values_(values),
        line_(line),
        neighbours_(neighboursAlong(line)),
        check_(check) {}

  // The width decides how many cells are looked at. With cells of 10, width 0 takes the nearest
  // node, 12 the four nodes around, and 15 or more a transect or a circle.
  float at(std::size_t vertex) const {
    const float dx = static_cast<float>(grid_.dx);
    // Written as a negation so that a width that is not a number also takes the nearest node.
    if (!(values_.width > 0)) return atNearestNode(line_[vertex]);
    if (values_.width < 1.5f * dx) return fromFourNodes(line_[vertex]);
    if (strContainsNoCase(values_.options, "Perp")) return fromTransect(vertex);
    return fromCircle(line_[vertex]);
  }

 private:
  // A node is the north-east corner of a cell.
  float atNearestNode(Point p) const;
  float fromFourNodes(Point p) const;
  float fromTransect(std::size_t vertex) const;
  float fromCircle(Point p) const;
  float warnOutside() const {
    printLine("WARNING - Vertex is outside of DEM, value of 99999 assigned.");
    return outside;
  }
  void markCell(const Choice& choice) const {
    // Nothing is marked without a check layer, or when no cell was chosen.
    if (!check_ || !choice.cell()) return;
    check_->writePoint(cellCentre(grid_, *choice.cell()),
                       {{choice.value(), 9, 3}, {1, 8}, values_.options});
  }

  const Grid& grid_;
  const BreaklineValues& values_;
  std::span<const Point> line_;
  // One entry for each vertex, worked out once for the whole line and used for the direction of
  // transects.
  std::vector<Neighbours> neighbours_;
  FeatureWriter* check_;
};

float ElevationFinder::atNearestNode(Point p) const {
  const Cell cell = cellWithNearestCornerBelow(grid_, p.x, p.y);
  return holdsCell(grid_, cell) ? grid_.at(cell.row, cell.column) : warnOutside();
}

float ElevationFinder::fromFourNodes(Point p) const {
  const Cell next = cellAround(grid_, p.x, p.y);  // its corner lies north-east of the point
  // The lower row and column are read too, so row 0 or column 0 has no full set of four. For cell
  // (5, 8) the nodes are those of rows 4 and 5 and columns 7 and 8.
  if (!holdsCell(grid_, next) || next.row == 0 || next.column == 0) return warnOutside();
  Choice choice(values_.options);
  // Nodes without a value are left out, so fewer than four may take part.
  for (const std::int64_t row : {next.row - 1, next.row})
    for (const std::int64_t column : {next.column - 1, next.column})
      if (const float value = grid_.at(row, column); hasValue(value))
        choice.add(value, {row, column});
  return choice.value();
}

float ElevationFinder::fromTransect(std::size_t vertex) const {
  // The direction comes from the neighbouring vertices, which duplicates can make doubtful; the
  // work still goes on after the warning.
  if (isDuplicateVertex(line_, vertex, grid_.dx))
    warnAndPause(
        "WARNING - Duplicate Vertices along line.  This may cause issues with determining angles.");
  const Transect across(line_[vertex], neighbours_[vertex].direction(), grid_);
  // Half the width lies on each side: samples are numbered from -reach to reach with the vertex at
  // 0.
  const std::int64_t reach = samplesTo(0.5f * values_.width, grid_);
  // The check line is drawn before sampling, so it carries placeholders for elevation and count.
  // The chosen cell gets a point of its own afterwards.
  if (check_)
    check_->writeLine(across.at(-reach), across.at(reach),
                      {{outside, 9, 3}, {-99, 8}, values_.options});
  Choice choice(values_.options);
  forEachSample(grid_, across, {-reach, reach},
                [&](float value, Cell cell, Point) { choice.add(value, cell); });
  markCell(choice);
  return choice.value();
}

float ElevationFinder::fromCircle(Point p) const {
  // The width is the diameter: 30 searches within 15 of the vertex.
  const float radius = 0.5f * values_.width;
  const auto polygon = searchPolygon(p, radius);
  Choice choice(values_.options);
  forEachCellInside(grid_, polygon, Lattice::centre, [&](std::int64_t row, std::int64_t column) {
    choice.add(grid_.at(row, column), {row, column});
  });
  const auto apart = [&](double coordinate, double origin, std::int64_t cells) {
    // True only when the circle misses the grid along this axis. With 100 cells of 10 from origin
    // 0 and radius 15, a vertex at 1014 still reaches the grid and one at 1016 doesn't.
    return coordinate + radius < origin ||
           coordinate - radius > origin + static_cast<double>(cells) * grid_.dx;
  };
  const bool isOutside = apart(p.x, grid_.xll, grid_.columns) || apart(p.y, grid_.yll, grid_.rows);
  // A circle that reaches over the edge is not reported; its elevation comes from the cells found
  // inside.
  const float elevation = isOutside ? warnOutside() : choice.value();
  markCell(choice);
  if (check_) {
    // A missing elevation is shown as the grid's own no-data value, while the caller still gets
    // the missing one.
    const float shown = hasValue(elevation) ? elevation : static_cast<float>(grid_.noData);
    check_->write(GisKind::region, polygon, {{shown, 16, 3}, {choice.count(), 8}, values_.options});
  }
  return elevation;
}

void run(const Settings& settings) {
  printLine("\nProcessing -brkline option... ");
  requireOneGrid(settings);
  FeatureReader lines(settings.breaklineLayer);
  lines.get_layer_projection();
  FeatureWriter output(breaklineLayerName(settings.breaklineLayer, "_brkline"), "PL",
                       breaklineFields());
  // Stays empty unless checks are asked for; the finder then gets a null pointer.
  std::optional<FeatureWriter> check;
  if (settings.check)
    check.emplace(breaklineLayerName(settings.breaklineLayer, "_check_brkline"), "PLR",
                  std::vector<GisField>{{"Z", GisFieldType::real},
                                        {"Count", GisFieldType::integer},
                                        {"Options", GisFieldType::character, 20}});
  printLine("\nExtracting elevations along breakline file: ", settings.breaklineLayer);
  const Grid grid = readInputGrid(settings);

  printLine("\nSearching for Lines and Polylines...");
  // The count numbers the lines in messages and is handed on to the insertion of vertices.
  for (std::int64_t count = 1; lines.next("L"); ++count) {
    const BreaklineValues values = readBreaklineValues(lines);
    printLine("\nPolyline ", strFromInt(count), " with ", lines.vertexCount(), " nodes...");
    printLine("Inserting vertices along line.");
    // Elevations are wanted at the added vertices too, so the line is filled in before the finder
    // sees it.
    const std::vector<Point> line = withVerticesInserted<double>(lines.points(), values.dz, count);
    printLine("   Done.");
    printLine("Extracting elevations ...\n");
    // Made anew for each polyline, as it refers to this turn's values and vertices.
    const ElevationFinder elevation(grid, values, line, check ? &*check : nullptr);
    for (std::size_t v = 0; v < line.size(); ++v) {
      const float z = elevation.at(v);
      // A vertex without an elevation gets no point but stays in the polyline, which can therefore
      // have more vertices than there are points.
      if (hasValue(z)) output.writePoint(line[v], breaklinePointRecord(z, values.options));
    }
    // The elevations are in the points, so the line has the placeholder as Z. Its width is kept,
    // and dZ is 0 since the vertices are already in.
    output.write(GisKind::polyline, line,
                 {{outside, 16, 3},
                  {0, 8, 3},
                  {values.width, 8, decimalsFor(values.width, 3)},
                  values.options});
  }
  lines.checkFound();
  output.close();
  if (check) check->close();
}

}  // namespace

// Both output layers are named after the breakline layer, so the run needs no output name.
constexpr Operation operations::breaklines = {.run = run, .check = ignoreOutputName};

}  // namespace vortan::cellmorph
