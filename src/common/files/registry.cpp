#include "common/files/registry.h"

#include <algorithm>
#include <utility>

#include "common/files/claims.h"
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

constexpr int namedCount = std::tuple_size_v<decltype(ENTEX_UNIT_REGISTRY::unitNames)>;
constexpr int trackedCount = 1000;

struct Entry {
  FileUnit file;
  int kind = 0;             // of a tracked unit
  std::int64_t opened = 0;  // its number among the files that the run has opened; 0: closed
  std::string place;        // that of all names that lead to the file
};

struct Units {
  int base = 9;
  std::int64_t openedCount = 0;
  std::array<Entry, namedCount + trackedCount> entries;  // the named units come first

  int unitOf(std::size_t index) const { return base - namedCount + 1 + static_cast<int>(index); }
  Entry* find(int unit) {
    const int index = unit - unitOf(0);
    const bool known = index >= 0 && index < namedCount + trackedCount;
    return known ? &entries[static_cast<std::size_t>(index)] : nullptr;
  }
};

Units& units() {
  static Units all;
  return all;
}

[[noreturn]] void bailOut(std::string_view reason) {
  failRun(joined(reason, "  Bailing out.  Please contact ", supportAddress));
}

void noteOpened(Entry& entry, bool isOpen) {
  entry.opened = isOpen ? ++units().openedCount : 0;
  entry.place = isOpen ? pathCanonical(entry.file.name()) : "";
}

// What a close leaves to say: the reason why the file isn't whole.
bool closeEntry(Entry& entry) {
  entry.opened = 0;
  if (entry.file.close() || outputsAreGivenUp()) return true;
  msgWrite(1, joined("ERROR - File \"", entry.file.name(),
                     "\" could not be read or written to its end: ", entry.file.error(), "."));
  return false;
}

int kindOf(std::string_view name) {
  const std::string extension = pathExtension(name);
  if (extension == ".mif") return 101;
  if (extension == ".mid") return 102;
  return extension == ".12da" ? 111 : 0;
}

}  // namespace

ENTEX_UNIT_REGISTRY& entexRegistry() {
  static ENTEX_UNIT_REGISTRY registry;
  return registry;
}

void ENTEX_INIT(int baseUnit) {
  entexRegistry() = {};
  units().base = baseUnit >= 10 ? baseUnit : 9;
  for (Entry& entry : units().entries) entry = {};
  forgetClaims();
}

FileUnit& fileUnit(int unit) {
  Entry* entry = units().find(unit);
  if (!entry || !entry->file.isOpen()) {
    shouldNotBeHere(joined("fileUnit ", strFromInt(unit)));
  }
  return entry->file;
}

FileUnit& closedFileUnit(int unit) { return units().find(unit)->file; }

int openUnit(std::string_view name, bool forWriting) {
  const std::string place = pathCanonical(name);
  for (std::size_t i = 0; i < units().entries.size(); ++i) {
    const Entry& entry = units().entries[i];
    if (!entry.opened || (forWriting && !entry.file.isOutput())) continue;
    if (entry.place == place) return units().unitOf(i);
  }
  return 0;
}

bool ENTEX_OPEN_FREE_UNIT(int& unit, std::string_view mode, std::string_view name,
                          int recordLength) {
  if (strIsBlank(name)) bailOut("Empty filename specified.");
  entexRegistry().directRecordLength = recordLength;
  const auto tracked = units().entries.begin() + namedCount;
  const auto entry =
      std::find_if(tracked, units().entries.end(), [](const Entry& e) { return !e.opened; });
  if (entry == units().entries.end()) bailOut("Exceeded open file limit.");

  unit = units().unitOf(static_cast<std::size_t>(entry - units().entries.begin()));
  std::string opened(name);
  ENTEX_OPEN(unit, opened, mode, "");
  entry->kind = kindOf(opened);
  noteOpened(*entry, unit != 0);
  return unit != 0;
}

void ENTEX_CLOSE_UNIT(int& unit) {
  Entry* entry = units().find(unit);
  if (!entry || !entry->opened) return;
  ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  const int closed = std::exchange(unit, 0);
  if (closed == registry.logUnit) registry.logUnit = 0;
  if (!closeEntry(*entry)) failRun();
  std::string line = "...Closed File Unit:";
  appendFixed(line, closed, 4);
  if (registry.echoAll || registry.echoToConsole) printLine(line);
  noteInLog(line);
}

std::int64_t openedFileCount() { return units().openedCount; }

bool closeOpenFiles(std::int64_t kept) {
  if (kept == 0) {
    entexRegistry().logUnit = 0;
    msgSetLog({});
    msgSetFile({});
  }
  bool whole = true;
  for (Entry& entry : units().entries) {
    if (entry.opened > kept) whole = closeEntry(entry) && whole;
  }
  return whole;
}

void ENTEX_CLOSE_ALL_UNITS() {
  printLine();
  announce("Closing all file units...");
  if (!closeOpenFiles()) failRun();
}

int ENTEX_UNIT_KIND(int unit) {
  const Entry* entry = units().find(unit);
  return entry ? entry->kind : 0;
}

int namedUnit(int slot) { return units().unitOf(static_cast<std::size_t>(slot - 1)); }

void openNamedUnit(int& unit, std::string& name, std::string_view mode, std::string_view label) {
  Entry& entry = *units().find(unit);
  ENTEX_OPEN(unit, name, mode, label);
  noteOpened(entry, unit != 0);
}

}  // namespace vortan
