// What a run settles before its operation starts: which files it reads, where its grids go and how
// they are written.
#pragma once

#include "tools/cellmorph/output_rule.h"

namespace vortan::cellmorph {

// Fills inputs, output and outputFormat. Operations that write no grids have no rule.
void settleFiles(Settings& settings, const OutputRule* rule);
// The projection of -a_srs, in the form that the output's format has.
void takeGivenProjection(Settings& settings);
void readCreationArgs(Settings& settings);

}  // namespace vortan::cellmorph
