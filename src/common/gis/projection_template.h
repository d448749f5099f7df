// The projection of the layers that a run writes (gisSettings().output), and all ways to set it.
// Most programs take it from a file beside their input: the CoordSys line of "Header.mif" or
// "Projection.mif", or the text of "Header.prj" or "Projection.prj".
#pragma once

#include <string>
#include <string_view>

#include "common/gis/layer.h"

namespace vortan {

enum class MissingTemplate { endsTheRun, isAWarning, isFine };

// Looks for the template that layers of this format need, MIF or shapefile, in the input's folder,
// and tells about it. An empty .prj file is a missing one only where that is fine.
void takeProjectionBeside(std::string_view input, GisFormat format, MissingTemplate missing);

// The steps, for a program that may be given another file. "" when there is none.
std::string findProjectionTemplate(std::string_view input, GisFormat format);
void reportMissingTemplate(GisFormat format, MissingTemplate missing);
// Ends the run when the file holds no projection.
void takeProjectionFrom(const std::string& file, GisFormat format);

// That of an input layer. Ends the run when it has none.
void takeProjectionOf(int gisID, const GisProjection& projection);
void takeCoordSys(const std::string& line);  // of a MIF file

}  // namespace vortan
