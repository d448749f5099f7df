// GeoPackages that gather the outputs of a run: one for the results, one for the checks and so on,
// by the folders for which the outputs are named. Outputs keep their names unless a program sets
// this up:
//
//   outputDatabases() = {.stem = "M01", .gisResults2DFolder = "results"};
//
// "results/depth.gpkg >> max" is then written to "results/M01_Results2D.gpkg >> max".
#pragma once

#include <string>
#include <string_view>

namespace vortan {

struct OutputDatabases {
  std::string stem{};  // of the databases' names
  std::string gisResults1DFolder{}, gisResults2DFolder{};
  std::string gisCheck1DFolder{}, gisCheck2DFolder{};
  std::string gisLogFolder{}, gisPlotFolder{}, gisGridFolder{};
};
OutputDatabases& outputDatabases();

// Where an output goes: the same name where nothing is gathered or it is no GeoPackage.
std::string gpkgOutputDatabaseName(std::string_view reference);

}  // namespace vortan
