/*
 * Checks that messages of a run also become features in message layers. Messages given before the
 * layers exist wait until gisSetMessageLayers names them, provided that gisExpectMessageLayers was
 * called first. From then on CHECK messages go to the check layer and errors and warnings to the
 * message layer, at their own place or in a column below a reference point. The tests also cover
 * messages replayed from a file, reading during the run, and a layer that cannot take them.
 */
#include "library/gis/message_layers.h"

#include <gtest/gtest.h>

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"
#include "common/gis/layer.h"
#include "common/messages/messages.h"
#include "host/console.h"
#include "support/layers.h"

namespace vortan::test {
namespace {

// A run with messages that fails in the end.
void failWithMessages(const std::string& extension) {
  gisExpectMessageLayers();
  msgWrite(0, "ERROR 0305 - Waits.");
  messageRecord().text = "WARNING - \"Here\".";
  messageRecord().line2 = "Look.";
  gisWriteMessage(0, {0.5, 0.25});
  // Without a leading ERROR, WARNING or CHECK the line is printed but becomes no feature.
  msgWrite(0, "No message.");
  const int layer = gisOpenMessageLayer("messages" + extension);
  gisSetMessageLayers({.gisMsgLayer = layer,
                       .gisCheckLayer = gisOpenMessageLayer("checks" + extension),
                       .gisMsgRef = {100, 200},
                       .gisMsgSpacing = 10,
                       .gisMsgTextHeight = 4,
                       .gisMsgTextWidth = 50});
  msgWrite(0, "CHECK 0175 - Looks odd.");
  // This layer is still open for output when the run fails, and it must not be left behind, unlike
  // the message layers.
  gisOpenLayer("lost" + extension, LayerMode::output, "P");
  failRun("ERROR 0002 - The end.");
}

// "The message|POINT (1 2)"
std::vector<std::string> messagesIn(const std::string& path) {
  std::vector<std::string> messages = featuresOf(path);
  // Keeps the text before the first bar and the geometry after the last, dropping the columns
  // between. A row without a bar would make substr throw.
  for (std::string& row : messages) row = row.substr(0, row.find('|')) + row.substr(row.rfind('|'));
  return messages;
}

TEST(MessageLayers, ShowWhereSomethingIsWrong) {
  const std::string endings[][2] = {{".shp", "_P.shp"}, {".gpkg", ".gpkg"}};
  for (const auto& [extension, ending] : endings) {
    const TemporaryFolder folder;
    const ProgramResult result = session(folder, [&] { failWithMessages(extension); });
    EXPECT_EQ(result.status, 1);
    EXPECT_TRUE(
        result.printed("NoXY: ERROR 0305 - Waits.\nXY: WARNING - \"Here\".\nLook.\nNo message."))
        << result.output;
    // Messages without a place share one column for both layers, each 10 below the one before,
    // starting from (100, 200): 190 for the waiting error, 180 for the check and 170 for the last
    // error. The warning has its own point and takes no step.
    EXPECT_EQ(messagesIn(folder.path("messages" + ending)),
              (std::vector<std::string>{"ERROR 0305 - Waits.|POINT (100 190)",
                                        "WARNING - \"Here\".  Look.|POINT (0.5 0.25)",
                                        "ERROR 0002 - The end.|POINT (100 170)"}));
    EXPECT_EQ(messagesIn(folder.path("checks" + ending)),
              std::vector<std::string>{"CHECK 0175 - Looks odd.|POINT (100 180)"});
    EXPECT_FALSE(folder.has("lost" + ending));
  }
}

// The first run of the session expects message layers and the second does not. The missing prefix
// NoXY: shows that the expectation ends with its run.
TEST(MessageLayers, AreOfOneRun) {
  const TemporaryFolder folder;
  const ProgramResult result = session(
      folder, {[] { gisExpectMessageLayers(); }, [] { msgWrite(0, "CHECK 0175 - Looks odd."); }});
  EXPECT_FALSE(result.printed("NoXY:")) << result.output;
}

TEST(MessageLayers, AreTextsWithArrowsInMapInfo) {
  const TemporaryFolder folder;
  session(folder, [] { failWithMessages(".mif"); });
  const std::string mif = folder.read("messages.mif");
  // The text box starts at 0.5 + 4 and is 50 wide; it reaches from 4 below to 4 above 0.25. The
  // arrow leads back to the message's own point. Quotes are doubled and the line break is written
  // as a backslash and an n.
  EXPECT_NE(mif.find("Text\n\"WARNING - \"\"Here\"\".\\nLook.\"\n"
                     "               4.500          -3.750          54.500           4.250\n"
                     "    Font (\"Arial\",257,0,16776960,0)\n"
                     "    Label Line Arrow            0.500           0.250\n"),
            std::string::npos)
      << mif;
}

TEST(MessageLayers, TakeTheMessagesOfAFile) {
  const TemporaryFolder folder;
  // The first line is a full message with an empty third part, the second cannot be read.
  folder.write("messages.csv",
               " 0305, 1,           1.000,           2.000,\"ERROR 0305 - \"\"a\"\".\",\"b\",\"\","
               "\"\",\"http://link\"\nbroken\n");
  const ProgramResult result = session(folder, [] {
    const int layer = gisOpenMessageLayer("messages.gpkg");
    gisSetMessageLayers({.gisMsgLayer = layer, .gisCheckLayer = layer, .gisMsgRef = {5, 5}});
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "I ", "messages.csv");
    gisReplayMessagesFile(unit);
  });
  EXPECT_EQ(result.status, 0) << result.output;
  const std::vector<std::string> rows = featuresOf(folder.path("messages.gpkg"));
  ASSERT_EQ(rows.size(), 2u);
  // The parts are joined by two spaces and the empty one is left out, while the link has its own
  // column. With no spacing given, the feature lies on the reference point (5, 5) itself.
  EXPECT_EQ(rows[0], "ERROR 0305 - \"a\".  b|http://link|POINT (5 5)");
  EXPECT_TRUE(rows[1].starts_with("WARNING 0300 - Problem with reading messages.csv")) << rows[1];
}

TEST(MessageLayers, CanBeReadWhileTheRunGoesOn) {
  const TemporaryFolder folder;
  const std::string path = folder.path("messages.gpkg");
  const ProgramResult result = session(folder, [&] {
    // With a flush after every 2 messages, a reader sees the first two while the third still
    // waits; the end of the run brings it in.
    gisSetMessageLayers(
        {.gisMsgLayer = gisOpenMessageLayer("messages.gpkg"), .gisMsgFlushEvery = 2});
    for (const char* text : {"WARNING - 1", "WARNING - 2", "WARNING - 3"}) msgWrite(0, text);
    for (const std::string& row : messagesIn(path)) printLine(row);
  });
  EXPECT_TRUE(result.printed("WARNING - 3\nWARNING - 1|POINT (0 0)\nWARNING - 2|POINT (0 0)\n"))
      << result.output;
  EXPECT_EQ(messagesIn(path).size(), 3u);
}

TEST(MessageLayers, EndNoRunWhenTheyCannotBeWritten) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    // A layer of lines cannot take the points of messages, so writing the first one fails.
    gisSetMessageLayers({.gisMsgLayer = gisOpenLayer("messages.shp", LayerMode::output, "L")});
    msgWrite(0, "WARNING 0001 - First.");
    msgWrite(0, "WARNING 0002 - Second.");
    finishRun(true, "Finished.");
  });
  EXPECT_EQ(result.status, 1);
  EXPECT_TRUE(result.printed("\nERROR 0439 - Writing .shp file object coordinates."));
  // The second message follows without NoXY:, so after the failure the run goes on as if it had no
  // message layers.
  EXPECT_TRUE(result.printed("NoXY: WARNING 0001 - First.\nWARNING 0002 - Second.\n"))
      << result.output;
}

}  // namespace
}  // namespace vortan::test
