#include "library/gis/mi.h"

#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/mi.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "library/files/save_date.h"
#include "library/gis/layer_checks.h"

namespace vortan {
namespace {

bool warn(std::string_view text) {
  msgWrite(1, text);
  ENTEX_PAUSE();
  return false;
}

// Reads up to the line with that first word.
bool find(int mif, std::string_view word, std::string_view& rest) {
  FileUnit& file = fileUnit(mif);
  file.rewind();
  for (std::string_view line; file.readLine(line);)
    if (mifLineStartsWith(line, word, &rest)) return true;
  return false;
}

// False: the files were exported anew and closed, and are to be opened again.
bool isSavedInTime(int& mif, int& mid, const MiLayerOptions& options) {
  const std::string name = fileUnit(mid).name();
  if (!options.checkSaveDate || pathExtension(name) != ".mid") return true;
  return ENTEX_CHECK_SAVE_DATE(name, pathStripExtension(name) + options.companionExtension,
                               options.saveDateIsError, entexRegistry().logUnit, mif, mid);
}

void checkCoordSys(int mif, const MiLayerOptions& options) {
  const std::string found = miFindCoordSysLine(mif);
  fileUnit(mif).rewind();
  if (!isSameCoordSys(found, options.projection, options.ignoreBounds))
    reportProjection(GisFormat::mif, options.projectionIsError, options.command, options.check);
}

}  // namespace

void miOpenLayer(std::string_view name, int& mif, int& mid, LayerMode mode,
                 const MiLayerOptions& options) {
  const bool isTable = mif == -1;
  do {
    const MifFiles files =
        isTable ? MifFiles{{}, OpenFile(mode == LayerMode::input ? "I " : "O ", name)}
                : openMifFiles(name, mode);
    mif = isTable ? -1 : files.mif.unit();
    mid = files.mid.unit();
    if (mode == LayerMode::output) return;
    if (mif > 0 && !options.projection.empty()) checkCoordSys(mif, options);
    if (pathExtension(fileUnit(mid).name()) == ".mid") miRecordWorkspaceLayer(name, options);
  } while (!isSavedInTime(mif, mid, options));
}

void miRecordWorkspaceLayer(std::string_view name, const MiLayerOptions& options) {
  if (options.workspaceUnit < 1 || options.workspace == nullptr) return;
  std::vector<std::string>& layers = *options.workspace;
  const std::string stem = pathStripExtension(strTrimRight(name));
  if (std::ranges::find(layers, stem) != layers.end()) return;
  if (layers.size() + 1 >= options.workspaceLimit) {
    constexpr std::string_view warning =
        "WARNING 0317 - Exceeded limit of input layers for MI workspace (.wor may not be complete)";
    announce(warning);
  }
  if (layers.size() >= options.workspaceLimit && !layers.empty()) layers.pop_back();
  layers.push_back(stem);
  fileUnit(options.workspaceUnit).writeLine(joined("Open Table \"", stem, "\""));
}

std::string miFindCoordSysLine(int mif) { return mifFindCoordSysLine(fileUnit(mif)); }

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
    mifWriteCoordSys(out, strTrim(coordSys));
    return miReadBounds(coordSys, bounds);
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
    miReadBounds(line, bounds);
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

void gisCheckNodeLimit(const GIS_OBJECT_TYPE& object, std::size_t limit, GisFormat format) {
  std::size_t requested = object.kind == GisKind::region ? gisVertexCount(object) : 0;
  if (gisIsLine(object.kind))
    for (std::size_t part = 0; part < object.partCount(); ++part)
      requested = std::max(requested, object.partEnd(part) - object.partBegin(part));
  if (requested <= limit) return;
  std::string counts = "             Requested";
  appendFixed(counts, static_cast<std::int64_t>(requested), 8);
  counts += "        Limit";
  appendFixed(counts, static_cast<std::int64_t>(limit), 8);
  failRun(joined("ERROR 0310 - Exceeded number of allowable nodes in a single ",
                 format == GisFormat::shapefile ? ".shp " : "", "polyline or region."),
          counts);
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
  windowsLatin1ToUtf8(object.text);
  gisCheckNodeLimit(object, limit);
  return !object.points.empty() && object.kind != GisKind::text;
}

void miWriteObject(int mif, const GIS_OBJECT_TYPE& object, std::string_view style1,
                   std::string_view style2) {
  std::string text;
  mifAppendObject(text, object);
  for (const std::string_view style : {style1, style2})
    if (!strIsBlank(style)) text.append(strTrimRight(style)) += '\n';
  fileUnit(mif).write(text);
}

}  // namespace vortan
