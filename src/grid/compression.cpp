#include "grid/compression.h"

#include <array>

#include "common/files/run.h"
#include "grid/formats.h"

namespace vortan {
namespace {

constexpr int noCompression = 1;
constexpr int lzw = 5;
constexpr int deflate = 8;
constexpr int horizontalDifferences = 2;

struct Compression {
  int format;
  int method;
  int level;  // -1: the library's own
  int predictor;
  bool keepsLevel;
  bool keepsPredictor;
};
std::array compressions{
    Compression{GRID_FORMAT_NC, deflate, 1, 1, true, false},
    Compression{GRID_FORMAT_GPKG, lzw, 1, horizontalDifferences, false, true},
    Compression{GRID_FORMAT_TIF, deflate, -1, horizontalDifferences, true, true}};
bool unitsAreFeet = false;

const RunSettings ofRun(compressions, unitsAreFeet);

// nullptr for a format that keeps no such setting.
Compression* find(int format, std::string_view routine) {
  if (format == GRID_FORMAT_UNKNOWN) shouldNotBeHere(routine);
  for (Compression& compression : compressions) {
    if (compression.format == format) return &compression;
  }
  return nullptr;
}

}  // namespace

bool& gridUnitsAreFeet() { return unitsAreFeet; }

void gridSetCompressionMethod(int method, int format) {
  Compression* kept = find(format, "gridSetCompressionMethod");
  if (kept && (method == noCompression || method == lzw || method == deflate))
    kept->method = method;
}

void gridSetCompressionLevel(int level, int format) {
  Compression* kept = find(format, "gridSetCompressionLevel");
  if (kept && kept->keepsLevel && level >= -1 && level <= 9) kept->level = level;
}

void gridSetPredictor(int predictor, int format) {
  Compression* kept = find(format, "gridSetPredictor");
  if (kept && kept->keepsPredictor) kept->predictor = predictor;
}

int gridGetCompressionMethod(int format) {
  const Compression* kept = find(format, "gridGetCompressionMethod");
  return kept ? kept->method : noCompression;
}

std::string_view gridGetCompressionName(int format) {
  const int method = gridGetCompressionMethod(format);
  return method == deflate ? "DEFLATE" : method == lzw ? "LZW" : "NONE";
}

int gridGetCompressionLevel(int format) {
  const Compression* kept = find(format, "gridGetCompressionLevel");
  if (!kept) return 0;
  if (kept->method == deflate && kept->keepsLevel) return kept->level;
  return kept->method == lzw && format != GRID_FORMAT_NC ? 1 : 0;
}

int gridGetPredictor(int format) {
  const Compression* kept = find(format, "gridGetPredictor");
  if (!kept || !kept->keepsPredictor) return 1;
  const bool used = kept->method == lzw || (kept->method == deflate && format == GRID_FORMAT_TIF);
  return used ? kept->predictor : 1;
}

std::string_view gridGetPredictorName(int format) {
  return gridGetPredictor(format) == horizontalDifferences ? "HORIZONTAL DIFFERENCING" : "NONE";
}

}  // namespace vortan
