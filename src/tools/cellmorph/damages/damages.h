// -damages: what floods of several frequencies cost, building by building.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "common/geometry/point.h"
#include "tools/cellmorph/curves.h"

namespace vortan::cellmorph {

struct DMG_RESULT_TYPE {
  std::string name;  // of the grid of water levels
  float aep;         // annual exceedance probability in percent
};

// How the level at a building's outline comes from the cells inside.
enum class InspectionMethod { maximum, average };

// What the control file asks for.
struct DamagesStudy {
  std::vector<std::string> layers;  // of buildings
  std::vector<CURVE_TYPE> curves;
  std::vector<DMG_RESULT_TYPE> results;
  InspectionMethod method = InspectionMethod::maximum;

  // Limits that it may set.
  int maxBuildings = 1000;  // only shown: there is room for all
  int maxvertices = 100;
  int maxCurves = 100;
  int maxpoints = 100;
  int maxResults = 25;
};
DamagesStudy readDamagesFile(const std::string& name);

struct BUILDING_TYPE {
  std::vector<Point> points;  // a closed ring, or one point
  std::size_t curve;          // 0-based
  std::string prop_id;
  float ffl;  // floor level
  float multiplier;
  std::vector<float> damage;  // of each result

  bool isPoint() const { return points.size() == 1; }
};
void dmg_read_buildings(const DamagesStudy& study, const std::string& layerName,
                        std::vector<BUILDING_TYPE>& buildings);

float dmg_curve_value(const CURVE_TYPE& curve, float depth);
// Adds the damage of one more flood to every building.
void dmg_calc_res(const DamagesStudy& study, const DMG_RESULT_TYPE& result,
                  std::vector<BUILDING_TYPE>& buildings);

}  // namespace vortan::cellmorph
