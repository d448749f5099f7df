// -conv-gis: copies GIS layers into another format, with every object, attribute and the
// projection.
#include "common/files/paths.h"
#include "common/gis/exits.h"
#include "common/gis/layer.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/operations.h"

namespace vortan::cellmorph {
namespace {

// Where an input goes without -out; "" when only -out could say it.
std::string outputBeside(const std::string& input, const Settings& settings) {
  return settings.gpkg ? pathStripExtension(input) + ".gpkg" : "";
}

void convertLayer(const std::string& inputName, const std::string& outputName) {
  int input = gisOpenLayer(inputName, GisMode::input);
  gisReadHeader(input);
  GisHeader header = gisMeasure(input);
  header.exactCoordinates = true;
  // Most formats need an attribute: the objects are numbered.
  const bool isNumbered = header.fields.empty();
  if (isNumbered) header.fields = {{"ID", GisFieldType::integer}};

  int output =
      gisOpenLayer(outputName, GisMode::output, header.letters.empty() ? "P" : header.letters);
  gisWriteHeader(output, header);
  GIS_OBJECT_TYPE object;
  std::string record;
  for (std::int64_t number = 1; gisObjectType(input, object); ++number) {
    if (!gisReadRecord(input, record)) {
      printLine("ERROR - Reading attribute record");
      gisExits();
    }
    gisReadObject(input, object);
    gisWriteObject(output, object);
    gisWriteRecord(output, object, isNumbered ? strFromInt(number) : record);
  }
  gisCloseLayer(input);
  gisCloseLayer(output);
}

}  // namespace

void convertLayers(const Settings& settings) {
  printLine("\nConverting gis formats.");
  if (settings.inputFiles.size() > 1 && !settings.outputName.empty())
    printLine("\nERROR - Cannot use \"-out\" option when converting multiple gis files.");
  for (const std::string& input : settings.inputFiles) {
    const std::string output =
        settings.outputName.empty() ? outputBeside(input, settings) : settings.outputName;
    if (output.empty() || pathExtension(output).empty()) {
      printLine(
          "\nERROR - a format must be specified with \"-conv-gis\" function (e.g. To convert to "
          "GPKG use \"-conv-gis -gpkg)\"");
      gisExits();
    }
    convertLayer(input, output);
  }
}

}  // namespace vortan::cellmorph
