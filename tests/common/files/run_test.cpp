/*
 * Runs main routines in a child process through session() and checks what they leave behind:
 * status, console text and files. Many of them start to replace a.csv, which holds old text, so
 * its content afterwards tells whether the end of the run kept the output or dropped it. Two tests
 * start the built programs through a shell instead, because they are about the standard streams a
 * program inherits.
 */
#include "common/files/run.h"

#include <gtest/gtest.h>
#include <signal.h>

#include <cstdlib>
#include <utility>

#include "common/files/embedding.h"
#include "common/files/output_file.h"
#include "common/files/registry.h"
#include "common/files/session.h"
#include "common/gis/layer.h"
#include "common/sqlite/database.h"
#include "common/text/text.h"
#include "grid/compression.h"
#include "grid/formats.h"
#include "grid/gdal_options.h"
#include "host/console.h"
#include "host/threads.h"
#include "support/grids.h"

namespace vortan::cellmorph {
// Declared by hand, so it has to match the definition exactly, or the test won't link.
void run(const Arguments& arguments);
}

namespace vortan::test {

namespace {

// The unit stays open on return, which leaves it to the end of the run to keep or drop the file.
// The name is relative and so falls into the folder that session() has made current.
void startWriting(const char* name = "a.csv") {
  int unit = 0;
  ENTEX_OPEN_FREE_UNIT(unit, "O ", name);
  fileUnit(unit).writeLine("new");
}

}  // namespace

TEST(Run, EndsWithItsStatusAndItsFiles) {
  // In all these cases status 0 goes with the new file and any other status with the old one: a
  // caller's status of 3 drops the output just as a fatal end does.
  const struct {
    const char* name;
    std::function<void()> end;
    int status;
    std::string_view text;
    std::string_view file;
  } cases[] = {
      {"main routine returns", [] {}, 0, "", "new\n"},
      {"fatal end", [] { failRun(); }, 1, "\n\nPress Enter to Close\n", "old\n"},
      {"normal end", [] { finishRun(false, "\nFinished."); }, 0,
       "\n\nFinished.\n\nPress Enter to Close\n", "new\n"},
      {"status of the caller", [] { ENTEX_EXIT_WITH_CODE(3); }, 3, "Press Enter to Close", "old\n"},
      {"stored status ignored",
       [] {
         // The registry is changed in the child process, so this switch and those in the cases
         // below don't carry over to the next case.
         entexRegistry().useStoredExitStatus = false;
         ENTEX_EXITS();
       },
       0, "Press Enter to Close", "new\n"},
      {"no prompt",
       [] {
         entexRegistry().exitPrompt = false;
         failRun();
       },
       1, "\n\nPROCESS EXITING WITHOUT PROMPT\n\n", "old\n"},
      {"nobody there",
       [] {
         entexRegistry().noConsoleMode = true;
         ENTEX_PAUSE();
       },
       1, "\nSimulation paused, but is exiting due to use of no console option.\n", "old\n"},
      {"pause at the end of input", ENTEX_PAUSE, 0, "\nPress Enter to Continue\n", "new\n"},
      {"memory", [] { throw std::bad_alloc(); }, 1,
       "ERROR - Could not allocate enough memory (RAM)", "old\n"},
      {"database",
       [] {
         // A fresh database in memory has no tables, so the statement fails and SQLite's own
         // message must reach the console.
         SQLITE_DATABASE(":memory:", SQLITE_DATABASE::Access::update).execute("DROP TABLE roads");
       },
       1, "\nERROR - no such table: roads\n", "old\n"},
      {"internal error", [] { shouldNotBeHere("x"); }, 1,
       "\nShould not be here [x] - please contact ", "old\n"},
  };
  for (const auto& c : cases) {
    const TemporaryFolder folder;
    folder.write("a.csv", "old\n");
    const ProgramResult run = session(folder, [&c] {
      startWriting();
      c.end();
    });
    EXPECT_EQ(run.status, c.status) << c.name;
    EXPECT_TRUE(run.printed(c.text)) << c.name << run.output;
    EXPECT_EQ(folder.read("a.csv"), c.file) << c.name;
    // However the run ended, no half-written file may stand beside a.csv.
    EXPECT_EQ(folder.names().size(), 1u) << c.name;
  }
}

TEST(Run, TakesItsSettingsWithIt) {
  const TemporaryFolder folder;
  folder.write("a.asc", asciiGrid({"1"}));
  // Puts the settings into one line of text, so that the state before the run and the state seen
  // by the second run can be compared as strings.
  const auto settings = [] {
    return joined(gisSettings().gridExtension, gisSettings().output.wkt, " ",
                  gridGetCompressionName(GRID_FORMAT_TIF), " ", gdal_grid_driver_from_path("a.tif"),
                  " ", std::to_string(threadCount()), " threads");
  };
  const std::string usual = std::exchange(gisSettings().gridExtension, ".mif");  // the host's own
  // Taken after the exchange, so it holds .mif: the second run must find what the host had set,
  // not the extension usual in the program.
  const std::string before = settings();
  // Both routines run one after the other in the same child process. Anything the first leaves
  // changed would show in the line that the second prints.
  const ProgramResult result =
      session(folder, {[] {
                         gisSettings().gridExtension = ".gpkg";
                         gisSettings().output.wkt = "that of the first run";
                         cellmorph::run({"-b", "-conv", "-cog", "-co", "COMPRESS=LZW", "-co",
                                         "NUM_THREADS=1", "-out", "b.tif", "a.asc"});
                       },
                       [&] { printLine("Then: ", settings()); }});
  gisSettings().gridExtension = usual;
  // Without this check the test could pass although the conversion had stopped before it used its
  // options.
  EXPECT_TRUE(folder.has("b.tif")) << result.output;
  EXPECT_TRUE(result.printed("Then: " + before + "\n")) << result.output;
}

TEST(Run, KeepsTheLogOfARunThatFailed) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, [] {
    // This is the same call as for a.csv with another name, and here the file outlives the failed
    // run.
    startWriting("run.log");
    failRun();
  });
  EXPECT_EQ(run.status, 1);
  EXPECT_EQ(folder.read("run.log"), "new\n");
}

TEST(Run, LeavesNothingBehindWhenInterrupted) {
  const TemporaryFolder folder;
  folder.write("a.csv", "old\n");
  const ProgramResult run = session(folder, [] {
    startWriting();
    const OutputFile grid = OutputFile::withSideFiles("b.tif");
    // The side file is named after the name being written, not after b.tif, so the cleanup has to
    // find it beside the unfinished grid.
    startWriting((grid.writeName() + ".aux.xml").c_str());
    raise(SIGTERM);
  });
  // The number is the same whether the process exits with it or is killed by the signal, since
  // session() adds 128 in the second case: 128 + 15 = 143.
  EXPECT_EQ(run.status, 128 + SIGTERM);
  // The one entry left is a.csv; the grid and its side file are gone.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path()), {}), 1);
}

// Runs that fail, some with a question first, in a script that works through a list.
TEST(Run, LeavesAScriptItsInput) {
  // The switch comes first, in the middle or last, in either case and with a slash, and the named
  // inputs don't exist in the folder.
  const std::pair<std::string, std::string> runs[] = {
      {"cellmorph", "-b -fe gone.asc"},       {"cellmorph", "-brkline gone.shp -B"},
      {"resultcast", "-asc gone.dat -b"},     {"facetmill", "-wrong -b gone.tin"},
      {"stormseries", "-rorb /b -dt gone.q"}, {"stringlay", "-b gone.12da"}};
  for (const auto& [program, arguments] : runs) {
    const TemporaryFolder folder;
    folder.write("list", "a\nb\nc\n");
    // The program inherits the list as its standard input. If it read from there, it would swallow
    // the names still to come and the loop would end early, with fewer lines in "seen". A run that
    // succeeds ends the script with 9.
    const std::string script = "cd '" + folder.path() + "' && while read -r name; do '" +
                               builtProgram(program) + "' " + arguments +
                               " >log 2>&1 && exit 9; echo $name >>seen; done <list";
    EXPECT_EQ(std::system(script.c_str()), 0) << program;
    EXPECT_EQ(folder.read("seen"), "a\nb\nc\n") << program;
  }
}

TEST(Run, NeedsNoConsole) {
  // The shell closes all three standard streams before the start, so the program can neither read
  // nor print.
  EXPECT_EQ(std::system(("'" + builtProgram("cellmorph") + "' <&- >&- 2>&-").c_str()), 0);
}

TEST(Run, StaysAliveInsideAnotherProgram) {
  const TemporaryFolder folder;
  const ProgramResult run = session(folder, [] {
    std::int64_t status = 0;
    ENTEX_SET_HOST_STATUS_POINTER(&status);
    ENTEX_INSTALL_EXIT_FLAG();
    // Starts at 1, so that the 0 set by the failed opening can be told from a unit left alone. The
    // folder is empty, hence the failure.
    int unit = 1;
    EXPECT_FALSE(ENTEX_OPEN_FREE_UNIT(unit, "LO", "a.csv"));
    EXPECT_EQ(unit, 0);
    EXPECT_TRUE(exitRequested());
    try {
      ENTEX_EXITS();
    } catch (const RunEnd& end) {
      // Expectations that fail in the child process don't reach the parent's test. The verdict
      // travels as the exit status instead: 7 appears if both statuses are right and nothing
      // failed before.
      if (end.status == 1 && status == -66871011 && !testing::Test::HasFailure()) throw RunEnd{7};
    }
  });
  EXPECT_EQ(run.status, 7) << run.output;
}

}  // namespace vortan::test
