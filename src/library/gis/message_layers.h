// Messages on the map: layers with a point, or in MapInfo a text with an arrow, for each message of
// a run. There are none unless a program asks for them:
//
//   gisExpectMessageLayers();  // messages wait from here on
//   int layer = gisOpenMessageLayer("run_messages.gpkg");
//   gisSetMessageLayers({.gisMsgLayer = layer, .gisCheckLayer = layer, ...});
//
// The layers are closed at the end of the run. They are kept when it fails; in a GeoPackage that
// needs a file of their own. Each message is then shown with "XY:" or "NoXY:" before it.
#pragma once

#include <string_view>

#include "common/geometry/point.h"

namespace vortan {

struct GisMessageLayers {
  int gisMsgLayer = 0;    // for errors, warnings and information
  int gisCheckLayer = 0;  // for checks and the rest
  Point gisMsgRef{};      // messages without a place stand below it, one under the other
  double gisMsgSpacing = 0;
  double gisMsgTextHeight = 0, gisMsgTextWidth = 0;  // of a line in MapInfo
  int gisMsgFlushEvery = 0;  // others can read a GeoPackage after so many messages; 0: at the end
};

void gisExpectMessageLayers();
// A layer of points, each with its message and a link to the manual. A GeoPackage has its name from
// the beginning, as others read it while the run goes on.
int gisOpenMessageLayer(std::string_view name);
void gisSetMessageLayers(const GisMessageLayers& layers);  // what has waited goes there

// Writes the message record (messages.h) as msgWrite does, with its place.
void gisWriteMessage(int emptyLines, Point place);

// Draws the messages that an earlier run wrote to a file (msgSetFile), all without their places.
void gisReplayMessagesFile(int unit);

}  // namespace vortan
