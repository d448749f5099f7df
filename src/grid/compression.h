// What applies to all grids that are written: how they are compressed, kept for each format, and
// the unit of their coordinates.
#pragma once

#include <string_view>

namespace vortan {

// Methods: 1 none, 5 LZW, 8 Deflate. Predictors: 1 none, 2 horizontal differences. Formats that
// keep no such setting ignore it.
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
