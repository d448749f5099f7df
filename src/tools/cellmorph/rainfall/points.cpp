// Rainfall points and the hyetographs that they name.
#include "common/files/run.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/rainfall/rainfall.h"

namespace vortan::cellmorph {
namespace {

constexpr std::string_view noAttributes =
    "ERROR - Extracting attribute data for GIS object.  Data: ";

}  // namespace

const FeatureMessages rainPolygonMessages = {
    .otherKind = "WARNING - Object is not a polygon and is being skipped.",
    .severalRings =
        "ERROR - Multiple region objects not yet supported for rainfall polygons.  Please "
        "disaggregate / remove holes.",
    .noNumber = noAttributes};

// Reads by position: name, first factor, second factor. A factor without a number becomes 0, which
// replaceMissingFactors then turns into 1. The place stays unset for the caller to fill.
RF_POINT_TYPE readRainAttributes(const FeatureReader& layer) {
  constexpr std::size_t attributes = 3;
  if (layer.fields().size() < attributes) failRun(noAttributes, recordLine(layer.record()));
  return {layer.text(0), layer.number(1).value_or(0), layer.number(2).value_or(0), {}};
}

void replaceMissingFactors(RF_POINT_TYPE& point) {
  const auto replace = [&](float& factor, std::string_view label) {
    // Negative factors fall under this as well: 0.0005 and -2 both become 1.
    if (factor >= 0.001F) return;
    factor = 1;
    printLine("\nWARNING - ", label, " rainfall factor of 0 set to 1. RF Name: ", point.name);
  };
  replace(point.f1, "F1");
  replace(point.f2, "F2");
}

// Appends to the points that are there already, so that several layers can be read one after
// another.
void rf_read_points(const std::string& layerName, std::vector<RF_POINT_TYPE>& points) {
  printLine("Read rainfall points data from GIS file: ", layerName);
  FeatureReader layer(layerName,
                      {.otherKind = "WARNING - Object is not a point and is being skipped.",
                       .noNumber = noAttributes});
  while (layer.next("P")) {
    RF_POINT_TYPE& point = points.emplace_back(readRainAttributes(layer));
    point.place = layer.points()[0];
    replaceMissingFactors(point);
  }
  printLine("\n Finished reading rainfall points.");
}

Gauge gaugeOf(const RF_POINT_TYPE& point, const std::vector<CURVE_TYPE>& hyetographs) {
  // The number of curves, one past the last index, stands for a name that was not found.
  const std::size_t hyetograph = curveNamed(hyetographs, point.name);
  if (hyetograph == hyetographs.size())
    failRun(joined("ERROR - Could not find rainfall hyetogpraph with name: ", point.name));
  return {hyetograph, point.f1, point.f2};
}

// Keeps the order of the points, so that a point's index in rain.points is also its gauge's index.
// The shares by distance rely on this.
std::vector<Gauge> rf_match_hyetographs(const RF_SETTINGS_TYPE& rain) {
  printLine("\nFinding hyetographs for points.");
  std::vector<Gauge> gauges;
  for (const RF_POINT_TYPE& point : rain.points) gauges.push_back(gaugeOf(point, rain.hyetographs));
  printLine("   Done");
  return gauges;
}

// Prints only; callers allocate for themselves and pass the size. A grid of a million cells with 4
// or 8 byte values has 4000 or 8000 kB.
void announceMemory(std::string_view use, std::int64_t kilobytes) {
  printLine("Allocating memory for ", use, ".");
  printLine("Memory required: ", strFromInt(kilobytes), "kB");
  printLine("   Done.");
}

}  // namespace vortan::cellmorph
