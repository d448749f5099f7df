// What a run settles before its operation starts: which files it reads, where its grids go and how
// they are written.
#pragma once

#include <string>
#include <string_view>

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// How an operation names its grids. operations.cpp has one for each operation that writes any.
struct OutputRule {
  // Without -out: what stands behind the name of the first input, or a function that gives the
  // whole name. Neither: no grid has the common name alone.
  std::string_view suffix = {};
  std::string (*name)(const Settings& settings) = nullptr;
  // What stands behind the common name in those of further grids, with blanks between. "#" is a
  // number.
  std::string_view others = {};

  enum class Inputs { one, two, any };
  Inputs inputs = Inputs::one;  // that are combined

  int usualFormat = 0;               // of a name without extension; 0: that of the first input
  std::string_view fileSuffix = {};  // without -out, of a file that holds all grids as layers

  // "Using output file name specified with -out switch:", the other way to say it, or nothing.
  enum class NameLine { outSwitch, specified, none };
  NameLine nameLine = NameLine::outSwitch;
  bool formatAdvice = false;  // "... To set use -asc or -flt."
};

// Fills inputFiles and output. Operations that write no grids have no rule.
void settleFiles(Settings& settings, const OutputRule* rule);
void readCreationArgs(Settings& settings);

}  // namespace vortan::cellmorph
