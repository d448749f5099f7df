// What a run settles before its operation starts: which files it reads and where its grids go.
#pragma once

#include "tools/cellmorph/output_rule.h"

namespace vortan::cellmorph {

// Fills inputs, output and outputFormat. Operations that write no grids have no rule.
void settleFiles(Settings& settings, const OutputRule* rule);
// For operations that name their outputs themselves. Leaves out those of an earlier run, with a
// line for each, and notes the others as inputs.
void leaveOutOutputs(std::vector<DataName>& inputs, const OwnNames& outputs);
// The projection of -a_srs, in the form that the output's format has.
void takeGivenProjection(Settings& settings);

}  // namespace vortan::cellmorph
