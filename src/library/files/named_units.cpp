/*
 * Gives the registry's numbered slots their file names and opens them. Slots count from 1, and the
 * names live in the registry, so one call can set a name that a later one opens. The functions
 * that open a slot end in OPENER, which does the checks; ENTEX_OPEN_PREFIXED opens a free unit
 * instead.
 */
#include "library/files/named_units.h"

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {

namespace {

bool isSlot(int slot) {
  return slot >= 1 && slot <= static_cast<int>(entexRegistry().unitNames.size());
}
std::string& nameOf(int slot) {
  return entexRegistry().unitNames[static_cast<std::size_t>(slot - 1)];
}

// The first unit's name gives the others theirs: "I_run.txt" and "run.txt" both give "O_run.txt".
std::string nameWithoutPrefix() {
  const std::string& name = nameOf(1);
  // Any single character before "_" counts as a prefix; "ab_run.txt" stays whole.
  return name.size() >= 2 && name[1] == '_' ? name.substr(2) : name;
}

}  // namespace

void OPENER(int slot, int& unit, std::string_view mode, std::string_view label, int required) {
  if (!isSlot(slot)) failRunAtOnce("Incorrect file number - OPENER");
  const int named = namedUnit(slot);
  if (closedFileUnit(named).isOpen()) failRunAtOnce("File already opened - OPENER");
  // An empty name ends the run here when `required` is 0 or less; otherwise it goes on to
  // openNamedUnit.
  if (required <= 0 && !NAMED(slot)) failRun();
  unit = named;
  openNamedUnit(unit, nameOf(slot), mode, label);
}

void ENTEX_SET_NAME_AND_OPEN(int slot, int& unit, std::string_view name, std::string_view mode,
                             std::string_view label, int required) {
  // A wrong slot is passed over here because OPENER ends the run for it.
  if (isSlot(slot)) nameOf(slot) = strTrimRight(name);
  OPENER(slot, unit, mode, label, required);
}

void ENTEX_DERIVE_NAME_AND_OPEN(int slot, int& unit, std::string_view mode, std::string_view label,
                                int required, std::string_view prefix) {
  if (isSlot(slot) && !NAMED(slot)) nameOf(slot) = joined(prefix, nameWithoutPrefix());
  OPENER(slot, unit, mode, label, required);
}

void ENTEX_OPEN_PREFIXED(int& unit, std::string_view mode, std::string_view prefix,
                         std::string_view suffix) {
  // "I_run.txt" in slot 1 and the prefix "O_" give "O_run.txt" plus the suffix, which thus follows
  // the extension.
  const std::string name =
      joined(strRemoveBlanks(prefix), nameWithoutPrefix(), strRemoveBlanks(suffix));
  ENTEX_OPEN_FREE_UNIT(unit, mode, name);
}

void ENTEX_OPEN_INPUT_OUTPUT() {
  int unit = 0;
  OPENER(1, unit, "I ", "input", 1);
  OPENER(2, unit, "F ", "output", 1);
}

void ENTEX_CLEAR_NAME(int slot) {
  if (isSlot(slot)) nameOf(slot).clear();
}

bool NAMED(int slot) {
  if (!isSlot(slot)) failRunAtOnce("Invalid file number - NAMED");
  return !nameOf(slot).empty();
}

std::string GETNAM(int slot) {
  if (!isSlot(slot)) failRunAtOnce("Invalid file number - GETNAM");
  return nameOf(slot);
}

}  // namespace vortan
