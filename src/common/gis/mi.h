// MIF/MID layers on file units: their two files, and the line of their projection.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

struct MiLayerOptions {
  std::string projection{};    // of inputs, as mifNormaliseText gives it; blank: any
  std::string command = "MI";  // "... different to that specified by the MI Projection == command."
  std::string check = "MI";    // "Use "MI Projection Check == WARNING" to ..."
  bool projectionIsError = false;
  bool ignoreBounds = false;
  bool checkSaveDate = false;  // of a .mid file against the table that it was exported from
  bool saveDateIsError = false;
  std::string companionExtension = ".tab";
  int logUnit = 0;
  // A MapInfo workspace that lists the inputs, and the names that it holds already.
  int workspaceUnit = 0;
  std::vector<std::string>* workspace = nullptr;
  std::size_t workspaceLimit = 0;
};

// Opens the .mif and the .mid file of a name with or without extension. A .mif unit of -1 on entry:
// only the file of that very name, as the .mid.
void miOpenLayer(std::string_view name, int& mif, int& mid, GisMode mode,
                 const MiLayerOptions& options = {});
// Adds an input to the workspace, once.
void miRecordWorkspaceLayer(std::string_view name, const MiLayerOptions& options);

// The first CoordSys line from the unit's position on; "" when there is none.
std::string miFindCoordSysLine(int mif);
// That of a projection or header file. Without one: non-earth coordinates in metres.
std::string miReadCoordSysLine(std::string_view fileName);
// Where the line says that the coordinates lie, if it does. What can't be read ends the run.
void miReadBounds(std::string_view coordSys, Box& bounds);
// The WARNING of the routine that found no such file.
void warnOfMissingHeader(std::string_view name, std::string_view routine);

}  // namespace vortan
