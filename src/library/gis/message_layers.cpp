#include "library/gis/message_layers.h"

#include <exception>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/layer.h"
#include "common/gis/record.h"
#include "common/gpkg/table.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

bool isExpected = false, isDrawing = false;
std::optional<GisMessageLayers> layers;
std::vector<MessageRecord> waiting;
int stacked = 0, sinceFlush = 0;
const RunSettings ofRun(isExpected, waiting, stacked, sinceFlush);

std::string_view fontOf(MessageKind kind) {
  switch (kind) {
    case MessageKind::warning:
      return "    Font (\"Arial\",257,0,16776960,0)";
    case MessageKind::check:
      return "    Font (\"Arial\",257,0,255,16777215)";
    case MessageKind::none:
      return "    Font (\"Arial\",257,0,53248,16777215)";
    default:
      return "    Font (\"Arial\",257,0,16711935,0)";
  }
}

std::string arrowTo(Point place) {
  std::string line = "    Label Line Arrow ";
  appendFixed(line, place.x, 16, 3);
  appendFixed(line, place.y, 16, 3);
  return line;
}

void draw(const MessageRecord& message) {
  const bool isCheck = message.kind == MessageKind::check || message.kind == MessageKind::none;
  const int layer = isCheck ? layers->gisCheckLayer : layers->gisMsgLayer;
  const GisFormat format = gisLayerFormat(layer);
  if (format == GisFormat::none) return;

  Point place{message.x, message.y};
  if (!message.hasPlace())
    place = {layers->gisMsgRef.x, layers->gisMsgRef.y - ++stacked * layers->gisMsgSpacing};
  std::string text(strTrimRight(message.text)), label = text;
  int lines = 1;
  for (const std::string& line : message.detailLines()) {
    text += joined("  ", strTrim(line));
    label += joined("\\n", strTrim(line));
    ++lines;
  }
  const bool isMapInfo = format == GisFormat::mif;
  if (isMapInfo) gisSetStyle(layer, fontOf(message.kind), arrowTo(place));
  const double height = layers->gisMsgTextHeight, half = lines * height / 2;
  const GIS_OBJECT_TYPE object{
      .kind = GisKind::text,
      .points = {place,
                 {place.x + height, place.y - half},
                 {place.x + height + layers->gisMsgTextWidth, place.y + half}},
      .text = isMapInfo ? label : text};
  gisWriteObject(layer, object, {text, message.link});
  if (++sinceFlush == layers->gisMsgFlushEvery) {
    gisFlushLayer(layer);
    sinceFlush = 0;
  }
}

// A layer that can't be written ends the drawing, not the run: its error is shown.
void drawWaiting() {
  if (!layers) return;
  const MessageRecord current = std::exchange(messageRecord(), {});
  isDrawing = true;
  try {
    for (const MessageRecord& message : std::exchange(waiting, {})) draw(message);
  } catch (const RunEnd&) {
    isExpected = false;
  } catch (const std::exception& problem) {
    msgWrite(1, problem.what());
    isExpected = false;
  }
  isDrawing = false;
  messageRecord() = current;
}

void take(MessageRecord& message) {
  if (!isExpected || isDrawing) return;
  if (!message.hasPlace() && message.kind == MessageKind::none) return;
  message.identifier = message.hasPlace() ? "XY:" : "NoXY:";
  MessageCounts& counts = messageCounts();
  if (message.kind == MessageKind::error) ++counts.placedErrors;
  if (message.kind == MessageKind::warning) ++counts.placedWarnings;
  if (message.kind == MessageKind::check) ++counts.placedChecks;
  waiting.push_back(message);
  drawWaiting();
}

void closeMessageLayers() {
  if (!layers) return;
  const GisMessageLayers closed = *std::exchange(layers, std::nullopt);
  for (int layer : {closed.gisMsgLayer, closed.gisCheckLayer})
    if (gisLayerFormat(layer) != GisFormat::none) gisCloseLayer(layer);
}

}  // namespace

void gisExpectMessageLayers() {
  static bool isListening = false;
  if (!std::exchange(isListening, true)) msgAddListener(take);
  isExpected = true;
}

int gisOpenMessageLayer(std::string_view name) {
  if (const DataName layer(name); layer.format() == ".gpkg")
    gpkgCloseTable(*gpkgOpenTable(layer, "", LayerMode::output, GpkgKind::features));
  const int layer = gisOpenLayer(name, LayerMode::output, "P");
  gisWriteHeader(layer, {.fields = {{"Message", GisFieldType::character, 254},
                                    {"Link", GisFieldType::character, 254}}});
  return layer;
}

void gisSetMessageLayers(const GisMessageLayers& open) {
  gisExpectMessageLayers();
  layers = open;
  closeAtEndOfRun(OpenThings::messageLayers, closeMessageLayers);
  drawWaiting();
}

void gisWriteMessage(int emptyLines, Point place) {
  messageRecord().x = place.x;
  messageRecord().y = place.y;
  msgWrite(emptyLines);
}

void gisReplayMessagesFile(int unit) {
  RecordSplitter splitter;
  GisRecord fields;
  for (std::string_view line; fileUnit(unit).readLine(line);) {
    splitter.split(line, ',', 9, fields);
    const auto number = fields[0].integer(), kind = fields[1].integer();
    if (!number || !kind || *kind < 0 || *kind > static_cast<int>(MessageKind::information)) {
      msgWrite(1,
               joined("WARNING 0300 - Problem with reading messages.csv file - please contact ",
                      supportAddress, "."),
               "               Some or all non-spatial messages may not appear in _messages GIS "
               "layer.");
      return;
    }
    MessageRecord message;
    message.text = fields[4].text();
    message.composition[0] = fields[5].text();
    message.kind = static_cast<MessageKind>(*kind);
    message.link = fields[8].text();
    waiting.push_back(message);
  }
  drawWaiting();
}

}  // namespace vortan
