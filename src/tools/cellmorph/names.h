// Names of outputs. Only the extension of a format counts as one: "depth_cd0.1" has none.
#pragma once

#include <string>

#include "common/files/data_name.h"
#include "grid/formats.h"

namespace vortan::cellmorph {

bool has_file_extension(const DataName& name);

// Without the full stop that ended the sentence from which a name was copied.
std::string withoutFullStop(std::string name);

// The same grid in that format: "run.nc >> depth" gives "run_depth.asc".
DataName inFormat(const DataName& name, const GridFormat& format);

// What a copy of a grid or layer is called, without the extension. A layer that isn't named after
// its file lends it its own name.
std::string copyName(const DataName& input, std::string_view extension);

// The layer after -out, with a line for the user. It may take the format of the input.
std::string specifiedLayer(const std::string& typed, const DataName& input);

}  // namespace vortan::cellmorph
