#include "common/gis/layer.h"

#include <algorithm>
#include <array>
#include <filesystem>
#include <memory>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/backend.h"
#include "common/gis/formats.h"
#include "common/gis/record.h"
#include "common/gpkg/reference.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

struct LayerSlot {
  std::unique_ptr<LayerBackend> backend;
  GisFormat format = GisFormat::none;
  GisMode mode = GisMode::input;
  std::string name;
  GisHeader header;
  std::int64_t objects = 0;  // read since the beginning
  std::string line;          // the record that was read last
  RecordSplitter splitter;
};

constexpr int slotCount = 100;
std::array<LayerSlot, slotCount> slots;

LayerSlot& slotOf(int gisID, std::string_view routine) {
  if (gisID < 1) {
    printLine("Should not be here ", routine, "[gisID=0] - please contact ", supportAddress, ".");
    failRun();
  }
  if (gisID > slotCount || !slots[static_cast<std::size_t>(gisID - 1)].backend)
    shouldNotBeHere(routine);
  return slots[static_cast<std::size_t>(gisID - 1)];
}

void closeOpenLayers() {
  const auto isOpen = [](const LayerSlot& slot) { return slot.backend != nullptr; };
  if (std::ranges::any_of(slots, isOpen)) gisCloseAllLayers();
}

int freeSlot() {
  closeAtEndOfRun(OpenThings::layers, closeOpenLayers);
  for (int i = 0; i < slotCount; ++i)
    if (!slots[static_cast<std::size_t>(i)].backend) return i + 1;
  failRun(joined("ERROR 0251 - Cannot have more than ", strFromInt(slotCount),
                 " GIS layers open at once."));
}

// Every layer that the run has met, by its name without extension.
void trackLayer(std::string_view name, GisFormat format) {
  static std::vector<std::string> known;
  constexpr std::size_t limit = 999;
  std::error_code error;
  std::string key(name);
  if (format != GisFormat::geopackage) {
    const std::filesystem::path whole = std::filesystem::absolute(key, error);
    key = pathStripExtension(error ? key : whole.string());
  }
  if (strInList(key, known)) return;
  if (known.size() < limit) {
    known.push_back(std::move(key));
  } else {
    msgWrite(0,
             "WARNING 0317 - Exceeded limit of input GIS layers that can be tracked (layer "
             "referencing may not be complete).");
  }
}

std::string geometryLetters(std::string_view text) {
  std::string letters;
  for (const char letter : strUpper(strRemoveBlanks(text))) {
    if (std::string_view("PLR").find(letter) == std::string_view::npos)
      shouldNotBeHere("gisOpenLayer");
    if (letters.find(letter) == std::string::npos) letters += letter;
  }
  return letters;
}

// A first column of that name is the sign of a layer that was exported from a GeoPackage together
// with its key.
void checkFirstField(const LayerSlot& slot) {
  if (slot.format == GisFormat::geopackage || slot.header.fields.empty()) return;
  const std::string& name = slot.header.fields.front().name;
  if (!strEqualNoCase(name, "FID")) return;
  const std::string text = joined(" 0248 - encountered \"", name,
                                  "\" as first field name - typically this should only be present "
                                  "in GPKG layers");
  if (!gisSettings().fidIsError) {
    msgWrite(1, "WARNING" + text);
    return;
  }
  failRun("ERROR" + text,
          "Use \"GPKG Conversion Check == WARNING\" to change message to a WARNING.");
}

bool isIgnored(GisKind kind, int checkLevel) {
  switch (kind) {
    case GisKind::rectangle:
    case GisKind::roundedRectangle:
    case GisKind::ellipse:
    case GisKind::arc:
      return true;
    case GisKind::text:
    case GisKind::none:
      return checkLevel > 1;
    default:
      return false;
  }
}

void checkObject(const LayerSlot& slot, const GIS_OBJECT_TYPE& object) {
  const GisSettings& settings = gisSettings();
  std::string warning;
  if (isIgnored(object.kind, settings.objectCheckLevel)) {
    const std::string text =
        joined(" 0323 - Ignored object ", gisKindName(object.kind), " in GIS layer.");
    if (settings.ignoredObjectIsError) failRun("ERROR" + text);
    warning = "WARNING" + text;
  } else if (object.points.empty() && object.kind != GisKind::none) {
    warning = joined("WARNING 0324 - Object ", gisKindName(object.kind), " (object number ",
                     strFromInt(slot.objects), ") in GIS layer ", slot.name,
                     " has no geometry (NULL/empty).");
  }
  if (!warning.empty() && settings.logUnit > 0) msgWrite(1, warning);
}

void closeSlot(int gisID) {
  LayerSlot& slot = slots[static_cast<std::size_t>(gisID - 1)];
  gisEcho("");
  gisEcho(joined("Closing GIS Layer ", strFromInt(gisID), " [", pathNativeSeparators(slot.name),
                 "]..."));
  // Free first: a close that fails ends the run, which closes the layers that are still open.
  const std::unique_ptr<LayerBackend> backend = std::move(slot.backend);
  slot = {};
  backend->close();
}

}  // namespace

void gisEcho(std::string_view line) {
  printLine(line);
  if (gisSettings().logUnit > 0) fileUnit(gisSettings().logUnit).writeLine(line);
}

GisSettings& gisSettings() {
  static GisSettings settings;
  return settings;
}

int gisOpenLayer(std::string_view fileName, GisMode mode, std::string_view letters,
                 bool acceptTables) {
  std::string name(strTrim(fileName));
  gpkgApplyDefaultDatabase(name, gisSettings().spatialDatabase);
  gisEcho("Opening GIS Layer: " + pathNativeSeparators(name));
  const int gisID = freeSlot();
  gisEcho("GIS Layer assigned ID of " + strFromInt(gisID));
  const GisFormat format = gisFormatFromFileName(name, acceptTables);
  trackLayer(name, format);
  const LayerOpener open = layerOpener(format);
  if (open == nullptr) shouldNotBeHere("gisOpenLayer");
  std::unique_ptr<LayerBackend> backend =
      open({name, mode, geometryLetters(letters), acceptTables});
  if (!backend) return 0;
  slots[static_cast<std::size_t>(gisID - 1)] = {std::move(backend),
                                                format == GisFormat::csv ? GisFormat::mif : format,
                                                mode,
                                                name,
                                                {},
                                                0,
                                                {},
                                                {}};
  return gisID;
}

void gisCloseLayer(int& gisID) {
  if (gisID < 1) {
    gisEcho(joined("SOFTWARE CHECK - Trying to close a GIS Layer that's not open.  Please contact ",
                   supportAddress, "."));
    return;
  }
  slotOf(gisID, "gisCloseLayer");
  const int closed = gisID;
  gisID = 0;
  closeSlot(closed);
}

void gisFlushLayer(int gisID) { slotOf(gisID, "gisFlushLayer").backend->flush(); }

bool gisCloseAllLayers() {
  gisEcho("");
  gisEcho("Closing any unclosed GIS layers...");
  bool anyClosed = false;
  for (int gisID = 1; gisID <= slotCount; ++gisID) {
    if (!slots[static_cast<std::size_t>(gisID - 1)].backend) continue;
    closeSlot(gisID);
    anyClosed = true;
  }
  gisEcho("");
  return anyClosed;
}

LayerBackend* gisBackend(int gisID) {
  return gisID >= 1 && gisID <= slotCount ? slots[static_cast<std::size_t>(gisID - 1)].backend.get()
                                          : nullptr;
}

GisFormat gisLayerFormat(int gisID) {
  return gisBackend(gisID) ? slots[static_cast<std::size_t>(gisID - 1)].format : GisFormat::none;
}

const std::string& gisLayerName(int gisID) { return slotOf(gisID, "gisLayerName").name; }

const GisHeader& gisReadHeader(int gisID) {
  LayerSlot& slot = slotOf(gisID, "gisReadHeader");
  slot.header = {};
  slot.backend->readHeader(slot.header);
  checkFirstField(slot);
  return slot.header;
}

const GisHeader& gisMeasure(int gisID) {
  LayerSlot& slot = slotOf(gisID, "gisMeasure");
  slot.backend->measure(slot.header);
  return slot.header;
}

int gisNumberAttributes(int gisID) {
  return static_cast<int>(slotOf(gisID, "gisNumberAttributes").header.fields.size());
}

std::int64_t gisNumberRecords(int gisID) {
  return slotOf(gisID, "gisNumberRecords").backend->recordCount();
}

std::string gisColNameByIndex(int gisID, int index) {
  const std::vector<GisField>& fields = slotOf(gisID, "gisColNameByIndex").header.fields;
  if (index < 1 || static_cast<std::size_t>(index) > fields.size()) {
    printLine("Should not be here gisColNameByIndex[col_ind.gt.ncha] - please contact ",
              supportAddress, ".");
    failRun();
  }
  return fields[static_cast<std::size_t>(index - 1)].name;
}

void gisGotoBeginningOfData(int gisID) {
  LayerSlot& slot = slotOf(gisID, "gisGotoBeginningOfData");
  printLine("");
  printLine("Rewinding GIS Layer ", strFromInt(gisID), "...");
  slot.backend->rewind();
  slot.objects = 0;
}

bool gisObjectType(int gisID, GIS_OBJECT_TYPE& object) {
  LayerSlot& slot = slotOf(gisID, "gisObjectType");
  gisInitialiseObject(object);
  ++slot.objects;
  return slot.backend->nextObject(object);
}

bool gisNextObject(int gisID, GIS_OBJECT_TYPE& object, GisRecord& record) {
  LayerSlot& slot = slotOf(gisID, "gisNextObject");
  if (!gisObjectType(gisID, object) || !gisReadRecord(gisID, slot.line)) return false;
  const std::size_t fields = slot.header.fields.size();
  record.clear();
  for (const auto& [text, quoted] :
       slot.splitter.split(slot.line, fields > 0 ? fields : recordValueCount(slot.line)))
    record.add(text.empty() && !quoted ? GisValue() : GisValue(text));
  if (gisSettings().objectCheckLevel > 0) checkObject(slot, object);
  return true;
}

void gisReadObject(int gisID, const GIS_OBJECT_TYPE& object, std::size_t limit) {
  const LayerSlot& slot = slotOf(gisID, "gisReadObject");
  gisCheckNodeLimit(object, limit, slot.format);
  if (gisSettings().objectCheckLevel > 0) checkObject(slot, object);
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

bool gisReadRecord(int gisID, std::string& line) {
  LayerSlot& slot = slotOf(gisID, "gisReadRecord");
  line.clear();
  if (!slot.backend->readRecord(line)) return false;
  // Texts of tables may hold line ends and zero bytes, which would cut the record elsewhere.
  for (const char end : {'\n', '\r', '\0'})
    for (std::size_t i = line.find(end); i != std::string::npos; i = line.find(end, i + 1))
      line[i] = ' ';
  return true;
}

bool gisEndOfData(int gisID) { return slotOf(gisID, "gisEndOfData").backend->atEnd(); }

void gisWriteHeader(int gisID, const GisHeader& header) {
  LayerSlot& slot = slotOf(gisID, "gisWriteHeader");
  slot.header = header;
  if (slot.header.projection.empty()) slot.header.projection = gisSettings().output;
  slot.backend->writeHeader(slot.header);
}

void gisWriteObject(int gisID, const GIS_OBJECT_TYPE& object) {
  LayerSlot& slot = slotOf(gisID, "gisWriteObject");
  for (std::size_t part = 0; part < object.partStarts.size(); ++part)
    if (object.partBegin(part) >= object.partEnd(part))
      shouldNotBeHere("gisO_%ir(i) <= gisO_%ir(i-1)");
  slot.backend->writeObject(object);
}

void gisWriteObject(int gisID, const GIS_OBJECT_TYPE& object, const GisRecord& record) {
  LayerSlot& slot = slotOf(gisID, "gisWriteObject");
  slot.line.clear();
  for (std::size_t i = 0; i < slot.header.fields.size(); ++i) {
    const GisFieldType type = slot.header.fields[i].type;
    if (i > 0) slot.line += ',';
    if (record[i].isNone()) continue;
    if (type == GisFieldType::character || type == GisFieldType::logical)
      appendQuoted(slot.line, record[i].text());
    else
      record[i].appendTo(slot.line);
  }
  gisWriteObject(gisID, object);
  gisWriteRecord(gisID, object, slot.line);
}

void gisWriteRecord(int gisID, const GIS_OBJECT_TYPE& object, std::string_view line) {
  slotOf(gisID, "gisWriteRecord").backend->writeRecord(object.kind, strTrimRight(line));
}

void gisSetStyle(int gisID, std::string_view line1, std::string_view line2) {
  slotOf(gisID, "gisSetStyle").backend->setStyle(line1, line2);
}

}  // namespace vortan
