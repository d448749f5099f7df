// What stringlay prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::stringlay {

// The raw string keeps line breaks, quotes and backslashes as they are typed, so the layout here
// is the layout on the screen. It ends only at its own delimiter, so parentheses and quotes in the
// text need no escapes. It starts with a line break, directly behind the opening delimiter, and
// ends with an empty line. Being inline, it is one object for all sources that include the header.
inline constexpr std::string_view usageText = R"usage(
CONVERT FROM GIS TO 12DA:
1:  stringlay <Lines>.mif
Converts to 2D breakline.

Options:
-zln converts a VORTAN 3D breakline to 12da format, including
   interpolation of Z values at intermediate vertices
2:  stringlay -zln <Points>.shp <Lines>.shp
3:  stringlay -zln <Points>.mif <Lines>.mif
4:  stringlay -zln <Lines_and_Points>.mif

CONVERT FROM 12DA TO MIF:
5:  stringlay -mif <12da_file>.12da <Header>.mif
<Header>.mif is any .mif file with the correct projection.
   (Will search input directory for "Header.mif" or "Projection.mif" if omitted.)
CONVERT FROM 12DA TO SHP:
6:  stringlay -shp <12da_file>.12da <Header>.prj
<Header>.prj is any .prj file with the correct projection.
   (Will search input directory for "Header.prj" or "Projection.prj" if omitted.)
.4da extension also accepted
Options:
   -hip includes 12D hipdata polylines.
   -xs  creates VORTAN .csv cross-section files and 1d_xs layer.
Output Options:
   -out <output_filename> Specify the output file name.
   For conversions to .12da the "-model <model_name>" option can be used to set the model name.
7:  stringlay -out output_file.12da <Lines>.mif
8:  stringlay -model 12d_Model_Name <Lines>.mif

)usage";

}  // namespace vortan::stringlay
