// Results on a regular grid: as ESRI ASCII grids, or as a layer with an object at the centre of
// each cell.
#include <algorithm>
#include <cmath>
#include <optional>

#include "common/files/run.h"
#include "common/gis/features.h"
#include "common/gis/projection.h"
#include "common/text/text.h"
#include "grid/cell_values.h"
#include "grid/grid_files.h"
#include "grid/layers.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/resultcast/mesh_grid.h"
#include "tools/resultcast/outputs.h"
#include "tools/resultcast/vector_objects.h"

namespace vortan::resultcast {
namespace {

// Calls change(cell) for every cell, in threads.
template <typename Change>
void forEachCell(std::span<float> cells, Change change) {
  forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
    for (auto i = static_cast<std::size_t>(from); i < static_cast<std::size_t>(to); ++i) change(i);
  });
}

class GriddedOutput : public ResultOutput {
 public:
  explicit GriddedOutput(const OutputContext& context)
      : options_(context.options),
        mesh_(context.mesh),
        header_(placeGrid(mesh_, options_.gridSize,
                          options_.ascOutput ? FirstCell::corner : FirstCell::centre)),
        meshGrid_(mesh_, header_) {
    if (options_.vaFlag && mesh_.highResolution)
      failRun("ERROR - \"-va\" not supported for high res results.");
  }

  void write(const MESH_RESULT_TYPE& result) override {
    if (options_.ascOutput) {
      writeAscGrid(result);
    } else {
      writeLayer(result);
    }
  }

 private:
  Grid interpolated(std::span<const float> values, const MESH_RESULT_TYPE& result) {
    Grid grid;
    static_cast<GridHeader&>(grid) = header_;
    grid.values.resize(static_cast<std::size_t>(header_.cellCount()));
    if (options_.vaFlag) {
      meshGrid_.interpolateAngles(values, result.active, grid.values);
    } else {
      meshGrid_.interpolate(values, result.active, grid.values);
    }
    return grid;
  }

  // Of vectors one component, the direction, or the length.
  Grid gridOf(const MESH_RESULT_TYPE& result) {
    if (!result.isVector) return interpolated(result.values, result);
    if (options_.vectorX || options_.vectorY) {
      printLine("Vector input and raster output, using ", options_.vectorX ? "X" : "Y",
                " direction component.");
      return interpolated(options_.vectorX ? result.values : result.yValues, result);
    }
    if (options_.vectorDirection) {
      printLine("Vector input and raster output, using direction.");
      const Grid x = interpolated(result.values, result);
      const Grid y = interpolated(result.yValues, result);
      Grid directions =
          gridVectorMagnitudeDirection(
              x, &y, options_.compassBearing ? VectorDirection::bearing : VectorDirection::degrees)
              .direction;
      constexpr float still = 1e-4F;
      forEachCell(directions.values, [&](std::size_t i) {
        if (std::abs(x.values[i]) <= still && std::abs(y.values[i]) <= still)
          directions.values[i] = 0;
      });
      return directions;
    }
    printLine("\nVector input and raster output, converting vectors to scalar...");
    return interpolated(result.lengths(), result);
  }

  struct Precision {
    int digits, decimals;  // before and behind the point
  };
  Precision precisionFor(const MESH_RESULT_TYPE& result, std::span<const float> cells) const {
    if (const auto decimals = options_.precisionDecimals)
      return {std::max(options_.precisionWidth - *decimals - 1, 4), *decimals};
    if (options_.vectorDirection) return {4, 2};
    const auto exceeds = [&](float limit) {
      const auto isLarge = [=](float value) { return std::abs(value) > limit; };
      // No cell has more than the greatest node, which there are fewer of.
      const bool mayBe = result.isVector || std::ranges::any_of(result.values, isLarge);
      return mayBe && std::ranges::any_of(cells, isLarge);
    };
    if (!exceeds(9999)) return {4, 4};
    return {exceeds(99999) ? 7 : 6, 3};
  }

  void writeAscGrid(const MESH_RESULT_TYPE& result) {
    Grid grid = gridOf(result);
    if (options_.vaFlag) {
      printLine("\nFiltering values >360 for -va option.");
      forEachCell(grid.values, [&](std::size_t i) {
        if (grid.values[i] > 180) grid.values[i] -= 360;
      });
    }
    const auto [digits, decimals] = precisionFor(result, grid.values);
    const int width = digits + decimals + 2;  // a blank and the point
    printLine("\n\nWriting ASCII grid file...");
    write_grid_file(GRID_FORMAT_ASC, result.name, std::move(grid), wktOf(gisSettings().output),
                    decimals, width);
  }

  void writeLayer(const MESH_RESULT_TYPE& result) {
    if (!vectors_) vectors_.emplace(options_, mesh_.cellSize > 0 ? mesh_.cellSize : header_.dx);
    const GridCells cells = interpolated(result.values, result).values;
    GridCells yCells;
    if (result.isVector) yCells = interpolated(result.yValues, result).values;
    const std::string name = strLeft(strToIdentifier(result.datasetName), 20);
    FeatureWriter layer(result.name, options_.vectorOutput && result.isVector ? "R" : "P",
                        result.isVector ? vectors_->fields(options_.verbose ? "Magnitude" : name)
                                        : std::vector<GisField>{{name, GisFieldType::real}});
    if (!result.isVector) layer.style("    Symbol (50,16711680,10,\"MapInfo Symbols\",0,0)");
    printLine("\n\nWriting gridded .mif or .shp files...");
    const auto centre = [&](std::size_t i) {
      const auto row = static_cast<std::int64_t>(i) / header_.columns;
      const auto column = static_cast<std::int64_t>(i) % header_.columns;
      return Point{header_.xll + (static_cast<double>(column) + 0.5) * header_.dx,
                   header_.yll + (static_cast<double>(row) + 0.5) * header_.dy};
    };
    if (result.isVector) {
      for (std::size_t i = 0; i < cells.size(); ++i)
        if (hasValue(cells[i]) && (std::abs(cells[i]) > 0.001F || std::abs(yCells[i]) > 0.001F))
          vectors_->write(layer, centre(i), cells[i], yCells[i]);
      return layer.close();
    }
    layer.writeAll(GisKind::point, cells.size(),
                   [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
                     if (!hasValue(cells[i])) return false;
                     object.points.push_back(centre(i));
                     record.add({static_cast<double>(cells[i]), options_.precisionWidth,
                                 options_.precisionDecimals.value_or(3)});
                     return true;
                   });
    layer.close();
  }

  const CAST_OPTIONS& options_;
  const MESH_2DM_TYPE& mesh_;
  const GridHeader header_;
  MeshGrid meshGrid_;
  std::optional<VectorObjects> vectors_;
};

}  // namespace

std::unique_ptr<ResultOutput> openGrids(const OutputContext& context) {
  return std::make_unique<GriddedOutput>(context);
}

}  // namespace vortan::resultcast
