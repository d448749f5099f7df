#include "grid/netcdf/grid_mapping.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "common/gis/projection.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// An attribute and the parameters that it holds: all that are there, the first at least. A number
// in place of a name stands for itself.
struct Term {
  std::string_view attribute;
  std::vector<std::string_view> parameters;
  enum class Need { always, orNext, ifLastIsMissing } need = Need::always;
};
const Term meridian{"longitude_of_central_meridian", {"Central_Meridian"}};
const Term originLatitude{"latitude_of_projection_origin", {"Latitude_Of_Origin"}};
const Term originLongitude{"longitude_of_projection_origin", {"Central_Meridian"}};
const Term centerLatitude{"latitude_of_projection_origin", {"Latitude_Of_Center"}};
const Term centerLongitude{"longitude_of_projection_origin", {"Longitude_Of_Center"}};
const Term originScale{"scale_factor_at_projection_origin", {"Scale_Factor"}};
const Term parallels{"standard_parallel", {"Standard_Parallel_1", "Standard_Parallel_2"}};
const Term parallel{"standard_parallel", {"Standard_Parallel_1"}, Term::Need::orNext};
const Term elseScale{originScale.attribute, originScale.parameters, Term::Need::ifLastIsMissing};
const Term poleLongitude{"straight_vertical_longitude_from_pole", {"Central_Meridian"}};

struct Projection {
  std::string_view name;    // in WKT
  std::string_view cfName;  // in the CF conventions
  std::vector<Term> terms;
};
const Projection projections[] = {
    {"Albers", "albers_conical_equal_area", {parallels, meridian, originLatitude}},
    {"Azimuthal_Equidistant", "azimuthal_equidistant", {originLongitude, originLatitude}},
    {"Lambert_Azimuthal_Equal_Area",
     "lambert_azimuthal_equal_area",
     {originLongitude, originLatitude}},
    {"Lambert_Conformal_Conic", "lambert_conformal_conic", {parallels, meridian, originLatitude}},
    {"Lambert_Conformal_Conic_1SP",
     "lambert_conformal_conic",
     {{parallels.attribute, originLatitude.parameters}, meridian, originLatitude}},
    {"Cylindrical_Equal_Area", "lambert_cylindrical_equal_area", {meridian, parallel, elseScale}},
    {"Mercator", "mercator", {originLongitude, parallel, elseScale}},
    {"Oblique_Mercator",
     "oblique_mercator",
     {{"azimuth_of_central_line", {"Azimuth"}}, centerLatitude, centerLongitude, originScale}},
    {"Orthographic", "orthographic", {centerLongitude, centerLatitude}},
    {"Stereographic_North_Pole",
     "polar_stereographic",
     {poleLongitude, {originLatitude.attribute, {"90"}}, parallel, elseScale}},
    {"Stereographic_South_Pole",
     "polar_stereographic",
     {poleLongitude, {originLatitude.attribute, {"-90"}}, parallel, elseScale}},
    {"Sinusoidal", "sinusoidal", {originLongitude}},
    {"Stereographic", "stereographic", {originLongitude, originLatitude, originScale}},
    {"Transverse_Mercator",
     "transverse_mercator",
     {{"scale_factor_at_central_meridian", {"Scale_Factor"}}, meridian, originLatitude}},
    {"Vertical_Near_Side_Perspective",
     "vertical_perspective",
     {centerLatitude, centerLongitude, {"perspective_point_height", {"Height"}}}},
};

const Projection* findProjection(std::string_view name) {
  if (strContainsNoCase(name, "Oblique_Mercator")) name = "Oblique_Mercator";  // Hotine's, too
  const auto* found = std::ranges::find_if(
      projections, [name](const Projection& row) { return strEqualNoCase(row.name, name); });
  return found == std::end(projections) ? nullptr : found;
}

bool readNumber(const WktNode* node, std::size_t index, double& number) {
  return node && index < node->values.size() && strReadDouble(node->values[index], number);
}

class MappingMaker {
 public:
  explicit MappingMaker(std::string_view wkt) : wkt_(wkt), text_{{}, {}, parseWkt(wkt)} {}

  CFPROJECTION make() {
    mapping_.unit = readUnit();
    mapping_.isGeographic = text_.find("GEOGCS") && !text_.find("PROJCS");
    if (text_.find("PROJECTION"))
      addProjection(findProjection(readMethod()));
    else if (mapping_.isGeographic)
      add("grid_mapping_name", "latitude_longitude");
    else
      return std::move(mapping_);
    addEllipsoid();
    add("crs_wkt", std::string(wkt_));
    return std::move(mapping_);
  }

 private:
  template <typename Value>
  void add(std::string_view name, Value value) {
    mapping_.attributes.push_back({std::string(name), std::move(value)});
  }

  // As the table has it.
  std::string readMethod() {
    if (!text_.find("PROJECTION", "Polar_Stereographic")) return prjMethodOf(text_);
    // Its origin is the parallel that keeps its length or, with a scale, the pole itself.
    double latitude = 0;
    readNumber(findParameter(text_, originLatitude.parameters[0]), 1, latitude);
    if (std::abs(latitude) < 90)
      text_.children.push_back({"PARAMETER", {"Standard_Parallel_1", shortestText(latitude)}, {}});
    return latitude < 0 ? "Stereographic_South_Pole" : "Stereographic_North_Pole";
  }

  // In the words of UDUNITS, which the conventions ask for.
  std::string readUnit() const {
    const WktNode* system = text_.find("PROJCS");
    if (!system) system = text_.find("LOCAL_CS");
    if (!system) return "";
    double metres = 0;
    for (const WktNode& node : system->children)
      if (strEqualNoCase(node.keyword, "UNIT")) metres = node.number(1, 0);
    constexpr std::pair<double, std::string_view> names[] = {
        {1, "m"}, {0.3048, "ft"}, {1200.0 / 3937, "US_survey_foot"}, {1000, "km"}};
    for (const auto& [length, name] : names)
      if (std::abs(metres / length - 1) < 1e-7) return std::string(name);
    return metres > 0 ? shortestText(metres) + " m" : "";
  }

  std::vector<double> valuesOf(const Term& term) {
    std::vector<double> values;
    for (const std::string_view parameter : term.parameters) {
      const WktNode* node = findParameter(text_, parameter);
      double value = 0;
      if (!readNumber(node, 1, value) && !strReadDouble(parameter, value)) {
        if (values.empty() && term.need != Term::Need::orNext)
          mapping_.problem =
              joined(node ? "Error extracting value:" : "Value not found:", "PARAMETER[", parameter,
                     ", <value>,]");
        break;
      }
      values.push_back(value);
    }
    return values;
  }

  void addProjection(const Projection* projection) {
    if (!projection) return;  // the conventions may know it, but this table doesn't
    add("grid_mapping_name", std::string(projection->cfName));
    bool isMissing = false;
    for (const Term& term : projection->terms) {
      if (term.need == Term::Need::ifLastIsMissing && !isMissing) continue;
      std::vector<double> values = valuesOf(term);
      isMissing = values.empty();
      if (!isMissing) add(term.attribute, std::move(values));
    }
    for (const std::string_view name : {"false_easting", "false_northing"}) {
      double offset = 0;
      readNumber(text_.find("PARAMETER", name), 1, offset);
      add(name, std::vector{offset});
    }
  }

  void addEllipsoid() {
    const WktNode* ellipsoid = text_.find("SPHEROID");
    const WktNode* primeMeridian = text_.find("PRIMEM");
    const auto addNumber = [this](std::string_view name, const WktNode* node, std::size_t index) {
      double number = 0;
      if (readNumber(node, index, number)) add(name, std::vector{number});
    };
    const auto addName = [this](std::string_view name, const WktNode* node) {
      if (node && !node->values.empty() && !node->values[0].empty()) add(name, node->values[0]);
    };
    addNumber("inverse_flattening", ellipsoid, 2);
    addNumber("longitude_of_prime_meridian", primeMeridian, 1);
    addName("prime_meridian_name", primeMeridian);
    addName("reference_ellipsoid_name", ellipsoid);
    addNumber("semi_major_axis", ellipsoid, 1);
  }

  std::string_view wkt_;
  WktNode text_;  // its children are the outermost nodes
  CFPROJECTION mapping_;
};

}  // namespace

CFPROJECTION cfProjReadParameters(std::string_view wkt) { return MappingMaker(wkt).make(); }

}  // namespace vortan
