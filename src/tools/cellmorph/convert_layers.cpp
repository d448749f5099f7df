// -conv-gis: copies GIS layers into another format, with every object, attribute and the
// projection.
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/gis/formats.h"
#include "common/gis/layer.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/times.h"

namespace vortan::cellmorph {
namespace {

// Where an input goes; without an extension when no format was named.
std::string outputOf(const std::string& input, const Settings& settings) {
  const std::string& given = settings.outputName;
  if (!settings.gpkg || !pathExtension(given).empty()) return given;
  return (given.empty() ? pathStripExtension(input) : given) + ".gpkg";
}

struct Feature {
  GIS_OBJECT_TYPE object;
  GisRecord record;
};

int openInput(const std::string& name, GisHeader& header) {
  const Stopwatch time(runTimes().reading);
  const int layer = gisOpenLayer(name, GisMode::input);
  gisReadHeader(layer);
  header = gisMeasure(layer);
  return layer;
}

int openOutput(const std::string& name, const GisHeader& header) {
  const Stopwatch time(runTimes().writing);
  const int layer =
      gisOpenLayer(name, GisMode::output, header.letters.empty() ? "P" : header.letters);
  gisWriteHeader(layer, header);
  return layer;
}

bool readFeature(int layer, Feature& feature) {
  const Stopwatch time(runTimes().reading);
  return gisNextObject(layer, feature.object, feature.record);
}

void writeFeature(int layer, const Feature& feature) {
  const Stopwatch time(runTimes().writing);
  gisWriteObject(layer, feature.object, feature.record);
}

void closeLayer(int& layer, double& total) {
  const Stopwatch time(total);
  gisCloseLayer(layer);
}

void convertLayer(const std::string& inputName, const std::string& outputName) {
  GisHeader header;
  int input = openInput(inputName, header);
  header.exactCoordinates = true;
  // Most formats need an attribute: the objects are numbered.
  const bool isNumbered = header.fields.empty();
  if (isNumbered) header.fields = {{"ID", GisFieldType::integer}};
  int output = openOutput(outputName, header);

  Feature feature;
  for (std::int64_t number = 1; readFeature(input, feature); ++number) {
    if (isNumbered) feature.record = {number};
    writeFeature(output, feature);
  }
  closeLayer(input, runTimes().reading);
  closeLayer(output, runTimes().writing);
}

}  // namespace

void convertLayers(const Settings& settings) {
  printLine("\nConverting gis formats.");
  if (settings.inputFiles.size() > 1 && !settings.outputName.empty())
    failRun("ERROR - Cannot use \"-out\" option when converting multiple gis files.");
  for (const std::string& input : settings.inputFiles) {
    const std::string output = outputOf(input, settings);
    if (gisLayerReference(output).layer.empty() && pathExtension(output).empty()) {
      printLine(
          "\nERROR - a format must be specified with \"-conv-gis\" function (e.g. To convert to "
          "GPKG use \"-conv-gis -gpkg)\"");
      failRun();
    }
    convertLayer(input, output);
  }
}

}  // namespace vortan::cellmorph
