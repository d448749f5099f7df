/*
 * Checks how cfProjReadParameters turns the WKT of a system into CF grid mapping attributes. Most
 * texts are put together by projcs around one shared geographic system, and mappingOf flattens the
 * resulting attributes into a line that can be compared at once. The tests cover the attributes of
 * the projection, then those of the ellipsoid with the text itself, and last what is reported when
 * parameters are missing or unreadable.
 */
#include "grid/netcdf/grid_mapping.h"

#include <gtest/gtest.h>

#include <sstream>

#include "common/text/text.h"

namespace vortan::test {
namespace {

constexpr const char* geogcs =
    R"(GEOGCS["WGS 84",DATUM["WGS_1984",SPHEROID["WGS 84",6378137,298.257223563,)"
    R"(AUTHORITY["EPSG","7030"]]],PRIMEM["Greenwich",0,AUTHORITY["EPSG","8901"]],UNIT["degree",0.01]])";

// Parameters come as names and values in turn, parted by spaces: "Central_Meridian 3" becomes
// ,PARAMETER["Central_Meridian",3]. Values stay text, so a test can also pass one that isn't a
// number. A name without a value at the end is dropped.
std::string projcs(const std::string& name, const std::string& parameters) {
  std::string text = joined("PROJCS[\"p\",", geogcs, ",PROJECTION[\"", name, "\"]");
  std::istringstream list(parameters);
  for (std::string parameter, value; list >> parameter >> value;)
    text += joined(",PARAMETER[\"", parameter, "\",", value, "]");
  return text + ",UNIT[\"Meter\",1.0]]";
}

// "grid_mapping_name=mercator false_easting=0": up to the ellipsoid, which all have.
std::string mappingOf(const std::string& wkt) {
  // The stream keeps its default of six digits, which is why the cases expect 500000 but 1e+07.
  std::ostringstream line;
  for (const CfAttribute& attribute : cfProjReadParameters(wkt).attributes) {
    // Relies on inverse_flattening being the first attribute after those of the projection. If it
    // comes first of all, the line stays empty, as for Robinson.
    if (attribute.name == "inverse_flattening") break;
    // Nothing is written yet at the first attribute, so it gets no space before it.
    line << (line.tellp() > 0 ? " " : "") << attribute.name << "=";
    if (const auto* text = std::get_if<std::string>(&attribute.value)) line << *text;
    // Several numbers are joined by semicolons, as in standard_parallel=10;20. The first is known
    // by its address, not its value, so equal numbers are parted too.
    if (const auto* numbers = std::get_if<std::vector<double>>(&attribute.value))
      for (const double& number : *numbers)
        line << (&number == numbers->data() ? "" : ";") << number;
  }
  return line.str();
}

}  // namespace

// The order of attributes counts, as whole lines are compared. False eastings and northings that
// the text lacks become 0. Mercator with both a standard parallel and a scale factor keeps the
// parallel alone. A conic with one parallel named by its latitude of origin, 4, gets
// standard_parallel=4. Polar_Stereographic at -71 has its origin at the pole, -90, and -71 as
// standard parallel, while at 90 with a scale factor it keeps that factor. Robinson has no mapping
// name and so gives an empty line.
TEST(GridMapping, HoldsTheParametersOfEachProjection) {
  const struct {
    std::string wkt, attributes;
  } cases[] = {
      {geogcs, "grid_mapping_name=latitude_longitude"},
      {projcs("Transverse_Mercator",
              "Central_Meridian 153 Scale_Factor 0.9996 Latitude_Of_Origin 1 "
              "False_Easting 5e5 False_Northing 1e7"),
       "grid_mapping_name=transverse_mercator scale_factor_at_central_meridian=0.9996 "
       "longitude_of_central_meridian=153 latitude_of_projection_origin=1 false_easting=500000 "
       "false_northing=1e+07"},
      {projcs("LAMBERT_conformal_conic",
              "standard_parallel_1 10 standard_parallel_2 20 central_meridian 3 "
              "latitude_of_origin 4"),
       "grid_mapping_name=lambert_conformal_conic standard_parallel=10;20 "
       "longitude_of_central_meridian=3 latitude_of_projection_origin=4 false_easting=0 "
       "false_northing=0"},
      {projcs("Albers", "Standard_Parallel_1 10 Central_Meridian 3 Latitude_Of_Origin 4"),
       "grid_mapping_name=albers_conical_equal_area standard_parallel=10 "
       "longitude_of_central_meridian=3 latitude_of_projection_origin=4 false_easting=0 "
       "false_northing=0"},
      {projcs("Mercator", "Central_Meridian 3 Standard_Parallel_1 10 Scale_Factor 2"),
       "grid_mapping_name=mercator longitude_of_projection_origin=3 standard_parallel=10 "
       "false_easting=0 false_northing=0"},
      {projcs("Stereographic_South_Pole", "Central_Meridian 3 Scale_Factor 2"),
       "grid_mapping_name=polar_stereographic straight_vertical_longitude_from_pole=3 "
       "latitude_of_projection_origin=-90 scale_factor_at_projection_origin=2 false_easting=0 "
       "false_northing=0"},
      {projcs("Hotine_Oblique_Mercator_Azimuth_Center",
              "Azimuth 1 Latitude_Of_Center 2 Longitude_Of_Center 3 Scale_Factor 4"),
       "grid_mapping_name=oblique_mercator azimuth_of_central_line=1 "
       "latitude_of_projection_origin=2 longitude_of_projection_origin=3 "
       "scale_factor_at_projection_origin=4 false_easting=0 false_northing=0"},
      {projcs("Robinson", "Central_Meridian 3"), ""},
      // GDAL's words
      {projcs("Albers_Conic_Equal_Area",
              "latitude_of_center 4 longitude_of_center 3 standard_parallel_1 10"),
       "grid_mapping_name=albers_conical_equal_area standard_parallel=10 "
       "longitude_of_central_meridian=3 latitude_of_projection_origin=4 false_easting=0 "
       "false_northing=0"},
      {projcs("Lambert_Conformal_Conic_2SP",
              "latitude_of_origin 4 central_meridian 3 standard_parallel_1 10 "
              "standard_parallel_2 20 false_easting 7"),
       "grid_mapping_name=lambert_conformal_conic standard_parallel=10;20 "
       "longitude_of_central_meridian=3 latitude_of_projection_origin=4 false_easting=7 "
       "false_northing=0"},
      {projcs("Lambert_Conformal_Conic_1SP", "latitude_of_origin 4 central_meridian 3"),
       "grid_mapping_name=lambert_conformal_conic standard_parallel=4 "
       "longitude_of_central_meridian=3 latitude_of_projection_origin=4 false_easting=0 "
       "false_northing=0"},
      {projcs("Mercator_1SP", "central_meridian 3 scale_factor 2"),
       "grid_mapping_name=mercator longitude_of_projection_origin=3 "
       "scale_factor_at_projection_origin=2 false_easting=0 false_northing=0"},
      {projcs("Polar_Stereographic", "latitude_of_origin -71 central_meridian 3"),
       "grid_mapping_name=polar_stereographic straight_vertical_longitude_from_pole=3 "
       "latitude_of_projection_origin=-90 standard_parallel=-71 false_easting=0 false_northing=0"},
      {projcs("Polar_Stereographic", "latitude_of_origin 90 central_meridian 3 scale_factor 0.994"),
       "grid_mapping_name=polar_stereographic straight_vertical_longitude_from_pole=3 "
       "latitude_of_projection_origin=90 scale_factor_at_projection_origin=0.994 false_easting=0 "
       "false_northing=0"},
  };
  for (const auto& c : cases) EXPECT_EQ(mappingOf(c.wkt), c.attributes);
}

// Robinson adds no attributes of its own, so the indexes below start at the ellipsoid.
TEST(GridMapping, DescribesTheEllipsoidAndKeepsTheText) {
  const std::string wkt = projcs("Robinson", "");
  const std::vector<CfAttribute> attributes = cfProjReadParameters(wkt).attributes;
  // Has to stop the test, as the lines below index up to 5.
  ASSERT_EQ(attributes.size(), 6u);
  // std::get throws if the attribute holds the other kind of value, so the kind is checked along
  // with the value.
  EXPECT_EQ(std::get<std::vector<double>>(attributes[0].value), std::vector{298.257223563});
  EXPECT_EQ(std::get<std::vector<double>>(attributes[1].value), std::vector{0.0});
  EXPECT_EQ(std::get<std::string>(attributes[2].value), "Greenwich");
  EXPECT_EQ(attributes[4].name, "semi_major_axis");
  // The last attribute is the whole text, unchanged.
  EXPECT_EQ(std::get<std::string>(attributes[5].value), wkt);
}

// A problem with a parameter still leaves attributes, whereas a text without a projected or
// geographic system gives neither attributes nor a problem. Mercator without a standard parallel
// needs a scale factor, so that is the one reported. In the last case PROJECTION is only part of
// the name in quotes, which doesn't make it a projection.
TEST(GridMapping, SaysWhatTheTextLacks) {
  const struct {
    std::string wkt, problem;
    bool isProjection = true;
  } cases[] = {
      {projcs("Sinusoidal", "Central_Meridian x"),
       "Error extracting value:PARAMETER[Central_Meridian, <value>,]"},
      {projcs("Mercator", "Central_Meridian 3"),
       "Value not found:PARAMETER[Scale_Factor, <value>,]"},
      {"", "", false},
      {"LOCAL_CS[\"site\"]", "", false},
      {"PROJCS[\"no PROJECTION\"", "", false},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(cfProjReadParameters(c.wkt).problem, c.problem);
    EXPECT_EQ(!cfProjReadParameters(c.wkt).attributes.empty(), c.isProjection) << c.wkt;
  }
}

}  // namespace vortan::test
