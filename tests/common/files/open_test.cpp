#include "common/files/open.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/files/session.h"

namespace vortan::test {

namespace {

// Opens one file, copies its first line to the console and closes it.
std::function<void()> reading(std::string name, std::string_view mode = "I ") {
  return [=] {
    int unit = 0;
    if (!ENTEX_OPEN_FREE_UNIT(unit, mode, name)) return;
    std::string_view line;
    fileUnit(unit).readLine(line);
    printf("[%.*s]\n", static_cast<int>(line.size()), line.data());
    ENTEX_CLOSE_UNIT(unit);
  };
}

std::function<void()> writing(std::string name, std::string_view mode = "O ") {
  return [=] {
    int unit = 0;
    if (!ENTEX_OPEN_FREE_UNIT(unit, mode, name)) return;
    fileUnit(unit).writeLine("new");
    ENTEX_CLOSE_UNIT(unit);
  };
}

}  // namespace

TEST(Open, ShowsWhatItOpens) {
  const TemporaryFolder folder;
  folder.write("gis/a.csv", "text\n");
  const ProgramResult run = session(folder, reading("gis\\a.csv"));
  EXPECT_EQ(run.output,
            "\nTrying to open (I ) file gis/a.csv...OK.  File Unit:1001\n"
            "[text]\n"
            "...Closed File Unit:1001\n");
  EXPECT_EQ(run.status, 0);
}

TEST(Open, AsksForAMissingInput) {
  const TemporaryFolder folder;
  folder.write("b.csv", "text\n");
  const std::string missing =
      "\nTrying to open (I ) file a.csv...\n"
      "Searching for case-insensitive match: a.csv\n"
      "   None found.\n"
      "\n"
      "ERROR 0008 - \"a.csv\" cannot be found or opened.\n"
      "\n"
      "Check file exists and press enter or enter another file name: ";
  const ProgramResult answered = session(folder, reading("a.csv"), "\n b.csv \n");
  EXPECT_EQ(answered.output, missing + "\nNo file name entered.  Trying file again...\n" + missing +
                                 "\nTrying to open (I ) file b.csv...OK.  File Unit:1001\n"
                                 "[text]\n"
                                 "...Closed File Unit:1001\n");
  EXPECT_EQ(answered.status, 0);

  const ProgramResult unanswered = session(folder, reading("a.csv"));
  EXPECT_EQ(unanswered.output, missing +
                                   "\n\nNo answer: the input has ended.\n"
                                   "File or path does not exist or could not be accessed: a.csv\n");
  EXPECT_EQ(unanswered.status, 1);
}

TEST(Open, CorrectsLetterCase) {
  const TemporaryFolder folder;
  folder.write("Grid.ASC", "text\n");
  const ProgramResult corrected = session(folder, reading("grid.asc"));
  EXPECT_TRUE(corrected.printed("CHECK 0125 - Updated case for file grid.asc to Grid.ASC\n"));
  EXPECT_TRUE(corrected.printed("[text]"));
  folder.write("My gis/Deep/a.csv", "text\n");
  const ProgramResult inFolder = session(folder, reading("MY GIS\\deep\\A.csv"));
  EXPECT_TRUE(inFolder.printed(" to My gis/Deep/a.csv\n") && inFolder.printed("[text]"))
      << inFolder.output;
  folder.write("GRID.asc", "");
  const ProgramResult ambiguous = session(folder, reading("grid.asc"));
  EXPECT_TRUE(
      ambiguous.printed("ERROR 0126 - For file grid.asc there are 2 case insensitive matches.\n"));
  EXPECT_EQ(ambiguous.status, 1);
}

TEST(Open, WarnsOfTextThatIsNotUtf8) {
  const TemporaryFolder folder;
  const struct {
    std::string bytes, text, warning;
  } cases[] = {
      {"caf\xC3\xA9", "caf\xC3\xA9", ""},
      {"caf\xE9", "caf\xE9", "WARNING 0629 - File contains characters that are not UTF-8."},
      {{'\xFF', '\xFE', 'c', '\0'}, "c", "WARNING 0629 - File contains non ANSI characters."}};
  for (const auto& row : cases) {
    folder.write("a.csv", row.bytes);
    const ProgramResult run = session(folder, reading("a.csv"));
    EXPECT_EQ(run.printed("WARNING"), !row.warning.empty()) << run.output;
    EXPECT_TRUE(run.printed(row.warning)) << run.output;
    EXPECT_TRUE(run.printed("[" + row.text)) << "read from the start";
  }
}

TEST(Open, WritesNothingThatBelongsOnWindows) {
  const TemporaryFolder folder;
  for (const char* name : {"C:\\results\\a.csv", "c:/a.csv", "\\\\server\\share\\a.csv"}) {
    const ProgramResult run = session(folder, writing(name));
    EXPECT_EQ(run.status, 1) << name;
    EXPECT_TRUE(run.printed("This is a place on a Windows drive or server")) << run.output;
    EXPECT_TRUE(std::filesystem::is_empty(folder.path())) << name;
  }
}

TEST(Open, CreatesMissingFoldersOfOutputs) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, writing("out\\a/b.csv"));
  EXPECT_EQ(run.output,
            "\nTrying to open (O ) file out/a/b.csv...OK.  File Unit:1001\n"
            "...Closed File Unit:1001\n");
  EXPECT_EQ(folder.read("out/a/b.csv"), "new\n");
}

TEST(Open, AppendsToAndUpdatesExistingFiles) {
  const TemporaryFolder folder;
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"O ", "new\n"}, {"A ", "older\nnew\n"}, {"S ", "new\n"}, {"DX", "new\nr\n"}};
  for (const auto& [mode, text] : cases) {
    folder.write("a.csv", "older\n");
    EXPECT_EQ(session(folder, writing("a.csv", mode)).status, 0);
    EXPECT_EQ(folder.read("a.csv"), text);
  }
}

TEST(Open, AsksForAFolderWhenItMayNotMakeOne) {
  const TemporaryFolder folder;
  const auto write = [] {
    entexRegistry().autoCreateFolders = false;
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "O ", "out/a.csv");
  };
  const ProgramResult run = session(folder, write);
  EXPECT_TRUE(run.printed("Can't open: \nout/a.csv\nFolder does not exist: out/\n")) << run.output;
  EXPECT_EQ(run.status, 1);
  EXPECT_FALSE(folder.has("out"));

  const auto answer = [&](std::string_view buttons) {
    const auto atBoxes = [&] {
      entexRegistry().messageBoxMode = true;
      write();
    };
    return session(folder, atBoxes, buttons);
  };
  EXPECT_EQ(answer("n\nc\n").status, 1);
  EXPECT_FALSE(folder.has("out"));
  const ProgramResult agreed = answer("n\nn\ny\n");
  EXPECT_TRUE(agreed.printed("Create folder below?\nout/\n(Y)es, (N)o or (C)ancel: \n"))
      << agreed.output;
  EXPECT_EQ(agreed.status, 0);
  EXPECT_TRUE(folder.has("out/a.csv"));
}

TEST(Open, RefusesAnOutputWhosePathIsTooLong) {
  const TemporaryFolder folder;
  std::string deep;
  while (deep.size() < 4096) deep += "folder/";
  for (const std::string& name : {deep + "a.csv", std::string(256, 'a')}) {
    const ProgramResult run = session(folder, writing(name), "\n");
    EXPECT_TRUE(run.printed("\nError opening file: " + name + "\n\nERROR 0624 - ")) << run.output;
    EXPECT_EQ(run.status, 1);
  }
  EXPECT_TRUE(folder.names().empty());
}

TEST(Open, GivesUpAnOutputThatCannotBeMade) {
  const TemporaryFolder folder;
  folder.write("file", "");
  folder.write("folder/file", "");
  const std::pair<std::string, std::string> cases[] = {
      {"folder", "Can't open: \nfolder\nIs a directory\n"},
      {"file/a.csv", "Could not create directory: file/ (File exists)\n"},
  };
  for (const auto& [name, reason] : cases) {
    const ProgramResult run = session(folder, writing(name), "\n");
    EXPECT_TRUE(run.printed(reason)) << run.output;
    EXPECT_TRUE(run.printed("Press Enter to Continue\n\nTrying to open")) << "Enter tries again";
    EXPECT_EQ(run.status, 1);
  }
}

TEST(Open, KeepsCopiesAndListsOfItsFiles) {
  const TemporaryFolder folder;
  folder.write("a.flt", "cells");
  folder.write("a.HDR", "header");
  const ProgramResult run = session(folder, [&folder] {
    ENTEX_UNIT_REGISTRY& registry = entexRegistry();
    int list = 0, input = 0, output = 0;
    ENTEX_OPEN_FREE_UNIT(list, "O ", "list.txt");
    registry.copyInputs = registry.redirectOutputs = registry.listFiles = true;
    registry.copyRootFolder = "copy";
    registry.inputListUnit = registry.outputListUnit = list;
    ENTEX_OPEN_FREE_UNIT(input, "BI", folder.path("a.flt"));
    ENTEX_OPEN_FREE_UNIT(output, "O ", "../out.txt");
  });
  EXPECT_EQ(run.status, 0) << run.output;
  const std::string below = "copy" + folder.path();
  EXPECT_EQ(folder.read(below + "/a.flt"), "cells");
  EXPECT_EQ(folder.read(below + "/a.HDR"), "header");
  EXPECT_TRUE(folder.has("copy" + pathUpLevels(folder.path(), 1) + "out.txt"));
  EXPECT_EQ(folder.read("list.txt"), folder.path("a.flt") + "\n../out.txt\n");
}

TEST(Open, AsksBeforeTwoUnitsWriteOneFile) {
  const TemporaryFolder folder;
  const auto writeTwice = [] {
    int first = 0, second = 0;
    ENTEX_OPEN_FREE_UNIT(first, "O ", "a.csv");
    fileUnit(first).writeLine("first");
    ENTEX_OPEN_FREE_UNIT(second, "O ", "./a.csv");
    fileUnit(second).writeLine("second");
  };
  const ProgramResult closed = session(folder, writeTwice, "y\n");
  EXPECT_TRUE(closed.printed("./a.csv is already open, close it? ")) << closed.output;
  EXPECT_EQ(closed.status, 0);
  EXPECT_EQ(folder.read("a.csv"), "second\n");

  session(folder, writeTwice, "n\nb.csv\n");
  EXPECT_EQ(folder.read("a.csv"), "first\n");
  EXPECT_EQ(folder.read("b.csv"), "second\n");
}

TEST(Open, RespectsPermissions) {
  const struct {
    mode_t folder, file;
    int status;
    std::string_view text;
  } cases[] = {
      {0777, 0666, 0, "new\n"},
      {0555, 0666, 0, "new\n"},  // no room for a temporary file
      {0777, 0444, 1, "old\n"},  // could be replaced, but is protected
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    folder.write("a.csv", "old\n");
    chmod(folder.path("a.csv").c_str(), c.file);
    chmod(folder.path().c_str(), c.folder);
    const ProgramResult run = session(folder, [] {
      constexpr uid_t nobody = 65534;
      if (geteuid() == 0 && setuid(nobody) != 0) throw RunEnd{9};
      writing("a.csv")();
    });
    EXPECT_EQ(run.status, c.status) << run.output;
    EXPECT_EQ(run.printed("Permission denied"), c.status != 0) << run.output;
    EXPECT_EQ(folder.read("a.csv"), c.text);
    EXPECT_EQ(folder.has("a_2.csv"), c.status != 0) << "the result is kept";
    chmod(folder.path().c_str(), 0755);
  }
}

TEST(Open, KeepsTheOldFileWhenTheNewOneDoesNotFit) {
  const TemporaryFolder folder;
  folder.write("a.csv", "old\n");
  const ProgramResult run = session(folder, [] {
    const rlimit smallDisk{100'000, 100'000};
    setrlimit(RLIMIT_FSIZE, &smallDisk);
    int unit = 0;
    ENTEX_OPEN_FREE_UNIT(unit, "O ", "a.csv");
    for (int i = 0; i < 100'000; ++i) fileUnit(unit).writeLine("12.5");
    ENTEX_CLOSE_UNIT(unit);
  });
  EXPECT_TRUE(
      run.printed("\nERROR - File \"a.csv\" could not be read or written to its end: "
                  "File too large.\n"))
      << run.output;
  EXPECT_EQ(run.status, 1);
  EXPECT_EQ(folder.read("a.csv"), "old\n");
  EXPECT_EQ(folder.names().size(), 1u);
}

TEST(Open, EndsTheRunAtTheOpenFileLimit) {
  const TemporaryFolder folder;
  folder.write("a.csv", "");
  const ProgramResult run = session(folder, [] {
    entexRegistry().echoToConsole = false;
    for (int i = 0, unit = 0; i < 1001; ++i) ENTEX_OPEN_FREE_UNIT(unit, "I ", "a.csv");
  });
  EXPECT_EQ(run.output, "\nExceeded open file limit.  Bailing out.  Please contact " +
                            std::string(supportAddress) + "\n\nPress Enter to Close\n");
  EXPECT_EQ(run.status, 1);
}

TEST(Open, AnswersComeFromWhoeverIsThere) {
  const TemporaryFolder folder;
  folder.write("b.csv", "text\n");
  const auto asking = [](bool boxes) {
    return [boxes] {
      entexRegistry().programName = "cellmorph";
      (boxes ? entexRegistry().messageBoxMode : entexRegistry().noConsoleMode) = true;
      int unit = 0;
      ENTEX_OPEN_FREE_UNIT(unit, "I ", "a.csv");
    };
  };
  const ProgramResult nobody = session(folder, asking(false), "b.csv\n");
  EXPECT_EQ(nobody.errors, "File or path does not exist or could not be accessed: a.csv\n");
  EXPECT_EQ(nobody.status, 1);
  const ProgramResult boxes = session(folder, asking(true), "r\nc\n\n");
  EXPECT_TRUE(
      boxes.printed("cellmorph FILE and/or path\na.csv\ndoes not exist.\n"
                    "(R)etry or (C)ancel: \nTrying to open"))
      << boxes.output;
  EXPECT_TRUE(boxes.printed("Premature Exit of cellmorph Simulation")) << boxes.output;
  EXPECT_EQ(boxes.status, 1);
}

}  // namespace vortan::test
