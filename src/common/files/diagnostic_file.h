// A small file that tells a forecasting system how the run ended, with its last 20 messages. There
// is none unless a program asks for it:
//
//   fewsInitialise({.fileName = "run.xml", .simulationName = "creek", ...});
//
// It is written at the end of the run, also of one that fails. Its lines look like XML but aren't:
// the system that reads them takes them as they are.
#pragma once

#include <string>

#include "common/text/calendar.h"

namespace vortan {

struct FewsDescription {
  std::string fileName;
  std::string simulationName{}, controlFile{}, logFile{}, version{}, computerName{};
  std::string startTime{}, timeOffset{};  // left out when blank
};
void fewsInitialise(FewsDescription description);
void fewsFormatDateTime(const DateRecord& start, int minutesFromUtc);

// Writes the file while the run goes on. Codes: 1 ERROR, 2 RUNNING, 3 STARTED, 4 only the messages,
// 5 STOPPED, 6 TESTED, 7 UNSTABLE with the messages, 8 to 11 FINISHED, 12 INTERRUPTED.
void fewsWriteDiagnostic(int code);
void fewsWriteAtExit(int exitStatus);

}  // namespace vortan
