// What the outputs of -cp and -lp are called and how their numbers look.
#pragma once

#include <optional>

#include "tools/resultcast/output_names.h"
#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {

struct ProfileForm : ProfileNames {
  int chainageWidth = 15, chainageDecimals = 3;
  std::optional<int> decimals = 3;  // of the values; nothing: by their magnitude
  bool capsGreatest = false;        // -fso lowers the greatest level, too
};
// One dataset at the points and along the lines of the options.
void writeProfiles(const OutputContext& context, const MESH_RESULT_TYPE& result,
                   const ProfileForm& form);

}  // namespace vortan::resultcast
