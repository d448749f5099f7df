// What applies to all grids that are written: how they are compressed, kept for each format, and
// the unit of their coordinates.
#pragma once

#include <string_view>

namespace vortan {

// Methods: 1 none, 5 LZW, 8 Deflate. Levels: 0 to 9, -1 for the usual one. Others are ignored, and
// so is what a format doesn't keep. Predictors: 1 none, 2 horizontal differences.
void gridSetCompressionMethod(int method, int format);
void gridSetCompressionLevel(int level, int format);
void gridSetPredictor(int predictor, int format);

// What applies to the next grid: a level or predictor only with a method that uses it.
int gridGetCompressionMethod(int format);
std::string_view gridGetCompressionName(int format);
int gridGetCompressionLevel(int format);
int gridGetPredictor(int format);
std::string_view gridGetPredictorName(int format);

// Feet in place of metres, where a format names the unit and the projection doesn't.
bool& gridUnitsAreFeet();

}  // namespace vortan
