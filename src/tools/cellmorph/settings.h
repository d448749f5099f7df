// What the command line asks for. Filled once (options.h, run_files.h), then only read.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "tools/cellmorph/names.h"

namespace vortan::cellmorph {

struct Operation;  // operations.h

enum class ResizeMethod { average, minimum, maximum };
enum class Interpolation { idw = 2, tin = 3 };

struct Settings {
  std::vector<const Operation*> operations;  // that were asked for
  const Operation* operation = nullptr;      // the one that is done

  // Inputs and outputs.
  std::vector<std::string> inputNames;  // as typed
  std::vector<DataName> inputs;         // the grids and files they stand for: what operations read
  std::vector<std::string> missing;     // names that stand for none, where the run goes on
  std::string outputName;               // as typed after -out; may be blank
  bool outputIsThirdName = false;       // it was the third name typed, not -out
  bool asc = false, flt = false, tif = false, gpkg = false, nc = false, cog = false;
  int format = 0;   // of grids, by one of these; 0: none was given
  DataName output;  // the grid, or what the names of several begin with
  const GridFormat* outputFormat = nullptr;
  GridProjection projection;               // that they take when their inputs have none
  GridProjection ownProjection;            // that they take in any case: -a_srs
  std::vector<std::string> createOptions;  // for every gridWriteHeader
  std::vector<std::string> writeOptions;   // for every gridWriteFromArray_real4
  std::vector<std::string> creationArgs;   // -CO as typed
  std::vector<std::string> openArgs;       // -OO as typed
  std::string projectionText;              // -a_srs
  std::optional<double> noData;            // -ndv
  int decimals = 3;
  bool batch = false;
  bool timeit = false;

  // Of single operations.
  bool noSourceGrid = false;    // -src
  std::optional<float> cutOff;  // -cd, also with -count
  int resizeFactor = 0;
  ResizeMethod resizeMethod = ResizeMethod::average;
  float multiplier = 1.0F;     // -trans_m
  float addedValue = 0.0F;     // -trans_c
  std::string classesFile;     // -classify, -histogram
  bool colours = false;        // -RGB
  bool classifiedAsc = false;  // -grc
  bool noWetDry = false;
  bool change = false;
  bool check = false;
  float cpsd = 1000.0F;                    // calibration points: search distance
  std::optional<float> cpmm;               // and that of the lowest and highest value
  float lpmd = 100.0F;                     // long profiles: distance between vertices
  std::string pointLayer;                  // -cp
  std::string configurationFile;           // -config
  std::string profileLayer;                // -lp
  std::string breaklineLayer;              // -brkline, first of -linetopolygon
  std::string breaklinePointLayer;         // second of -linetopolygon
  std::string sectionLayer;                // -xs
  std::string branchLayer;                 // -branch
  std::vector<std::string> materialFiles;  // -mat
  std::optional<float> defaultN;           // -default_n
  std::string regionLayer;                 // -na
  std::string trimLayer;                   // -trim
  std::string waterLevelGrid;              // -wl, also the first of inputNames
  std::string demGrid;                     // -dem
  std::string extentGrid;                  // -ext
  Interpolation interpolation = Interpolation::tin;
  int idwPoints = 0;                    // -idw_npt
  float freeboard = 0.0F;               // -fb
  std::optional<float> bufferDistance;  // -bd

  // Statistics.
  bool statMin = false, statMax = false, statMean = false, statMedian = false, statFrac = false;
  bool statAll = false;    // these five
  bool allRanks = false;   // -statRankAll
  std::vector<int> ranks;  // -statRank<n>
  bool closest = false;    // -closest
};

}  // namespace vortan::cellmorph
