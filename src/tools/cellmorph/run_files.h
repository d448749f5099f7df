// What a run settles before its operation starts: which files it reads and where its grids go.
#pragma once

#include "common/files/claims.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// For operations that name their outputs themselves, with a line for the user.
void ignoreOutputName(Settings& settings);
// Fills inputs and, for operations that write grids, output and outputFormat.
void settleFiles(Settings& settings);
// For operations that name their outputs themselves. Leaves out those of an earlier run, with a
// line for each, and notes the others as inputs.
void leaveOutOutputs(std::vector<DataName>& inputs, const OwnNames& outputs);
// That of -a_srs, for outputs with this extension: of a .prj file or a MIF layer. For .gpkg it may
// be typed out.
GisProjection givenProjection(const Settings& settings, std::string_view extension);

}  // namespace vortan::cellmorph
