// The lines of a .mif file, for programs that compose their own headers and records on file units.
// Objects and header lines are those of common/gis/mif.h.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

struct MiLayerOptions {
  std::string projection{};    // the CoordSys line of inputs; blank: any
  std::string command = "MI";  // "... different to that specified by the MI Projection == command."
  std::string check = "MI";    // "Use "MI Projection Check == WARNING" to ..."
  bool projectionIsError = false;
  bool ignoreBounds = false;
  bool checkSaveDate = false;  // of a .mid file against the table that it was exported from
  bool saveDateIsError = false;
  std::string companionExtension = ".tab";
  // A MapInfo workspace that lists the inputs, and the names that it holds already.
  int workspaceUnit = 0;
  std::vector<std::string>* workspace = nullptr;
  std::size_t workspaceLimit = 0;
};

// Opens the .mif and the .mid file of a name with or without extension, and checks inputs. A .mif
// unit of -1 on entry: only the file of that very name, as the .mid.
void miOpenLayer(std::string_view name, int& mif, int& mid, LayerMode mode,
                 const MiLayerOptions& options = {});
// Adds an input to the workspace, once.
void miRecordWorkspaceLayer(std::string_view name, const MiLayerOptions& options);
// The first CoordSys line from the unit's position on; "" when there is none.
std::string miFindCoordSysLine(int mif);

// Leave the unit behind the line that they look for. False after a WARNING.
bool miFindData(int mif);
bool miReadColumnCount(int mif, int& count);
bool miReadAttributeDefinition(int mif, GisField& definition);
// The lines before the columns.
void miCopyHeader(int source, int target);
// Writes those lines: with the CoordSys line, else as they stand in the header file. Where there is
// neither, a WARNING says so and the coordinates have no projection. `bounds` says where they lie;
// when the line or the file does so, it gets that.
void miWriteMifHeader(int mif, std::string_view coordSys, std::string_view headerFile, Box& bounds);

// Ends the run when a part of the object (of a region: all rings together) has more vertices than
// `limit`.
void gisCheckNodeLimit(const GIS_OBJECT_TYPE& object, std::size_t limit,
                       GisFormat format = GisFormat::mif);

// Whether an object begins with this line; its rest then stands in `rest`.
bool miObjectType(std::string_view line, std::string& rest, GIS_OBJECT_TYPE& object);
// Its coordinates. False when there are none; a part with more vertices than `limit` ends the run.
bool miReadObject(int mif, std::string_view rest, GIS_OBJECT_TYPE& object, std::size_t limit);
void miWriteObject(int mif, const GIS_OBJECT_TYPE& object, std::string_view style1 = {},
                   std::string_view style2 = {});

}  // namespace vortan
