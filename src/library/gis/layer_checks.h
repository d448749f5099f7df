// Whether input layers suit a run: they have its projection, and no objects that it can't use.
//
//   checkProjection(layer, gisReadHeader(layer), checks);
//   for (std::int64_t number = 1; gisNextObject(layer, object, record); ++number)
//     checkObject(layer, object, number, checks);
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "common/gis/layer.h"

namespace vortan {

struct LayerChecks {
  GisProjection expected{};  // where a text is blank, that format isn't checked
  bool projectionMismatchIsError = false;
  bool compareParsedProjections = false;  // by their parameters, not as texts
  bool ignoreBounds = false;              // in the comparison of CoordSys texts
  // Objects that the run can't use are reported from level 1 on; from 2 on also texts and objects
  // without geometry. Warnings need a log.
  int objectLevel = 0;
  bool ignoredObjectIsError = true;
};

void checkProjection(int gisID, const GisHeader& header, const LayerChecks& checks);
void checkObject(int gisID, const GIS_OBJECT_TYPE& object, std::int64_t number,
                 const LayerChecks& checks);

// Upper case, without outer blanks: the form in which texts of .prj files are compared.
std::string gisNormalisePrjText(std::string_view text);
// A text of mifNormaliseText up to its "BOUNDS".
std::string mifStripBounds(std::string_view text);
// Whether two CoordSys texts are the same but for blanks, tabs, quotes and letter case.
bool isSameCoordSys(std::string_view a, std::string_view b, bool ignoreBounds);
// The WARNING or ERROR 0305 that a layer has another projection, with the names of the commands
// that its words point to.
void reportProjection(GisFormat format, bool isError, std::string_view command = {},
                      std::string_view check = "GIS");

}  // namespace vortan
