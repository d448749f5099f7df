/*
 * Writes a small file of tagged lines that tells how a run is getting on: its names, start time,
 * status and latest messages. fewsInitialise() must come first; it sets the description, without
 * which the other functions do nothing. From then on keep() gathers messages as they are issued,
 * and writeFile() puts the whole file together anew at each call. fewsWriteAtExit() writes the
 * last state and drops the description.
 */
#include "common/files/diagnostic_file.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>

#include "common/files/file_unit.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

std::optional<FewsDescription> description;
std::deque<std::string> lastMessages;  // the newest first

void keep(const MessageRecord& message) {
  if (message.kind == MessageKind::none || message.kind == MessageKind::information) return;
  lastMessages.push_front(message.text);
  // The 21st message pushes out the oldest.
  if (lastMessages.size() > 20) lastMessages.pop_back();
}

std::string element(std::string_view name, std::string text) {
  // A message may have several lines, but an element takes one.
  std::ranges::replace(text, '\n', ' ');
  return joined("    <", name, ">", strTrim(text), "</", name, ">\n");
}

void writeFile(std::string_view status, bool withMessages) {
  // Callers check first that there is a description.
  const FewsDescription& run = *description;
  std::string text =
      joined("<VORTAN LOGGING>\n", element("Simulation Name", run.simulationName),
             element("Control File", run.controlFile), element("Log File", run.logFile),
             element("VORTAN Version", run.version), element("Computer Name", run.computerName));
  if (!strIsBlank(run.startTime))
    text += element("Start Time", run.startTime) + element("Time Offset", run.timeOffset);
  if (!status.empty()) text += element("Simulation Status", std::string(status));
  if (withMessages)
    for (const std::string& message : lastMessages) text += element("message", message);
  text += "</VORTAN LOGGING>\n";

  FileUnit file;
  if (file.open(run.fileName, FileUnit::Access::replace)) {
    file.write(text);
    // Closing can fail, too, so the file counts as written when that has succeeded.
    if (file.close()) return;
  }
  printLine("WARNING - The diagnostic file ", run.fileName, " could not be written: ", file.error(),
            ".");
}

}  // namespace

void fewsInitialise(FewsDescription about) {
  static bool isListening = false;
  // The listener stays for the life of the program. A second run in it must not add another, or
  // its messages would be kept twice.
  if (!std::exchange(isListening, true)) msgAddListener(keep);
  description = std::move(about);
  lastMessages.clear();
}

void fewsFormatDateTime(const DateRecord& start, int minutesFromUtc) {
  // Changes the description alone; the time reaches the file when it is next written.
  if (!description) return;
  const auto padded = [](int number) { return strFromIntPadded(number, 2); };
  description->startTime =
      joined(strFromIntPadded(start.year, 4), "-", padded(start.month), "-", padded(start.day), " ",
             padded(start.hour), ":", padded(start.minute), ":", padded(start.second));
  description->timeOffset = joined("UTC Offset ", strFromInt(minutesFromUtc), " minutes");
}

void fewsWriteDiagnostic(int code) {
  // The code is the position in this table: 7 is "UNSTABLE". With a blank one, as for 0 and 4, or
  // a code outside the table, the status element is left out.
  constexpr std::string_view statuses[] = {
      "",         "ERROR",    "RUNNING",  "STARTED",  "",         "STOPPED",    "TESTED",
      "UNSTABLE", "FINISHED", "FINISHED", "FINISHED", "FINISHED", "INTERRUPTED"};
  if (!description) return;
  const bool isKnown = code >= 0 && code < std::ssize(statuses);
  // Code 4 thus writes the messages without a status.
  writeFile(isKnown ? statuses[code] : "", code == 4 || code == 7);
}

void fewsWriteAtExit(int exitStatus) {
  if (description) writeFile(exitStatus == 0 ? "FINISHED" : "ERROR", true);
  // Later calls find no description and leave the final file as it is, until fewsInitialise() is
  // called again.
  description.reset();
}

}  // namespace vortan
