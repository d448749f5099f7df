// A small network for the tests of drainlay: nodes A at (0, 0) and B at (100, 0) with inverts of 10
// and 8, to which each test adds its links.
#pragma once

#include <string>
#include <vector>

#include "support/layers.h"
#include "support/program.h"

namespace vortan::test {

using Lines = std::vector<std::string>;

inline const std::string pipe = "[CONDUITS]\nC1 A B 50 0.013\n[XSECTIONS]\nC1 CIRCULAR 1 0 0 0 1\n";

struct Drainlay {
  TemporaryFolder folder;

  // Converts the nodes and the given sections.
  ProgramResult convert(const std::string& sections, const std::string& option = "-mif") const {
    folder.write("Header.mif", "CoordSys NonEarth Units \"m\" Bounds (-1e6, -1e6) (1e6, 1e6)\n");
    folder.write("net.inp", "[JUNCTIONS]\nA 10\nB 8\n[COORDINATES]\nA 0 0\nB 100 0\n" + sections);
    return runIn(folder, "drainlay", {option, "net.inp"});
  }
  Lines links() const { return featuresOf(folder.path("1d_nwk_net.inp.mif")); }
  Lines crossLines(const std::string& name) const { return featuresOf(folder.path("xs/" + name)); }
};

}  // namespace vortan::test
