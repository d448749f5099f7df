// What a run of drainlay writes into the folder of its input, and what the writers share.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

#include "common/model/network.h"
#include "tools/drainlay/model.h"

namespace vortan::drainlay {

inline constexpr float usualRoughness = 0.018F;  // where no conduit has one

struct Conversion {
  SwmmModel& model;
  std::string folder;          // of the input, with its separator
  std::string inputName;       // without the folder
  std::string_view extension;  // of the layers

  bool hasOutputs = false;
  // What the user is asked to look at when the run ends.
  bool hasSections = false, hasUnsupportedWeirs = false;

  // Of messages by their subjects: each is shown once, and the first waits for Enter.
  std::map<std::string_view, std::set<std::string_view>> warnings{};
  void warnAndPause(std::string_view warning, std::string_view subject);

  std::string layerName(std::string_view prefix, std::string_view ending = {}) const {
    return joined(folder, prefix, inputName, ending, extension);
  }
  // A folder beside the input: "xs". It is made, or the run ends with that message.
  std::string makeFolder(std::string_view name, std::string_view failure) const;
  std::string makeSectionFolder() const {
    return makeFolder("xs", "ERROR 0005 - Could not make the output folder for xs files.");
  }
};

// The links and junctions (1d_nwk), with the attributes that each kind gets. IDs come first.
void giveIds(SwmmModel& model);
void writeLinks(Conversion& conversion);
void writeJunctions(Conversion& conversion);
NetworkAttributes convertConduits(Conversion& conversion, const SWMM_CONDUIT_TYPE& conduit);
NetworkAttributes convertWeirs(Conversion& conversion, const SWMM_WEIR_TYPE& weir);
NetworkAttributes convertOrifices(Conversion& conversion, const SWMM_ORIFICE_TYPE& orifice);
NetworkAttributes convertJunction(const SWMM_JUNCTION_TYPE& junction);

// Tables of cross-sections and their lines: of transects and open channels (1d_xs), and of closed
// conduits whose widths depend on the height (1d_hw).
void writeSections(Conversion& conversion);

// The flow and the area of each bottom orifice for pairs of water levels.
void writeOrificeMatrices(const Conversion& conversion);

}  // namespace vortan::drainlay
