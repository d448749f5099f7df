/*
 * Keeps the table of open GIS layers and puts one set of calls over all formats. gisOpenLayer
 * finds the format from the file name, has the list of formats open a LayerInput or LayerOutput,
 * and stores it in a free slot; the handle is the index of that slot plus one. Later calls find
 * the slot by its handle and pass the work on to the stored object, adding checks, object counts
 * and messages. The header is read or written before the objects, and it stays in the slot for the
 * checks and for the listener that hears of closed layers.
 */
#include "common/gis/layer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "common/files/output_databases.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/run.h"
#include "common/gis/backend.h"
#include "common/gis/formats.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"

namespace vortan {
namespace {

// One entry of the table. It is free while it has neither an input nor an output, and an open
// layer has just one of them.
struct LayerSlot {
  std::unique_ptr<LayerInput> input;  // or:
  std::unique_ptr<LayerOutput> output;
  GisFormat format = GisFormat::none;
  std::string name;
  std::string letters;
  GisHeader header;
  std::int64_t objects = 0;  // read since the beginning, or written
  bool hasObjects = false;   // one was read or written

  bool isOpen() const { return input || output; }
};

constexpr int slotCount = 100;
std::array<LayerSlot, slotCount> slots;
GisLayerListener layerListener = nullptr;
std::set<std::string> columnsWithLosses;  // that were reported, of the newest output

bool isHandle(int gisID) { return gisID >= 1 && gisID <= slotCount; }

// Finds the slot of an open layer. Any other handle ends the run, 0 with a message of its own, so
// callers needn't test the result. Whether it is an input or an output is left to inputOf and
// outputOf.
LayerSlot& slotOf(int gisID, std::string_view routine) {
  if (gisID < 1) {
    printLine("Should not be here ", routine, "[gisID=0] - please contact ", supportAddress, ".");
    failRun();
  }
  if (!isHandle(gisID) || !slots[static_cast<std::size_t>(gisID - 1)].isOpen())
    shouldNotBeHere(routine);
  return slots[static_cast<std::size_t>(gisID - 1)];
}

LayerInput& inputOf(const LayerSlot& slot) {
  if (!slot.input) shouldNotBeHere("an output is read");
  return *slot.input;
}

LayerOutput& outputOf(const LayerSlot& slot) {
  if (!slot.output) shouldNotBeHere("an input is written");
  return *slot.output;
}

void closeOpenLayers() {
  // The test keeps the announcements of gisCloseAllLayers out of runs that have nothing left to
  // close.
  if (std::ranges::any_of(slots, &LayerSlot::isOpen)) gisCloseAllLayers();
}

// Gives the lowest free number: with 1 and 3 open it is 2. The slot isn't reserved by this; it
// counts as free until gisOpenLayer fills it, so no other layer may be opened in between.
int freeSlot() {
  closeAtEndOfRun(OpenThings::layers, closeOpenLayers);
  for (int i = 0; i < slotCount; ++i)
    if (!slots[static_cast<std::size_t>(i)].isOpen()) return i + 1;
  failRun(joined("ERROR 0251 - Cannot have more than ", strFromInt(slotCount),
                 " GIS layers open at once."));
}

// Brings the letters into one form, in the order given and without repeats: "l p l" becomes "LP".
// Any letter but P, L and R ends the run.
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
// with its key. Alone it was made up for a layer without attributes.
void checkFirstField(const LayerSlot& slot) {
  if (slot.format == GisFormat::geopackage || slot.header.fields.size() < 2) return;
  const std::string& name = slot.header.fields.front().name;
  if (!strEqualNoCase(name, "FID")) return;
  const std::string text = joined(" 0248 - encountered \"", name,
                                  "\" as first field name - typically this should only be present "
                                  "in GPKG layers");
  if (!gisSettings().fidIsError) {
    msgWrite(1, "WARNING" + text);
    return;
  }
  failRun("ERROR" + text, "Remove the column, or export the layer without it.");
}

// Ends the run when the layer has no place for such an object.
void checkPlace(const LayerSlot& slot, GisKind kind) {
  const char letter = gisLetter(kind);
  const bool isMif = slot.format == GisFormat::mif;  // one file holds them all
  const bool isShapefile = slot.format == GisFormat::shapefile;
  // An object without geometry needs no place, so it passes in every format. This has to come
  // before the test for a blank letter, which would refuse it.
  if (kind == GisKind::none) return;
  if (letter == ' ')
    gisFailUnwritable(isMif         ? "MIF"
                      : isShapefile ? "SHP"
                                    : "GPKG",
                      joined("object ", strFromInt(slot.objects), ": ", gisKindName(kind)));
  // A .mif file takes points, lines and regions whatever letters it was opened with. The other
  // formats take only those of the opening: a line in a shapefile opened with "P" ends the run.
  if (!isMif && slot.letters.find(letter) == std::string::npos)
    failRun(joined("ERROR 0439 - Writing ", isShapefile ? ".shp" : ".gpkg",
                   " file object coordinates."),
            joined("             The layer isn't open for ", gisKindName(kind), " objects."));
}

// What the format has no room for, in one line.
void reportLosses(const LayerSlot& slot) {
  const GisHeader& header = slot.header;
  std::vector<std::string_view> lost = header.lost;
  const bool isShapefile = slot.format == GisFormat::shapefile;
  // A GeoPackage loses only the type of pure times here, a shapefile that of a date with a time as
  // well. For a .mif file just the losses that the header already lists are reported.
  if (slot.format != GisFormat::mif) {
    if (header.hasWords) lost.emplace_back("the words of texts");
    if (std::ranges::any_of(header.fields, [&](const GisField& field) {
          return field.type == GisFieldType::time ||
                 (isShapefile && field.type == GisFieldType::dateTime);
        }))
      lost.emplace_back("columns of times (texts take their place)");
  }
  std::string list;
  for (const std::string_view thing : lost) list += joined(list.empty() ? "" : ", ", thing);
  if (!list.empty())
    msgWrite(1, joined("WARNING - ", slot.name, " is written without ", list, "."));
}

// False for what stands for no coordinate: NaN, infinity, 1e20.
bool isPlace(Point p) { return std::abs(p.x) < 1e15 && std::abs(p.y) < 1e15; }

void closeSlot(int gisID) {
  LayerSlot& slot = slots[static_cast<std::size_t>(gisID - 1)];
  announce("");
  announce(joined("Closing GIS Layer ", strFromInt(gisID), " [", pathNativeSeparators(slot.name),
                  "]..."));
  // Free first: a close that fails ends the run, which closes the layers that are still open.
  const LayerSlot closed = std::exchange(slot, {});
  if (closed.input) {
    closed.input->close();
  } else {
    OutputSet files;
    closed.output->close();
    files.takeNames();
    // The listener is told only of layers that are whole, so it hears nothing once the outputs are
    // given up.
    if (outputsAreGivenUp()) return;
  }
  // The slot is already free, so a layer that the listener opens may get this same number. What it
  // is told comes from `closed`, not from the slot.
  if (layerListener)
    layerListener({gisID, closed.name, closed.format,
                   closed.input ? LayerMode::input : LayerMode::output, closed.letters,
                   closed.header.projection, closed.hasObjects});
}

}  // namespace

void gisFailUnwritable(std::string_view format, std::string_view object) {
  failRun(joined("ERROR 0350 - Trying to write a ", format,
                 " object that is not yet supported.  Please contact ", supportAddress, "."),
          joined("             It is ", object, "."));
}

void gisReportLostText(std::string_view column, std::string_view text) {
  if (strIsBlank(text)) return;
  // The function owns copies of both texts, so it doesn't depend on the caller's views when it
  // runs. The set is touched only inside it, and a column that is already there gives no second
  // warning.
  inTurn([column = std::string(column), text = std::string(text)] {
    if (!columnsWithLosses.insert(column).second) return;
    msgWrite(1, joined("WARNING - Column ", column, " can't hold \"", text,
                       "\" and the like: they are left out."));
  });
}

GisSettings& gisSettings() {
  static GisSettings settings;
  // Made after the settings because it refers to them; statics go in reverse order, so the
  // settings also outlast it.
  static const RunSettings ofRun(settings);
  return settings;
}

// Nothing is stored in the table until the file is open, so a failure on the way leaves the slot
// free. The name may change twice: a bare name can become a layer of the spatial database, and an
// input can report the name that it really opened.
int gisOpenLayer(std::string_view fileName, LayerMode mode, std::string_view letters,
                 bool acceptTables) {
  std::string name = withSpatialDatabase(fileName);
  if (mode == LayerMode::output) {
    name = gpkgOutputDatabaseName(name);
    columnsWithLosses.clear();
  }
  announce("Opening GIS Layer: " + pathNativeSeparators(name));
  const int gisID = freeSlot();
  announce("GIS Layer assigned ID of " + strFromInt(gisID));
  const LayerRequest request{name, geometryLetters(letters), acceptTables};
  const GisFormat format = gisFormatFromFileName(request.name, acceptTables);
  const auto& [_, openInput, openOutput] = layerFormat(format);
  LayerSlot slot;
  if (mode == LayerMode::input)
    slot.input = openInput(request);
  else if (openOutput)
    slot.output = openOutput(request);
  else
    shouldNotBeHere("gisOpenLayer");
  // An input that gives no object isn't an error here: the caller gets 0 and the number stays
  // free.
  if (!slot.isOpen()) return 0;
  if (const std::string opened = slot.input ? slot.input->fileName() : ""; !opened.empty())
    name = opened;
  // From here on a .csv table counts as MIF, also for those who ask gisLayerFormat.
  slot.format = format == GisFormat::csv ? GisFormat::mif : format;
  slot.name = std::move(name);
  slot.letters = request.letters;
  slots[static_cast<std::size_t>(gisID - 1)] = std::move(slot);
  return gisID;
}

void gisCloseLayer(int& gisID) {
  if (gisID < 1) {
    announce(
        joined("SOFTWARE CHECK - Trying to close a GIS Layer that's not open.  Please contact ",
               supportAddress, "."));
    return;
  }
  slotOf(gisID, "gisCloseLayer");
  const int closed = gisID;
  // Cleared before the close, so the caller no longer holds a number that the next layer may get,
  // even when the close ends the run. A handle that isn't open has ended the run above.
  gisID = 0;
  closeSlot(closed);
}

// False for an open output, too.
bool gisIsInput(int gisID) { return gisInput(gisID) != nullptr; }

void gisFlushLayer(int gisID) { outputOf(slotOf(gisID, "gisFlushLayer")).flush(); }

// Closes in the order of the handles. When one close fails, the end of the run comes back here
// through closeOpenLayers for those that remain.
bool gisCloseAllLayers() {
  announce("");
  announce("Closing any unclosed GIS layers...");
  bool anyClosed = false;
  for (int gisID = 1; gisID <= slotCount; ++gisID) {
    if (!slots[static_cast<std::size_t>(gisID - 1)].isOpen()) continue;
    closeSlot(gisID);
    anyClosed = true;
  }
  announce("");
  return anyClosed;
}

// There is one listener at a time: a new one replaces the last, and null turns the reports off.
void gisSetLayerListener(GisLayerListener listener) { layerListener = listener; }

// Null for a free handle, for an output and for a number out of range; unlike slotOf it never ends
// the run.
LayerInput* gisInput(int gisID) {
  return isHandle(gisID) ? slots[static_cast<std::size_t>(gisID - 1)].input.get() : nullptr;
}

LayerOutput* gisOutput(int gisID) {
  return isHandle(gisID) ? slots[static_cast<std::size_t>(gisID - 1)].output.get() : nullptr;
}

// A free slot holds GisFormat::none, so a closed handle gives that instead of ending the run.
GisFormat gisLayerFormat(int gisID) {
  return isHandle(gisID) ? slots[static_cast<std::size_t>(gisID - 1)].format : GisFormat::none;
}

// The reference goes into the slot: copy the name if it is needed after the layer is closed.
const std::string& gisLayerName(int gisID) { return slotOf(gisID, "gisLayerName").name; }

const GisHeader& gisReadHeader(int gisID) {
  LayerSlot& slot = slotOf(gisID, "gisReadHeader");
  // Starts from an empty header, so a second call drops what gisMeasure has found. The reference
  // that is returned shows later changes and lasts until the close.
  slot.header = {};
  inputOf(slot).readHeader(slot.header);
  checkFirstField(slot);
  return slot.header;
}

// Adds to the header in the slot, so gisReadHeader has to come first.
const GisHeader& gisMeasure(int gisID) {
  LayerSlot& slot = slotOf(gisID, "gisMeasure");
  measureLayer(inputOf(slot), slot.header);
  return slot.header;
}

// 0 until the header has been read or written.
int gisNumberAttributes(int gisID) {
  return static_cast<int>(slotOf(gisID, "gisNumberAttributes").header.fields.size());
}

std::int64_t gisNumberRecords(int gisID) {
  return inputOf(slotOf(gisID, "gisNumberRecords")).recordCount();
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
  inputOf(slot).rewind();
  // Numbers of objects in messages begin at 1 again. hasObjects stays, as something was read
  // before.
  slot.objects = 0;
}

bool gisNextObject(int gisID, GIS_OBJECT_TYPE& object, GisRecord& record) {
  LayerSlot& slot = slotOf(gisID, "gisNextObject");
  gisInitialiseObject(object);
  record.clear();
  // Counted before the read, so that the message below names this object and not the one before
  // it. The call that finds the end counts as well.
  ++slot.objects;
  if (!inputOf(slot).next(object, record)) return false;
  slot.hasObjects = true;
  // Keeps to the rule that partStarts is empty where there is one part, whatever the format
  // delivered.
  if (object.partStarts.size() == 1) object.partStarts.clear();
  const auto broken = std::ranges::find_if_not(object.points, isPlace);
  if (broken != object.points.end())
    failRun(joined("ERROR - Object ", strFromInt(slot.objects), " of ", slot.name,
                   " has no usable coordinates at vertex ",
                   strFromInt(broken - object.points.begin() + 1)));
  return true;
}

void gisWriteHeader(int gisID, const GisHeader& header) {
  LayerSlot& slot = slotOf(gisID, "gisWriteHeader");
  slot.header = header;
  // Filled in the copy in the slot: the caller's header stays as it was, and the listener gets the
  // projection that was really used.
  if (slot.header.projection.empty()) slot.header.projection = gisSettings().output;
  reportLosses(slot);
  outputOf(slot).writeHeader(slot.header);
}

void gisWriteObject(int gisID, const GIS_OBJECT_TYPE& object, const GisRecord& record) {
  LayerSlot& slot = slotOf(gisID, "gisWriteObject");
  // No part may be empty and the starts must rise: with starts 0, 4, 4 and 9 points the second
  // part runs from 4 to 4 and ends the run.
  for (std::size_t part = 0; part < object.partStarts.size(); ++part)
    if (object.partBegin(part) >= object.partEnd(part))
      shouldNotBeHere("gisO_%ir(i) <= gisO_%ir(i-1)");
  // Goes up before checkPlace, whose message gives the number of this object.
  ++slot.objects;
  checkPlace(slot, object.kind);
  outputOf(slot).write(object, record);
  slot.hasObjects = true;
}

void gisWriteObjects(int gisID, GisKind kind, std::size_t count, const GisRule& rule) {
  LayerSlot& slot = slotOf(gisID, "gisWriteObjects");
  // One check is enough, as all objects are of this kind.
  checkPlace(slot, kind);
  // The function changes only the object and record it is given, because several threads call it.
  // The slot is brought up to date afterwards, from the number really written: with 10 items of
  // which the rule refuses 3, that is 7.
  const std::int64_t written = outputOf(slot).writeAll(
      count, [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
        gisInitialiseObject(object);
        object.kind = kind;
        record.clear();
        return rule(i, object, record);
      });
  slot.objects += written;
  slot.hasObjects = slot.hasObjects || written > 0;
}

void gisSetStyle(int gisID, std::string_view line1, std::string_view line2) {
  outputOf(slotOf(gisID, "gisSetStyle")).setStyle(line1, line2);
}

}  // namespace vortan
