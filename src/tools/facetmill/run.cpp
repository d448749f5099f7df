// facetmill's main routine.
#include "common/files/run.h"

#include <algorithm>

#include "common/files/open_file.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/gis/mi.h"
#include "common/gis/projection.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/facetmill/tin.h"
#include "tools/facetmill/usage.h"

namespace vortan::facetmill {
namespace {

struct OutputFormat {
  bool FACETMILL_RUN::*isWanted;
  std::string_view extension;
  void (*write)(FileUnit& out, const TIN_MODEL& tin, const FACETMILL_RUN& run);
  void (*prepare)(TIN_MODEL& tin) = [](TIN_MODEL&) {};
};
constexpr OutputFormat outputFormats[] = {
    {&FACETMILL_RUN::toSms, ".tin", sms_tin_write},
    {&FACETMILL_RUN::to12d, ".12da", d12_tin_write},
    {&FACETMILL_RUN::toTri, ".tri", tri_write, tri_reorder_points}};

// The options have made sure that there is one.
const OutputFormat& formatOf(const FACETMILL_RUN& run) {
  return *std::ranges::find_if(outputFormats,
                               [&](const OutputFormat& format) { return run.*format.isWanted; });
}

std::string readCoordSysLine(const std::string& inputName) {
  printLine("\nLooking for Header.mif file...");
  std::string name = findInputFile("Header.mif");
  if (name.empty()) name = findInputFile(pathFolder(inputName) + "Header.mif");
  const std::string line = miReadCoordSysLine(name.empty() ? "Header.mif" : name);
  printLine("\nCoordsys line: ", line);
  return line;
}

// Without a projection a template gives only its units: the bounds are those of the points.
std::string withBoundsOf(const TIN_MODEL& tin, const std::string& coordSys) {
  if (!strContainsNoCase(coordSys, "NonEarth")) return coordSys;
  const std::string other = nonEarthCoordSysOf(tin.extent());
  const auto bounds = [](std::string_view line) {
    return std::min(strUpper(line).find("BOUNDS"), line.size());
  };
  return joined(strTrim(coordSys.substr(0, bounds(coordSys))), " ", other.substr(bounds(other)));
}

TIN_MODEL readTin(const std::string& name) {
  const std::string extension = pathExtension(name);
  if (extension != ".tin" && extension != ".12da") failRun("ERROR - Invalid input file extension.");
  InputText file(name);
  TIN_MODEL tin = extension == ".tin" ? sms_tin_read(*file) : d12_tin_read(*file);
  file.close();
  checkTin(tin);
  return tin;
}

}  // namespace

void run(const Arguments& arguments) {
  printLine("\nExecutable: ", programPath());
  printLine("\nfacetmill Build: ", versionText, "\n");
  if (arguments.empty()) {
    print(usageText);
    finishRun(false);
  }
  FACETMILL_RUN run = facetmill_parse_arguments(arguments);
  if (!run.inputName.empty()) run.inputName = settleInput(run.inputName);
  const OutputFormat& format = formatOf(run);
  const std::string outputName = joined(run.inputName, format.extension);
  printLine("\nInput File: ", run.inputName);
  printLine("\nOutput File: ", outputName);
  if (run.toTri || run.withMif) run.coordSysLine = readCoordSysLine(run.inputName);

  TIN_MODEL tin = readTin(run.inputName);
  format.prepare(tin);
  run.coordSysLine = withBoundsOf(tin, run.coordSysLine);
  OutputSet outputs;  // the layers belong to the surface: all replace older ones, or none does
  OutputText out(outputName);
  format.write(*out, tin, run);
  out.close();
  if (run.withMif) tin_mif_write(tin, run);
  outputs.takeNames();
  finishRun(run.batchMode, "\nFinished.");
}

}  // namespace vortan::facetmill
