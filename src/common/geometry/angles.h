// Angles in degrees and single precision, exact at whole right angles: cosDegrees(90) is 0, where
// cosf() of half pi is not.
#pragma once

#include <cmath>
#include <numbers>

namespace vortan {

inline constexpr double degreesPerRadian = 180 / std::numbers::pi;

inline float sinDegrees(float angle) {
  const double rest = std::remainder(static_cast<double>(angle), 360.0);  // -180 to 180
  const double folded = std::abs(rest) > 90 ? std::copysign(180.0, rest) - rest : rest;
  return static_cast<float>(std::sin(folded / degreesPerRadian));
}
inline float cosDegrees(float angle) {
  const double rest = std::abs(std::remainder(static_cast<double>(angle), 360.0));
  return static_cast<float>(std::sin((90 - rest) / degreesPerRadian));
}

// Direction of a vector, counter-clockwise from the x axis, -180 to 180.
inline float atan2Degrees(double dy, double dx) {
  return static_cast<float>(std::atan2(dy, dx) * degreesPerRadian);
}

}  // namespace vortan
