// Grids as GIS layers, written: a point with its value for each cell that holds data. The name
// "depth.gis" stands for a layer in the format of the run's settings: "depth.shp".
//
// Options: VECTOR=YES writes arrows in place of points. The grids of both components follow each
// other, the second with VEC_Y=YES. VECTOR_FIELDS chooses what stands behind the magnitude: 1 the
// angle, 2 the bearing, 3 both and the components. VECTOR_SYMBOLS=YES writes points with turned
// symbols instead. ARROW_LENGTH is the length at a magnitude of 1, in cells, and ARROW_WIDTH the
// width as a part of the length.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "common/files/paths.h"
#include "common/gis/layer.h"
#include "common/text/about.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"

namespace vortan {
namespace {

constexpr double degree = std::numbers::pi / 180;

// "d_max.gis" holds values of "max".
std::string resultName(const std::string& file) {
  std::string name = pathBaseName(file);
  if (name.ends_with('_')) name.pop_back();
  name = strToIdentifier(name.substr(name.rfind('_') + 1));
  constexpr std::size_t longest = 32;
  return name.substr(0, longest);
}

Point cellCentre(const GridHeader& grid, std::int64_t row, std::int64_t column) {
  return {grid.xll + (static_cast<double>(column) + 0.5) * grid.dx,
          grid.yll + (static_cast<double>(row) + 0.5) * grid.dy};
}

template <typename Write>
void forCells(const GridHeader& grid, Write write) {
  for (std::int64_t column = 0; column < grid.columns; ++column)
    for (std::int64_t row = 0; row < grid.rows; ++row)
      write(cellCentre(grid, row, column), static_cast<std::size_t>(row * grid.columns + column));
}

struct Vector {
  double x, y;
  double magnitude = std::hypot(x, y);
  // Degrees counter-clockwise from east, and clockwise from north. Water at rest has neither.
  std::optional<double> angle{}, bearing{};

  Vector(double u, double v) : x(u), y(v) {
    constexpr double least = 0.001;
    if (std::abs(x) <= least && std::abs(y) <= least) {
      magnitude = 0;
      return;
    }
    angle = std::atan2(y, x) / degree;
    bearing = *angle > 90 ? 450 - *angle : 90 - *angle;
  }
};

struct VectorLook {
  int fields;
  bool hasSymbols;
  double length, width;

  explicit VectorLook(const GRID_PARAMS_TYPE& options)
      : fields(static_cast<int>(gridParamNumber(options, "VECTOR_FIELDS", 3))),
        hasSymbols(gridParamIsYes(options, "VECTOR_SYMBOLS")),
        length(gridParamNumber(options, "ARROW_LENGTH", 1)),
        width(gridParamNumber(options, "ARROW_WIDTH", 0.01)) {
    if (fields < 1 || fields > 3)
      throw GridError(joined("Should not be here [gis_grid_Vec_Ang not valid] - please contact ",
                             supportAddress, "."));
  }

  std::vector<std::string> fieldNames() const {
    if (fields == 1) return {"Angle"};
    if (fields == 2) return {"Bearing"};
    return {"X_component", "Y_component", "Angle", "Bearing"};
  }

  GisRecord record(const Vector& vector) const {
    const auto real = [](double value) { return GisValue(value, 12, 3); };
    const auto direction = [](std::optional<double> value) { return GisValue(value, 6, 1); };
    if (fields == 1) return {real(vector.magnitude), direction(vector.angle)};
    if (fields == 2) return {real(vector.magnitude), direction(vector.bearing)};
    return {real(vector.magnitude), real(vector.x), real(vector.y), direction(vector.angle),
            direction(vector.bearing)};
  }

  // About its middle.
  std::vector<Point> arrow(Point middle, const Vector& vector, double cellSize) const {
    const double size = vector.magnitude * std::abs(cellSize * length);
    const double half = size / 2, shaft = size * width / 2;
    const double angle = vector.angle.value_or(0) * degree;
    // From the middle: forwards, and to the left.
    const auto at = [&](double ahead, double left) {
      return Point{middle.x + ahead * std::cos(angle) - left * std::sin(angle),
                   middle.y + ahead * std::sin(angle) + left * std::cos(angle)};
    };
    const double neck = half * 10 / 27;
    const double barbAhead = half - size / 3 * std::cos(15 * degree);
    const double barbAside = size / 3 * std::sin(15 * degree);
    return {at(-half, shaft),  at(neck, shaft),           at(barbAhead, barbAside),
            at(half, 0),       at(barbAhead, -barbAside), at(neck, -shaft),
            at(-half, -shaft), at(-half, shaft)};
  }
};

class GisGridWriter : public GridWriter {
 public:
  explicit GisGridWriter(const std::string& file) : name_(file) {}

  void write(const GridHeader& header, const GridLayer&, std::span<const float> cells,
             const GRID_PARAMS_TYPE& options) override {
    const auto noData = static_cast<float>(header.noData);
    if (!gridParamIsYes(options, "VECTOR")) {
      openLayer(header, "P", {});
      gisSetStyle(*layer_, R"(    Symbol (50,16711680,10,"MapInfo Symbols",0,0))");
      return writePoints(header, cells, noData);
    }
    if (x_.empty() && y_.empty()) first_ = header;
    requireSameCells(header, first_, name_);
    std::vector<float>& component = gridParamIsYes(options, "VEC_Y") ? y_ : x_;
    component.assign(cells.begin(), cells.end());
    std::ranges::replace(component, noData, noValue);
    if (x_.empty() || y_.empty()) return;
    const VectorLook look(options);
    openLayer(header, look.hasSymbols ? "P" : "R", look.fieldNames());
    writeVectors(header, look);
    x_.clear();
    y_.clear();
  }

  std::string fileName() const override { return name_; }
  void close() override {
    if (layer_) layer_->close();
  }

 private:
  void openLayer(const GridHeader& header, std::string_view letter,
                 const std::vector<std::string>& furtherFields) {
    if (layer_) return;
    GisHeader layer;
    layer.fields = {{resultName(name_), GisFieldType::real}};
    for (const std::string& name : furtherFields)
      layer.fields.push_back({name, GisFieldType::real});
    layer.projection = header.projection;
    layer_.emplace(gisOpenLayer(joined(pathStripExtension(name_), gisSettings().gridExtension),
                                LayerMode::output, letter));
    gisWriteHeader(*layer_, layer);
  }

  void writePoints(const GridHeader& header, std::span<const float> cells, float noData) const {
    GIS_OBJECT_TYPE point{.kind = GisKind::point, .points = {{}}};
    forCells(header, [&](Point centre, std::size_t cell) {
      if (cells[cell] == noData) return;
      point.points[0] = centre;
      gisWriteObject(*layer_, point, {GisValue(static_cast<double>(cells[cell]), 10, 3)});
    });
  }

  void writeVectors(const GridHeader& header, const VectorLook& look) const {
    GIS_OBJECT_TYPE object;
    forCells(header, [&](Point centre, std::size_t cell) {
      if (!hasValue(x_[cell]) || !hasValue(y_[cell])) return;
      const Vector vector(static_cast<double>(x_[cell]), static_cast<double>(y_[cell]));
      if (look.hasSymbols) {
        object = {.kind = GisKind::point, .points = {centre}};
        gisSetStyle(*layer_, symbolOf(vector));
      } else {
        if (vector.magnitude == 0) return;  // an arrow without length
        object = {.kind = GisKind::region, .points = look.arrow(centre, vector, header.dx)};
        gisSetStyle(*layer_, "    Pen (1,2,0)", "    Brush (2,0,16777215)");
      }
      gisWriteObject(*layer_, object, look.record(vector));
    });
  }

  // A turned arrow, the larger the faster.
  static std::string symbolOf(const Vector& vector) {
    const double size = std::round(std::min(vector.magnitude / 10, 1.0) * 46) + 2;
    std::string line = "    Symbol (100,16711680,";
    appendFixed(line, static_cast<int>(size), 3);
    line += R"(,"MapInfo Cartographic",0,)";
    appendFixed(line, static_cast<int>(std::round(vector.angle.value_or(0))) - 90, 4);
    return line + ")";
  }

  std::string name_;
  std::optional<OpenLayer> layer_;
  std::vector<float> x_, y_;  // the components that wait for each other
  GridHeader first_;          // that of the first to come
};

}  // namespace

std::unique_ptr<GridWriter> openGisOutput(const std::string& file) {
  return std::make_unique<GisGridWriter>(file);
}

}  // namespace vortan
