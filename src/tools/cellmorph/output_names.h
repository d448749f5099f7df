// What the grids of a run are called, and where they lie.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// Fills output and outputFormat. Ends the run when no grid can be written in that format.
void settleOutput(Settings& settings);

// The name that all grids made of these begin with.
DataName outputOf(const Settings& settings, const std::vector<DataName>& inputs);

// The names of all grids that a command makes of its inputs. When it is repeated, they may lie
// among these.
class OwnOutputs {
 public:
  explicit OwnOutputs(const Settings& settings);

  void add(const Settings& settings, const std::vector<DataName>& inputs);
  bool hold(const DataName& grid) const;

 private:
  std::vector<std::string> endings_;     // behind the common names
  bool isOfEachInput_;                   // these are names of inputs
  std::set<std::string> names_, files_;  // by their places; files: of formats with layers
};

}  // namespace vortan::cellmorph
