// How operations name their grids.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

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
};

// Fills output and outputFormat. Ends the run when no grid can be written in that format.
void settleOutput(Settings& settings, const OutputRule& rule);

// All names that a run gives to its grids. When it is repeated, they lie among its inputs.
class OwnOutputs {
 public:
  OwnOutputs(const Settings& settings, const OutputRule& rule, const std::vector<DataName>& inputs);

  // A typed name that is also the one after -out was meant: a running maximum.
  bool hold(const DataName& input, bool isTyped) const;

 private:
  const OutputRule& rule_;
  bool isNamed_;                          // by -out
  std::set<std::string> places_, files_;  // files: of formats with layers
};

}  // namespace vortan::cellmorph
