// What the grids of a run are called, and where they lie.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/claims.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Fills output and outputFormat. Ends the run when no grid can be written in that format.
void settleOutput(Settings& settings);

// All names that a run gives to its grids. When it is repeated, they lie among its inputs.
class OwnOutputs {
 public:
  OwnOutputs(const Settings& settings, const std::vector<DataName>& inputs);

  bool hold(const DataName& found, bool isTyped) const;
  // A copy would have the name of that grid, which has the format already.
  bool holdAsCopy(const DataName& found) const { return copies_.contains(found.place()); }

 private:
  OwnNames names_, files_;        // files: of formats with layers
  DataName typed_;                // after -out
  std::set<std::string> copies_;  // places of those that get another format
};

}  // namespace vortan::cellmorph
