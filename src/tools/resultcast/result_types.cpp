#include "tools/resultcast/result_types.h"

#include <algorithm>

#include "common/text/text.h"

namespace vortan::resultcast {
namespace {

constexpr ResultType types[] = {{"h", "Water Level"},
                                {"d", "Depth"},
                                {"v", "Velocity"},
                                {"q", "Unit Flow"},
                                {"n", "Manning n"},
                                {"n2", "Manning n2"},
                                {"eVis", "Viscosity Coeff"},
                                {"R", "Flow Regime"},
                                {"E", "Energy"},
                                {"Fr", "Froude No"},
                                {"Haz", "Hazard"},
                                {"ZH", "Bathymetry"},
                                {"S1", "Morphology"},
                                {"ME%", "Mass Error %"},
                                {"SS", "Source Flow"},
                                {"WI10", "Wind"},
                                {"AP", "Atmospheric Pressure"},
                                {"FLC", "Form Loss Coeff"},
                                {"CWF", "Cell Width Factor"},
                                {"Cr", "Courant No."},
                                {"RC", "Route Category"},
                                {"Time", "Time Outputs"},
                                {"BSS", "Bed Shear Stress"},
                                {"SP", "Stream Power"},
                                {"MB1", "MB1"},
                                {"MB2", "MB2"},
                                {"ZUK0", "ZUK0"},
                                {"ZUK1", "ZUK1"},
                                {"029", "029"},
                                {"030", "030"},
                                {"UD1", "UD1"},
                                {"UD2", "UD2"},
                                {"UD3", "UD3"},
                                {"UD4", "UD4"},
                                {"UD5", "UD5"},
                                {"UD6", "UD6"},
                                {"UD7", "UD7"},
                                {"UD8", "UD8"},
                                {"UD9", "UD9"},
                                {"UD10", "UD10"},
                                {"Z0", "Z0"},
                                {"Z1", "Z1"},
                                {"Z2", "Z2"},
                                {"Z3", "Z3"},
                                {"Z4", "Z4"},
                                {"Z5", "Z5"},
                                {"Z6", "Z6"},
                                {"Z7", "Z7"},
                                {"Z8", "Z8"},
                                {"Z9", "Z9"},
                                {"v", "Vector Velocity"},
                                {"q", "Vector Unit Flow"},
                                {"W", "Vector Wind"},
                                {"n/a", "054"},
                                {"n/a", "055"},
                                {"n/a", "056"},
                                {"n/a", "057"},
                                {"n/a", "058"},
                                {"n/a", "059"},
                                {"n/a", "060"}};

}  // namespace

std::string_view resultTypeWithCode(std::string_view code) {
  std::string_view name;
  for (const ResultType& type : types)
    if (strEqualNoCase(type.code, code)) name = type.name;
  return name;
}

const ResultType* resultTypeNamed(std::string_view name) {
  const auto* found = std::ranges::find_if(
      types, [name](const ResultType& type) { return strEqualNoCase(type.name, name); });
  return found == std::end(types) ? nullptr : found;
}

}  // namespace vortan::resultcast
