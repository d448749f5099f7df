#include "common/messages/messages.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/console.h"

namespace vortan::test {

namespace {

struct Shown {
  std::string console;
  std::string errors;
};

template <typename Action>
Shown shownBy(const Action& action) {
  testing::internal::CaptureStdout();
  testing::internal::CaptureStderr();
  action();
  consoleFlush();
  return {testing::internal::GetCapturedStdout(), testing::internal::GetCapturedStderr()};
}

}  // namespace

TEST(Messages, AreClassifiedByTheirFirstWord) {
  struct Case {
    const char* text;
    MessageKind kind;
    int number;
    bool onStandardError;
  };
  const Case cases[] = {
      {"ERROR 0060 - No \"==\".", MessageKind::error, 60, true},
      {"ERROR - No number.", MessageKind::error, 0, true},
      {"  ERROR 0060 - Moved to the right.", MessageKind::none, 0, false},
      {"WARNING 0629 - Look here.", MessageKind::warning, 629, false},
      {"CHECK 0175 - Look here.", MessageKind::check, 175, false},
      {"UNSTABLE 2991 - Too deep.", MessageKind::unstable, 2991, true},
      {"INFORMATION: 12 layers.", MessageKind::information, 0, false},
  };
  msgResetCounts();
  for (const Case& each : cases) {
    const Shown shown = shownBy([&] { msgWrite(1, each.text); });
    EXPECT_EQ(shown.console, std::string("\n") + each.text + "\n");
    EXPECT_EQ(shown.errors, each.onStandardError ? std::string(each.text) + "\n" : "");
    EXPECT_EQ(messageRecord().kind, each.kind) << each.text;
    EXPECT_EQ(messageRecord().number, each.number) << each.text;
  }
  EXPECT_EQ(messageCounts().errors, 2);
  EXPECT_EQ(messageCounts().warnings, 1);
  EXPECT_EQ(messageCounts().checks, 1);
}

TEST(Messages, ShowTheirDetailsAndForgetThem) {
  const auto fill = [](bool oneLine) {
    messageRecord().text = "Layer is open.";
    messageRecord().line3 = "Close it.";
    messageRecord().composition = {"Line: a", "", "Line: b"};
    messageRecord().oneLine = oneLine;
  };
  EXPECT_EQ(shownBy([&] { fill(false), msgWrite(0); }).console,
            "Layer is open.\nClose it.\nLine: a; Line: b\n");
  EXPECT_EQ(shownBy([&] { fill(true), msgWrite(0); }).console,
            "Layer is open.  Close it.  Line: a; Line: b\n");
  EXPECT_EQ(shownBy([] { msgWrite(0); }).console, "\n");
}

TEST(Messages, KeepTheKindThatComesWithALocation) {
  msgResetCounts();
  const Shown shown = shownBy([] {
    messageRecord().identifier = "XY:";
    messageRecord().kind = MessageKind::error;
    msgWrite(0, "ERROR 0060 - Placed.");
  });
  EXPECT_EQ(shown.console, "XY: ERROR 0060 - Placed.\n");
  EXPECT_EQ(shown.errors, shown.console);
  EXPECT_EQ(messageCounts().errors, 0);
}

TEST(Messages, GoToTheLogAndTheMessageFile) {
  std::string logText, records;
  msgSetLog([&](std::string_view line) { logText.append(line).append("\n"); });
  msgSetFile([&](std::string_view line) { records.append(line).append("\n"); });
  const Shown shown = shownBy([] {
    messageRecord().x = 1.5;
    messageRecord().y = -20.25;
    msgWrite(-1, "WARNING 0060 - No \"==\".", "Second line");
    msgWrite(-2, "ERROR 0061 - Neither console nor log.");
    msgWrite(-1, "Free text");
  });
  msgSetLog({});
  msgSetFile({});
  EXPECT_EQ(shown.console, "");
  EXPECT_EQ(shown.errors, "ERROR 0061 - Neither console nor log.\n");

  EXPECT_TRUE(logText.starts_with("WARNING 0060 - No \"==\".\nSecond line\nWiki Link: "))
      << logText;
  EXPECT_TRUE(logText.ends_with("/VORTAN_Message_0060\nFree text\n")) << logText;
  EXPECT_TRUE(
      records.starts_with(" 0060, 2,           1.500,         -20.250,"
                          "\"WARNING 0060 - No \"\"==\"\".  Second line\",\"\",\"\",\"\","))
      << records;
  EXPECT_EQ(std::count(records.begin(), records.end(), '\n'), 2);
}

}  // namespace vortan::test
