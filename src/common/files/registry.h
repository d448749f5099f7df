// The registry of open files and the run-wide settings of opening, pausing and ending.
//
// A unit is an integer handle, for routines that other programs link; its reads and writes go
// through fileUnit(unit). The suite's own code holds an OpenFile (open_file.h). Whatever is still
// open when the run ends is closed by the exit routine (run.h).
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"

namespace vortan {

struct ENTEX_UNIT_REGISTRY {
  std::string programName;
  std::string simulationName;
  bool messageBoxMode = false;
  bool noConsoleMode = false;  // never wait for the keyboard: pauses and prompts end the run
  bool batch = false;          // "-b" stands on the command line
  bool exitPrompt = true;
  bool useStoredExitStatus = true;
  int exitStatus = 1;
  int logUnit = 0;
  bool echoAll = false;
  bool echoToConsole = true;
  bool echoToLog = true;
  bool autoCreateFolders = true;
  int directRecordLength = 4;
  std::string inputDrive;
  std::string outputDrive;
  std::string copyRootFolder;
  std::string lastFileName;
  std::string lastOutputName;
  int messageBoxResult = 0;
  std::array<bool, 26> debugFlags{};
  std::int64_t* hostStatus = nullptr;
  bool listFiles = false;
  int inputListUnit = 0;
  int outputListUnit = 0;
  bool copyInputs = false;
  bool redirectOutputs = false;
  bool checkInputCase = true;
  std::array<std::string, 8> unitNames;    // of the named units, before they are opened
  std::vector<std::string> inputsLeftOut;  // by a program that converts one file in each run
};
// The settings of this run.
ENTEX_UNIT_REGISTRY& entexRegistry();

// Sets every field to its default and fixes the unit numbers: the named units end at the base unit,
// the tracked ones follow it. runProgram has done this with 1000.
void ENTEX_INIT(int baseUnit = 0);

// The file behind a unit that is open. Take the reference once before a loop.
FileUnit& fileUnit(int unit);
// The same before the unit is open; for the opener.
FileUnit& closedFileUnit(int unit);

// Mode codes: open.h. True when a unit was opened; asks, retries or ends the run before it gives
// up.
bool ENTEX_OPEN_FREE_UNIT(int& unit, std::string_view mode, std::string_view name,
                          int recordLength = 4);
// The unit that has the file open, or has it open for writing; 0 when none has.
int openUnit(std::string_view name, bool forWriting = false);
// Closes the unit and sets the variable to 0. A failed write is an ERROR that ends the run.
void ENTEX_CLOSE_UNIT(int& unit);
void ENTEX_CLOSE_ALL_UNITS();
// The same without a word, for the end of a run or of a piece of its work: the first `kept` files
// that the run has opened are left alone. False when a file isn't whole.
bool closeOpenFiles(std::int64_t kept = 0);
std::int64_t openedFileCount();  // since the start of the run
int ENTEX_UNIT_KIND(int unit);

// One of the eight units that stand before the tracked ones, for library/files/named_units.h.
int namedUnit(int slot);
void openNamedUnit(int& unit, std::string& name, std::string_view mode, std::string_view label);

}  // namespace vortan
