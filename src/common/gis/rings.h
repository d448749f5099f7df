// Which rings of a region are holes. Regions list their rings without saying so, and formats differ
// in the direction in which they run: only where they lie tells.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "common/gis/layer.h"

namespace vortan {

// For each ring of a region the ring whose hole it is; its own number when it starts a polygon.
std::vector<std::size_t> outerRings(const GIS_OBJECT_TYPE& region);

// Negative when the ring runs clockwise.
double signedArea(std::span<const Point> ring);

}  // namespace vortan
