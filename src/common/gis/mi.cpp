#include "common/gis/mi.h"

#include <algorithm>

#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/text_files.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

void checkProjection(int mif, const MiLayerOptions& options) {
  std::string expected = options.projection;
  std::string found = mifNormaliseText(miFindCoordSysLine(mif));
  fileUnit(mif).rewind();
  if (options.ignoreBounds) {
    found = mifStripBounds(found);
    expected = mifStripBounds(expected);
  }
  if (found != expected)
    reportProjection(".mif file", options.command, options.projectionIsError, options.check);
}

void openPair(std::string_view name, int& mif, int& mid, GisMode mode,
              const MiLayerOptions& options) {
  const std::string_view code = mode == GisMode::input ? "I " : "O ";
  if (mif == -1) {
    ENTEX_OPEN_FREE_UNIT(mid, code, name);
    return;
  }
  const std::string extension = pathExtension(name);
  const bool isNamed = extension == ".mif" || extension == ".mid";
  std::string stem = isNamed ? pathStripExtension(name) : std::string(name);
  if (mode == GisMode::output) stem = pathStripExtension(claimOutputName(stem + ".mif"));
  const bool isAsTyped = mode == GisMode::input && extension == ".mif";
  ENTEX_OPEN_FREE_UNIT(mif, code, isAsTyped ? std::string(name) : stem + ".mif");
  if (mode == GisMode::input) {
    stem = pathStripExtension(fileUnit(mif).name());  // the user may have named another
    if (!options.projection.empty()) checkProjection(mif, options);
  }
  ENTEX_OPEN_FREE_UNIT(mid, code, stem + ".mid");
}

// False: the files were exported anew and closed, and are to be opened again.
bool isSavedInTime(int& mif, int& mid, const MiLayerOptions& options) {
  const std::string name = fileUnit(mid).name();
  if (!options.checkSaveDate || pathExtension(name) != ".mid") return true;
  return ENTEX_CHECK_SAVE_DATE(name, pathStripExtension(name) + options.companionExtension,
                               options.saveDateIsError, options.logUnit, mif, mid);
}

bool warn(std::string_view text) {
  msgWrite(1, text);
  ENTEX_PAUSE();
  return false;
}

void warnOfMissingHeader(std::string_view name, std::string_view routine) {
  warnAndPause(
      joined("WARNING 0307 - No MI Projection or mif header file ", strTrim(name), " found."),
      joined("          Non-Earth Coordinates will be used.  [", routine, "]"));
}

// "... Bounds (0, 0) (100, 200)"
void readBounds(std::string_view coordSys, Box& bounds) {
  constexpr std::string_view word = "Bounds (";
  const std::size_t at = coordSys.find(word);
  if (at == coordSys.npos) return;
  std::string corners(coordSys.substr(at + word.size()));
  std::ranges::replace_if(
      corners, [](char c) { return c == '(' || c == ')'; }, ' ');
  if (!readFree(corners, bounds.minX, bounds.minY, bounds.maxX, bounds.maxY))
    failRun("ERROR 0311 - Could not read XY Bounds in MI Projection Line.", coordSys);
}

// Reads up to the line with that first word.
bool find(int mif, std::string_view word, std::string_view& rest) {
  FileUnit& file = fileUnit(mif);
  file.rewind();
  for (std::string_view line; file.readLine(line);)
    if (mifLineStartsWith(line, word, &rest)) return true;
  return false;
}

}  // namespace

void miOpenLayer(std::string_view name, int& mif, int& mid, GisMode mode,
                 const MiLayerOptions& options) {
  name = strTrimRight(name);
  const int wanted = mif;
  do {
    mif = wanted;
    openPair(name, mif, mid, mode, options);
    if (mode == GisMode::output) return;
    if (pathExtension(fileUnit(mid).name()) == ".mid") miRecordWorkspaceLayer(name, options);
  } while (!isSavedInTime(mif, mid, options));
}

void miRecordWorkspaceLayer(std::string_view name, const MiLayerOptions& options) {
  if (options.workspaceUnit < 1 || options.workspace == nullptr) return;
  std::vector<std::string>& layers = *options.workspace;
  const std::string stem = pathStripExtension(name);
  if (std::ranges::find(layers, stem) != layers.end()) return;
  if (layers.size() + 1 >= options.workspaceLimit) {
    constexpr std::string_view warning =
        "WARNING 0317 - Exceeded limit of input layers for MI workspace (.wor may not be complete)";
    printLine(warning);
    if (options.logUnit > 0) fileUnit(options.logUnit).writeLine(warning);
  }
  if (layers.size() >= options.workspaceLimit && !layers.empty()) layers.pop_back();
  layers.push_back(stem);
  fileUnit(options.workspaceUnit).writeLine(joined("Open Table \"", stem, "\""));
}

std::string miFindCoordSysLine(int mif) { return mifFindCoordSysLine(fileUnit(mif)); }

std::string miReadCoordSysLine(std::string_view fileName) {
  const std::string name = findInputFile(fileName);
  if (name.empty()) {
    printLine();
    warnOfMissingHeader(fileName, "miReadCoordSysLine");
    return std::string(nonEarthCoordSys);
  }
  InputText file(name);
  const std::string line = mifFindCoordSysLine(*file);
  file.close();
  return line.empty() ? std::string(nonEarthCoordSys) : line;
}

bool miFindData(int mif) {
  std::string_view rest;
  return find(mif, "DATA", rest) ||
         warn("WARNING 0313 - Problems finding start of data in .mif file");
}

bool miReadColumnCount(int mif, int& count) {
  std::string_view rest;
  if (!find(mif, "COLUMNS", rest))
    return warn("WARNING 0315 - Problems finding start of attribute definitions in .mif file");
  return strReadInt(rest, count) ||
         warn("WARNING 0314 - Problems reading number of attributes in .mif file");
}

bool miReadAttributeDefinition(int mif, GisField& definition) {
  std::string_view line;
  if (!fileUnit(mif).readLine(line))
    return warn("WARNING 0316 - Problems reading attribute definition in .mif file");
  definition = mifAttributeDefinition(line);
  return true;
}

void miCopyHeader(int source, int target) {
  printLine("Copying header info from file unit ", strFromInt(source), " to ", strFromInt(target),
            "...");
  FileUnit& from = fileUnit(source);
  from.rewind();
  for (std::string_view line; from.readLine(line);) {
    if (mifLineStartsWith(line, "COLUMNS", nullptr)) return;
    fileUnit(target).writeLine(strTrim(line));
  }
}

void miWriteMifHeader(int mif, std::string_view coordSys, std::string_view headerFile,
                      Box& bounds) {
  FileUnit& out = fileUnit(mif);
  if (!strIsBlank(coordSys)) {
    mifWriteCoordSys(out, coordSys);
    return readBounds(coordSys, bounds);
  }
  const std::string name = findInputFile(headerFile);
  if (name.empty()) {
    warnOfMissingHeader(headerFile, "miWriteMifHeader");
    return mifWriteCoordSys(out, nonEarthCoordSysOf(bounds));
  }
  InputText header(name);
  for (std::string_view line;
       header->readLine(line) && !mifLineStartsWith(line, "COLUMNS", nullptr);) {
    out.writeLine(strTrimRight(line));
    readBounds(line, bounds);
  }
  header.close();
}

bool miObjectType(std::string_view line, std::string& rest, GIS_OBJECT_TYPE& object) {
  gisInitialiseObject(object);
  std::string_view found = line;
  const bool isObject = mifObjectType(line, object.kind, found);
  rest = found;
  return isObject;
}

bool miReadObject(int mif, std::string_view rest, GIS_OBJECT_TYPE& object, std::size_t limit) {
  if (!mifReadObject(fileUnit(mif), rest, object)) {
    if (!object.points.empty()) {
      messageRecord().x = object.points[0].x;
      messageRecord().y = object.points[0].y;
    }
    msgWrite(1,
             "WARNING 0318 - Insufficient points for Region object in mif file.  Region ignored.");
    return false;
  }
  gisCheckNodeLimit(object, limit);
  return !object.points.empty() && object.kind != GisKind::text;
}

void miWriteObject(int mif, const GIS_OBJECT_TYPE& object, std::string_view style1,
                   std::string_view style2) {
  std::string text;
  mifAppendObject(text, object, false);
  for (const std::string_view style : {style1, style2})
    if (!strIsBlank(style)) text.append(strTrimRight(style)) += '\n';
  fileUnit(mif).write(text);
}

}  // namespace vortan
