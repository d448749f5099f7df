// Every operation is one function in a file of its own. To add one: write it, declare it here and
// name it in the table in operations.cpp.
#pragma once

#include <string>
#include <vector>

#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

void breaklineElevations(const Settings& settings);
void calibrationPoints(const Settings& settings);
void channels(const Settings& settings);  // -egc
void classify(const Settings& settings);
void convertGrids(const Settings& settings);
void convertLayers(const Settings& settings);  // -conv-gis
void countWetCells(const Settings& settings);  // -count
void crossSections(const Settings& settings);  // -xs
void cutOff(const Settings& settings);
void damages(const Settings& settings);
void difference(const Settings& settings);
void extremes(const Settings& settings);     // -max and -min
void floodExtent(const Settings& settings);  // -fe
void fuzzyMap(const Settings& settings);
void gridPoints(const Settings& settings);  // -xyz
void histogram(const Settings& settings);
void linesToPolygons(const Settings& settings);
void longProfiles(const Settings& settings);
void multiply(const Settings& settings);
void nodalAreas(const Settings& settings);
void rainfall(const Settings& settings);  // -rf
void remap(const Settings& settings);
void resize(const Settings& settings);
void statistics(const Settings& settings);
void transform(const Settings& settings);
void trim(const Settings& settings);

// What their grids are called without -out, where that takes more than a suffix.
std::string convertedName(const Settings& settings, const std::vector<DataName>& inputs);
std::string cutOffName(const Settings& settings, const std::vector<DataName>& inputs);
std::string differenceName(const Settings& settings, const std::vector<DataName>& inputs);
std::string productName(const Settings& settings, const std::vector<DataName>& inputs);
std::string resizedName(const Settings& settings, const std::vector<DataName>& inputs);

// Finds the files of the operation that was asked for and runs it.
void runOperation(Settings settings);

}  // namespace vortan::cellmorph
