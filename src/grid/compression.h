// How grids are compressed when they are written, kept for each format.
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

}  // namespace vortan
