#include "common/files/registry.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <filesystem>
#include <optional>
#include <utility>

#include "common/files/open.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

namespace {

constexpr int firstUnit = 1001;

struct Entry {
  FileUnit file;
  bool open = false;
};
std::array<Entry, 1000>& entries() {
  static std::array<Entry, 1000> all;
  return all;
}

Entry* find(int unit) {
  const auto index = static_cast<std::size_t>(unit - firstUnit);
  return unit >= firstUnit && index < entries().size() ? &entries()[index] : nullptr;
}
int unitOf(const Entry& entry) { return firstUnit + static_cast<int>(&entry - entries().data()); }

[[noreturn]] void stop(std::string_view text) {
  printLine(text);
  throw RunEnd{1};
}

// For the ends that leave the caller no way on: the text, and a chance to read it.
[[noreturn]] void bailOut(std::string_view reason) {
  const std::string text = joined(reason, "  Bailing out.  Please contact ", supportAddress);
  if (!entexRegistry().messageBoxMode) {
    printLine();
    announceLoudly(text);
  }
  if (entexRegistry().messageBoxMode || !entexRegistry().noConsoleMode) {
    ask({Question::Kind::pause, "\nPress Enter to Close\n", "", text});
  }
  throw RunEnd{1};
}

// What a close leaves to say: the reason why the file isn't whole.
bool closeEntry(Entry& entry) {
  entry.open = false;
  if (entry.file.close() || outputsAreGivenUp()) return true;
  msgWrite(1, joined("ERROR - File \"", entry.file.name(),
                     "\" could not be read or written to its end: ", entry.file.error(), "."));
  return false;
}

}  // namespace

ENTEX_UNIT_REGISTRY& entexRegistry() {
  static ENTEX_UNIT_REGISTRY registry;
  return registry;
}

void ENTEX_INIT() {
  entexRegistry() = {};
  for (Entry& entry : entries()) entry = {};
  forgetClaimedNames();
}

FileUnit& fileUnit(int unit) {
  Entry* entry = find(unit);
  if (!entry || !entry->file.isOpen()) {
    stop(joined("Should not be here [fileUnit ", strFromInt(unit), "] - please contact ",
                supportAddress, "."));
  }
  return entry->file;
}

FileUnit& closedFileUnit(int unit) { return find(unit)->file; }

int openUnit(std::string_view name, bool forWriting) {
  const std::string place = pathCanonical(name);
  for (const Entry& entry : entries()) {
    if (!entry.open || (forWriting && !entry.file.isOutput())) continue;
    if (pathCanonical(entry.file.name()) == place) return unitOf(entry);
  }
  return 0;
}

bool ENTEX_OPEN_FREE_UNIT(int& unit, std::string_view mode, std::string_view name) {
  if (strIsBlank(name)) bailOut("Empty filename specified.");
  const auto entry =
      std::find_if(entries().begin(), entries().end(), [](const Entry& e) { return !e.open; });
  if (entry == entries().end()) bailOut("Exceeded open file limit.");

  unit = unitOf(*entry);
  std::string opened(name);
  ENTEX_OPEN(unit, opened, mode, "");
  entry->open = unit != 0;
  return entry->open;
}

void ENTEX_CLOSE_UNIT(int& unit) {
  Entry* entry = find(unit);
  if (!entry || !entry->open) return;
  ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  const int closed = std::exchange(unit, 0);
  if (closed == registry.logUnit) registry.logUnit = 0;
  if (!closeEntry(*entry)) do_exit();
  std::string line = "...Closed File Unit:";
  appendFixed(line, closed, 4);
  if (registry.echoAll || registry.echoToConsole) printLine(line);
  noteInLog(line);
}

bool closeOpenFiles() {
  entexRegistry().logUnit = 0;
  msgSetLogUnit(0);
  msgSetFileUnit(0);
  bool whole = true;
  for (Entry& entry : entries()) {
    if (entry.open) whole = closeEntry(entry) && whole;
  }
  return whole;
}

namespace {

// Seconds: the files of one copied set differ by less.
std::optional<std::int64_t> saveTime(std::string_view name) {
  std::error_code failure;
  const auto time = std::filesystem::last_write_time(name, failure).time_since_epoch();
  if (failure) return {};
  return std::chrono::floor<std::chrono::seconds>(time).count();
}

}  // namespace

bool ENTEX_CHECK_SAVE_DATE(std::string_view first, std::string_view second, bool isError,
                           int messageUnit, int& firstUnit, int& secondUnit) {
  const auto report = [messageUnit](std::string_view line) {
    printLine(line);
    if (messageUnit >= 1) fileUnit(messageUnit).writeLine(line);
  };
  print("Checking save date is later than that of ", second, "...");
  const std::string_view kind = isError ? "ERROR 0004" : "WARNING 0004";
  const auto firstTime = saveTime(first);
  const auto secondTime = saveTime(second);
  if (!secondTime) {
    printLine("NOT OK");
    report(joined(kind, " - Could not access save date of \"", first, "\" to check with \"", second,
                  "\""));
    if (isError) do_exit();
    return true;
  }
  if (firstTime >= secondTime) {
    printLine("OK");
    return true;
  }
  printLine("NOT OK");
  const std::string late =
      joined(kind, " - Save date of \"", second, "\" file is later than that of \"", first, "\"");
  report(late);
  if (!isError) return true;

  ENTEX_CLOSE_UNIT(firstUnit);
  ENTEX_CLOSE_UNIT(secondUnit);
  const std::string_view advice =
      "Re-export mif file, or use CHECK MI SAVE DATE == WARNING or OFF to suppress check.";
  report(advice);
  const std::string both = joined(late, "\n", advice);
  ask({Question::Kind::retry, "Re-export mif file and press Enter, or close window. ", both, both,
       BoxStyle::retryCancel});
  return false;
}

}  // namespace vortan
