// What the conversions to 12d have in common when they read GIS layers.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>
#include <string_view>

#include "common/gis/features.h"

namespace vortan::stringlay {

// Calls the work for each section of each line, and shows which one it is. They are numbered from 1
// through the whole layer. What the work prints goes on behind that.
using UseSection = std::function<void(std::int64_t number, std::span<const Point> places)>;
void forSections(FeatureReader& lines, const UseSection& use);

constexpr std::size_t mostPoints = 1'000'000;  // of a layer of points
// An attribute of a point. Ends the run where there is no number.
double requiredNumber(const FeatureReader& points, std::size_t column);

// Heights are in the first column. Says so when another one is called Z.
void checkHeightColumn(const FeatureReader& layer);
// Some numbers there mean that there is none.
bool isMissingHeight(double height);
// Calls the work for each point that has a height. Objects of other kinds that the letters name, as
// in FeatureReader::next, aren't passed over: somebody else reads them.
using UseHeight = std::function<void(Point place, double height)>;
void forHeights(FeatureReader& points, std::string_view letters, const UseHeight& use);

}  // namespace vortan::stringlay
