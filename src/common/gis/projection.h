// Projections of layers: comparing them, and finding the text that a format needs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "common/gis/layer.h"
#include "common/gis/wkt.h"

namespace vortan {

// One node of a WKT text: a name and numbers.
struct PRJPARAM {
  std::string name = "NONE";
  std::vector<double> values;
  bool loaded = false;
};

// What decides whether two layers have the same projection.
struct PRJFILE {
  std::string projcsName = "NONE";
  std::string geogcsName = "NONE";
  std::string datumName = "NONE";
  PRJPARAM spheroid, primem, angularUnit, projection, linearUnit;
  std::vector<PRJPARAM> params;
  bool loaded = false;  // there is a projected system; a geographic one alone doesn't count
};

// False after an ERROR message: a node is there twice.
bool prjFileParse(std::string_view text, PRJFILE& record);
bool prjFileEqual(const PRJFILE& a, const PRJFILE& b);

// The text of a .prj file. WKT stands in one line; the form that was in use before it has one for
// each parameter.
std::string readPrjFile(const std::string& name);
bool describesProjection(std::string_view text);  // as a .prj file should
// Upper case, without outer blanks: the form in which texts of .prj files are compared.
std::string gisNormalisePrjText(std::string_view text);
// Whether a layer's text is that of the projection which the run expects, by the run's settings.
bool isExpectedWkt(std::string_view text, std::string_view expected);
// The WARNING or ERROR 0305 that a layer has another one; the texts are its words.
void reportProjection(std::string_view extension, std::string_view command,
                      bool isError = gisSettings().projectionMismatchIsError,
                      std::string_view check = "GIS");

// The projection as WKT, as the text of a .prj file and as a CoordSys line; worked out from the
// other form when needed. "" when there is none.
std::string wktOf(const GisProjection& projection);
std::string prjTextOf(const GisProjection& projection);
std::string coordSysOf(const GisProjection& projection);

// A projection and its parameters go by several names. This one is that of .prj files: "Albers" for
// "Albers_Conic_Equal_Area"; "" when the WKT has no projection.
std::string prjMethodOf(const WktNode& system);
// A parameter by any of its names: "Latitude_Of_Origin" finds "latitude_of_center", too.
const WktNode* findParameter(const WktNode& system, std::string_view name);

// Of coordinates without a projection. MapInfo wants to know within which bounds they lie.
extern const std::string_view nonEarthCoordSys;
std::string nonEarthCoordSysOf(const Box& bounds);

}  // namespace vortan
