// Points with values as one string, with an arrow for each direction (conversions.h).
#include <vector>

#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/gis/projection.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stringlay/conversions.h"
#include "tools/stringlay/gis_input.h"
#include "tools/stringlay/string_writer.h"

namespace vortan::stringlay {
namespace {

struct Result {
  Point place;
  double value;
  double direction;  // in degrees, of vectors
};

bool hasDirections(const FeatureReader& points) {
  const std::vector<GisField>& fields = points.fields();
  return fields.size() > 1 && strContainsNoCase(fields[1].name, "Angle");
}

std::vector<Result> readResults(FeatureReader& points, bool areVectors) {
  printLine("\nSearching for Points...\n");
  std::vector<Result> results;
  forHeights(points, "P", [&](Point place, double value) {
    if (results.size() == mostPoints)
      failRun(joined("ERROR - Exceeded maximum number of points, please contact ", supportAddress));
    results.push_back({place, value, areVectors ? requiredNumber(points, 1) : 0});
  });
  points.checkFound();
  if (results.empty()) failRun("ERROR - No point has a height.");
  printLine("\nNumber of points read from gis file: ", strFromInt(std::ssize(results)));
  return results;
}

// Layers in degrees may lack a projection.
int decimalsOf(const std::vector<Result>& results, const GisProjection& projection) {
  std::vector<Point> places;
  for (const Result& result : results) places.push_back(result.place);
  return isGeographic(projection) ? 9 : decimalsForSteps(averageStep(places), 4);
}

void writePlaces(FileUnit& out, const std::vector<Result>& results, int decimals) {
  printLine("\nWriting coordinate data to .12da file...");
  out.write(resultMark.substr(1));  // behind a line end
  out.write("  data_3d {\n");
  writeRows(out, results.size(), [&](std::string& row, std::size_t i) {
    row += "    ";
    appendFixed(row, results[i].place.x, 20, decimals);
    appendFixed(row += ' ', results[i].place.y, 20, decimals);
    appendFixed(row += ' ', results[i].value, 10, 4);
  });
  out.write("  }\n");
  printLine("   Done.");
}

void writeArrows(FileUnit& out, const std::vector<Result>& results) {
  printLine("\nWriting symbol data for vector dataset to .12da file...");
  out.write("  symbol_data{\n");
  writeRows(out, results.size(), [&](std::string& text, std::size_t i) {
    text += R"(    properties {
      style     "ARROW 30 BEARING"
      colour    red
      size    )";
    appendFixed(text, results[i].value, 10, 4);
    text += "\n      rotation ";
    appendFixed(text, results[i].direction, 6, 2);
    text += "\n      offset    0\n      raise     0\n    }";
  });
  out.write("  }\n");
  printLine("   Done.");
}

}  // namespace

void convert_gis_results_to_12da(const std::string& points, std::string_view model,
                                 const std::string& output) {
  printLine("\nConverting results in gis format to .12da format...");
  FeatureReader layer(points);
  const bool areVectors = hasDirections(layer);
  if (areVectors) printLine("\nSecond field contains angle information, assuming vector data.\n");
  const std::vector<Result> results = readResults(layer, areVectors);

  StringWriter strings(output, model);
  FileUnit& out = strings.file();
  out.write("string super {\n");
  writePlaces(out, results, decimalsOf(results, layer.projection()));
  if (areVectors) writeArrows(out, results);
  out.write("}\n\n");
  strings.close();
}

}  // namespace vortan::stringlay
