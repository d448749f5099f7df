// -rf: grids of the rain in each step of time, from gauges and their hyetographs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "common/geometry/point.h"
#include "common/gis/features.h"
#include "grid/formats.h"
#include "host/memory.h"
#include "tools/cellmorph/curves.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// ---- Rainfall points and what else the control file says

struct RF_POINT_TYPE {
  std::string name;  // of its hyetograph
  float f1, f2;      // what the rain is multiplied by
  Point place;
};
void rf_read_points(const std::string& layerName, std::vector<RF_POINT_TYPE>& points);

enum class RainfallMethod { none, polygons, triangles, distances };

struct RF_SETTINGS_TYPE {
  double cell_size = 0;
  double extent_x = 0, extent_y = 0;
  int rows = 0, columns = 0;
  std::optional<Point> origin;
  int grid_format = GRID_FORMAT_ASC;
  RainfallMethod method = RainfallMethod::none;
  int idw_max_points = 0;        // 0: all
  float idw_max_distance = -99;  // up to 0: none
  float idw_exponent = 2;
  int max_locations = 100;  // only shown: there is room for all
  int max_hyetograph_points = 100;

  GisProjection projection{};  // of the first layer that has one
  std::vector<RF_POINT_TYPE> points;
  std::vector<std::string> polygonLayers, triangleLayers;
  std::vector<CURVE_TYPE> hyetographs;  // all with the same times
};
RF_SETTINGS_TYPE readRainfallFile(const std::string& name);

// ---- Methods

// The rain of a hyetograph, multiplied by two factors.
struct Gauge {
  std::size_t hyetograph;
  float f1, f2;
};
Gauge gaugeOf(const RF_POINT_TYPE& point, const std::vector<CURVE_TYPE>& hyetographs);
std::vector<Gauge> rf_match_hyetographs(const RF_SETTINGS_TYPE& rain);  // one for each point

// How much each gauge counts in each cell.
struct RainfallShares {
  struct Share {
    std::int32_t gauge = 0;
    float weight = 0;
  };
  std::vector<Gauge> gauges{};
  std::size_t perCell = 1;      // shares of each cell, which follow one another
  UnsetVector<Share> shares{};  // a cell whose weights are all 0 has no data
  // Instead, where they would take too much memory: works out those of the cells from a number on.
  std::function<void(std::int64_t cell, std::span<Share> shares)> workOut{};
};
// The first two read their layers and show in grids beside the run what came of them.
RainfallShares sharesByPolygon(const Settings& run, const RF_SETTINGS_TYPE& rain,
                               const GridHeader& grid);
RainfallShares sharesByTriangle(const Settings& run, const RF_SETTINGS_TYPE& rain,
                                const GridHeader& grid);
RainfallShares sharesByDistance(const RF_SETTINGS_TYPE& rain, const GridHeader& grid);

// ---- What they share

// The attributes of a point or polygon: its name and two factors.
RF_POINT_TYPE readRainAttributes(const FeatureReader& layer);
// A factor of 0 means none.
void replaceMissingFactors(RF_POINT_TYPE& point);
extern const FeatureMessages rainPolygonMessages;
void announceMemory(std::string_view use, std::int64_t kilobytes);

}  // namespace vortan::cellmorph
