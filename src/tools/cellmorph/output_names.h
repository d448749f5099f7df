// What the grids of a run are called, and where they lie.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/claims.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Fills output and outputFormat. Ends the run when no grid can be written in that format.
void settleOutput(Settings& settings);

// The name of what the operation makes of these grids, when it isn't typed.
DataName resultOf(const Settings& settings, const std::vector<DataName>& inputs);
// The ending by which a grid that a wildcard has found is a result of the operation, whatever it
// was made of: "(maxmax)". "" when it isn't, or when the wildcard finds it for that ending's sake.
std::string endingOfResult(const Settings& settings, const DataName& found,
                           const DataName& wildcard);

// All names that a run gives to its grids. When it is repeated, they lie among its inputs.
class OwnOutputs {
 public:
  OwnOutputs(const Settings& settings, const std::vector<DataName>& inputs);

  bool hold(const DataName& found, bool isTyped) const;
  // A copy would have the name of that grid, which has the format already.
  bool holdNameOfCopy(const DataName& found) const { return copies_.contains(found.place()); }
  // It is such a copy, also with a number behind the name.
  bool holdAsCopy(const DataName& found, const Settings& settings) const;

 private:
  OwnNames names_, files_;                  // files: of formats with layers
  DataName typed_;                          // after -out
  bool mayBeInput_;                         // that one
  std::map<std::string, DataName> copies_;  // sources of those that get another format, by places
};

}  // namespace vortan::cellmorph
