// A projection in words as the attributes that the CF conventions have for it: the "grid mapping"
// of a netCDF file.
#pragma once

#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace vortan {

struct CfAttribute {
  std::string name;
  std::variant<std::string, std::vector<double>> value;
};

struct CFPROJECTION {
  std::vector<CfAttribute> attributes;  // in their order; none: the text is no projection
  std::string problem;                  // for the user: what the text lacks; usually ""
  bool isGeographic = false;
  std::string unit;  // of coordinates in a plane; "" when the text has none
};
// The text is WKT as in .prj files, with its names of projections and parameters. Numbers keep the
// units of the text.
CFPROJECTION cfProjReadParameters(std::string_view wkt);

}  // namespace vortan
