// What stringlay converts. Outputs are named by the caller.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/gis/layer.h"
#include "tools/stringlay/strings.h"

namespace vortan::stringlay {

// Lines to 2d strings that are named after their first attribute.
void convert_gis_to_12da(const std::string& lines, std::string_view model,
                         const std::string& output);

// Points to a string whose heights are the first attribute. Where the second one is an angle, an
// arrow stands at each point.
void convert_gis_results_to_12da(const std::string& points, std::string_view model,
                                 const std::string& output);

// Lines to 3d strings. Vertices on a point have its height; those between them are interpolated. A
// line without points has the height of its first attribute. Points and lines may be in one layer:
// then both names are the same. MapInfo can show the layers to check in colours of their own.
void convert_gis_breaklines_to_12da(const std::string& points, const std::string& lines,
                                    std::string_view model, const std::string& output,
                                    bool areChecksColoured = false);

// The columns of their layers: of strings, of the points of cross-sections, and of what the user
// has to look at.
std::vector<GisField> stringFields();
std::vector<GisField> sectionPointFields();
std::vector<GisField> checkFields();

// Strings to lines, and to points where they have heights.
void convert_12da_to_gis(const D12Strings& strings, const std::string& output);

// 3D strings to the model's cross-sections: a layer of them (1d_xs), a table for each beside the
// 12d file, and the points that they are made of.
void convert_12da_to_xs(const D12Strings& strings, const std::string& output);

// The same for callers that have nothing but MIF/MID layers. Outputs without a name lie beside the
// lines, and their model is named after them.
void convert_mif_to_12da(const std::string& lines);
void tdrdmifblf(const std::string& points, const std::string& lines);
void convert_12da_to_mif(const std::string& strings, const std::string& output);

}  // namespace vortan::stringlay
