// What the outputs of -cp and -lp are called and how their numbers look.
#pragma once

#include <optional>
#include <string>

#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {

struct ProfileForm {
  std::string calibrationLayer;
  std::string resultColumn, differenceColumn;  // its columns behind those of the input
  std::string markerLayer;                     // chainages along the lines
  std::string tableStem, tableEnd;             // of the tables' names: "stem_<line><end>.csv"
  int chainageWidth = 15, chainageDecimals = 3;
  std::optional<int> decimals = 3;  // of the values; nothing: by their magnitude
};
// One dataset at the points and along the lines of the options.
void writeProfiles(const OutputContext& context, const MESH_RESULT_TYPE& result,
                   const ProfileForm& form);

}  // namespace vortan::resultcast
