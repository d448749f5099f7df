// How operations name their grids.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/claims.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// operations.cpp has one for each operation that writes any.
struct OutputRule {
  // Without -out: what stands behind the name of the first input, or a function that gives the
  // whole name. Both are without extension. Neither: no grid has the common name alone.
  std::string_view suffix = {};
  std::string (*name)(const Settings& settings, const std::vector<DataName>& inputs) = nullptr;
  // What stands behind the common name in those of further grids, with blanks between. "#" is a
  // number.
  std::string_view others = {};

  enum class Inputs { one, two, any };
  Inputs inputs = Inputs::one;  // that are combined

  // They are copies with the names of their inputs. So a typed one that has the format already may
  // be the user's own.
  bool areCopies = false;

  int usualFormat = 0;  // of a name without extension; 0: that of the first input
  // Without -out, of files that hold grids as layers, with blanks between. The first one is for the
  // grid with the common name.
  std::string_view fileSuffixes = {};
  // The grid whose format they take, when it is no input. Each input then lends its own name.
  std::string Settings::*ground = nullptr;

  // "Using output file name specified with -out switch:", the other way to say it, or nothing.
  enum class NameLine { outSwitch, specified, none };
  NameLine nameLine = NameLine::outSwitch;
  bool formatAdvice = false;  // "... To set use -asc or -flt."

  bool isLeftToOperation() const { return suffix.empty() && !name && others.empty(); }
};

// Fills output and outputFormat. Ends the run when no grid can be written in that format.
void settleOutput(Settings& settings, const OutputRule& rule);

// All names that a run gives to its grids. When it is repeated, they lie among its inputs.
class OwnOutputs {
 public:
  OwnOutputs(const Settings& settings, const OutputRule& rule, const std::vector<DataName>& inputs);

  bool hold(const DataName& found, bool isTyped) const;
  // A copy would have the name of that grid, which has the format already.
  bool holdAsCopy(const DataName& found) const { return copies_.contains(found.place()); }

 private:
  OwnNames names_, files_;        // files: of formats with layers
  DataName typed_;                // after -out
  std::set<std::string> copies_;  // places of those that get another format
};

}  // namespace vortan::cellmorph
