// The command line of resultcast: its whole configuration.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "tools/resultcast/times.h"

namespace vortan::resultcast {

struct CAST_OPTIONS {
  std::string input;
  std::string meshFile;  // blank: beside the input

  // What is written. One of them is set, or the first two.
  bool calibrationPoints = false;
  bool longProfiles = false;
  bool mifOutput = false;
  bool shpOutput = false;
  bool ascOutput = false;
  bool txtOutput = false;
  bool worldFile = false;
  bool vmiOutput = false;  // no longer supported

  std::string outputName;
  bool suppressGridSize = false;
  std::optional<int> precisionDecimals;
  int precisionWidth = 10;

  // Which datasets and times.
  std::string dataType;  // as it was typed
  bool allDataTypes = false;
  std::optional<int> scalarId, vectorId;
  std::string datasetPath;
  std::string datasetFolder;
  std::optional<double> outputTime;          // as it was typed, or the code of what is wanted
  std::vector<ResultTime::Kind> askedTimes;  // by -t, -max, -min and -tmax: one of them at most
  bool allTimes = false;
  std::optional<double> timeTolerance;  // in the unit of outputTime
  bool timesInSeconds = false;

  // Which nodes and cells.
  std::vector<std::string> removedMeshParts;
  std::string pointTypes = "ALL";
  float cutoffDepth = 0.01F;
  bool cellCentred = false;
  bool regionOutput = false;

  // The grid.
  bool regularGrid = false;
  double gridSize = 0;

  // Vectors.
  bool vectorOutput = false;  // arrows as regions
  bool vectorX = false, vectorY = false, vectorDirection = false;
  bool compassBearing = false;
  bool vaFlag = false;  // values are angles
  bool verbose = false;
  float scaleFactor = 1;
  float vectorLength = 0;  // of all arrows; 0: by their speed
  float tailFactor = 0;    // thickness of the tail by the arrow's size; below 0: in map units
  float arrowSlant = 0;
  std::optional<float> vectorMax;

  // Calibration points and long profiles.
  std::string calibrationFile;
  std::string longProfileFile;
  float cpSearchDistance = 100;
  float lpMarkerSpacing = 100;
  bool freeSurfaceOnly = false;

  bool batchMode = false;

  bool readsXmdf() const { return pathExtension(input) == ".xmdf"; }
  bool writesLayers() const { return mifOutput || shpOutput; }
  bool writesGrids() const { return ascOutput || regularGrid; }
};

// Reads the arguments. Shows the usage text and ends the run without any, and when they don't name
// one output format.
CAST_OPTIONS readOptions(const Arguments& arguments);

}  // namespace vortan::resultcast
