// What cellmorph can do. Every operation is one object at the end of a file of its own. What a new
// one needs stands in src/README.md.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// How an operation calls its grids.
struct GridNames {
  // Without -out: what stands behind the name of the first input, or a function that gives the
  // whole name. Both are without extension. Neither: no grid has the common name alone.
  std::string_view suffix = {};
  std::string (*name)(const Settings& settings, const std::vector<DataName>& inputs) = nullptr;
  // What stands behind the common name in those of further grids, with blanks between, or a
  // function that tells it. "#" is a number.
  std::string_view others = {};
  std::string (*othersOf)(const Settings& settings) = nullptr;

  int usualFormat = 0;  // of a name without extension; 0: that of the first input
  // Without -out, of files that hold grids as layers, with blanks between. The first one is for the
  // grid with the common name.
  std::string_view fileSuffixes = {};
  // The grid whose format they take, when it is no input. Each input then lends its own name.
  std::string Settings::*ground = nullptr;

  // "Using output file name specified with -out switch:", the other way to say it, or nothing.
  enum NameLine { outSwitch, specified, unsaid };
  NameLine nameLine = outSwitch;
  bool formatAdvice = false;  // "... To set use -asc or -flt."

  bool areLeftToOperation() const { return suffix.empty() && !name && others.empty() && !othersOf; }
};

struct Operation {
  void (*run)(const Settings& settings);
  void (*check)(Settings& settings) = nullptr;  // before files are looked for
  // Which inputs it uses. With none and first, a WARNING names the others; with one, run itself
  // sees to them. each: one by one, and it goes on after a missing one.
  enum Inputs { none, first, one, each, two, any };
  Inputs inputs = one;
  // What a wildcard finds for it.
  enum Reads { grids, layers, texts } reads = grids;
  std::optional<GridNames> gridNames = {};  // nothing: it writes none
};

namespace operations {
extern const Operation breaklines, calibration, channels, classify, convert, convertLayers, count,
    crossSections, cutOff, damages, difference, floodExtent, fuzzy, histogram, linesToPolygons,
    longProfiles, maximum, minimum, multiply, nodalAreas, points, rainfall, remap, resize,
    statistics, transform, trim;
}

}  // namespace vortan::cellmorph
