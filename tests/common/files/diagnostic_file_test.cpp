/*
 * Checks the diagnostic file that a run leaves behind, with its status and latest messages. Each
 * test runs lambdas in a session on a temporary folder: fewsInitialise names the file, msgWrite
 * adds messages, and the end of the run decides the status. The tests then read the file, or what
 * the program printed when the file couldn't be written.
 */
#include "common/files/diagnostic_file.h"

#include <gtest/gtest.h>

#include "common/files/run.h"
#include "common/files/session.h"
#include "common/messages/messages.h"

namespace vortan::test {

TEST(DiagnosticFile, TellsHowTheRunEnded) {
  for (const bool isGood : {true, false}) {
    const TemporaryFolder folder;
    const ProgramResult result = session(folder, [isGood] {
      fewsInitialise({.fileName = "run.xml",
                      .simulationName = "creek",
                      .controlFile = "a&b.ctl",
                      .version = "1",
                      .computerName = "box"});
      fewsFormatDateTime({2024, 3, 1, 9, 5, 0}, 600);
      // More messages than the file keeps. Each holds a line break, which becomes a blank in the
      // file.
      for (int i = 1; i <= 25; ++i)
        msgWrite(0, "WARNING 0001 - Number " + std::to_string(i) + "\nof 25");
      // This one begins with no label such as WARNING and must not appear in the file.
      msgWrite(0, "No message.");
      // failRun ends the run, so finishRun is reached only in the good case.
      if (!isGood) failRun("ERROR 0002 - Too deep.");
      finishRun(true);
    });
    EXPECT_EQ(result.status, isGood ? 0 : 1);
    const std::string text = folder.read("run.xml");
    const std::string head =
        "<VORTAN LOGGING>\n"
        "    <Simulation Name>creek</Simulation Name>\n"
        "    <Control File>a&b.ctl</Control File>\n"
        "    <Log File></Log File>\n"
        "    <VORTAN Version>1</VORTAN Version>\n"
        "    <Computer Name>box</Computer Name>\n"
        "    <Start Time>2024-03-01 09:05:00</Start Time>\n"
        "    <Time Offset>UTC Offset 600 minutes</Time Offset>\n"
        "    <Simulation Status>";
    const std::string last = "    <message>WARNING 0001 - Number 25 of 25</message>\n";
    // The newest message comes first, right behind the status.
    EXPECT_TRUE(text.starts_with(
        head + (isGood
                    ? "FINISHED</Simulation Status>\n" + last
                    : "ERROR</Simulation Status>\n    <message>ERROR 0002 - Too deep.</message>\n" +
                          last)))
        << text;
    // Twenty messages are kept: 25 down to 6 in the good run, and the error with 25 down to 7 in
    // the other.
    EXPECT_TRUE(text.ends_with(std::string("Number ") + (isGood ? "6" : "7") +
                               " of 25</message>\n</VORTAN LOGGING>\n"))
        << text;
  }
}

TEST(DiagnosticFile, TellsOfTheRunThatAsksForIt) {
  const TemporaryFolder folder;
  const auto run = [](const std::string& name) {
    // The inner lambda copies the name, because it runs after the call that made it has returned.
    return [name] {
      fewsInitialise({.fileName = name});
      msgWrite(0, "CHECK 0001 - " + name);
    };
  };
  // The third run fails without asking for a file. Both earlier files must still say FINISHED, so
  // a file belongs only to the run that named it.
  session(folder, {run("a.xml"), run("b.xml"), [] { failRun("ERROR 0002 - Too deep."); }});
  for (const std::string name : {"a.xml", "b.xml"})
    EXPECT_TRUE(
        folder.read(name).ends_with("FINISHED</Simulation Status>\n    <message>CHECK 0001 - " +
                                    name + "</message>\n</VORTAN LOGGING>\n"))
        << folder.read(name);
}

TEST(DiagnosticFile, EndsNoRunWhenItCannotBeWritten) {
  const TemporaryFolder folder;
  const ProgramResult result = session(folder, [] {
    // The folder nowhere doesn't exist, so the file can't be written. That gives a warning after
    // the closing text, and the status stays 0.
    fewsInitialise({.fileName = "nowhere/run.xml"});
    finishRun(true, "Finished.");
  });
  EXPECT_EQ(result.status, 0);
  EXPECT_TRUE(result.printed("Finished.\nWARNING - The diagnostic file nowhere/run.xml could not"))
      << result.output;
}

}  // namespace vortan::test
