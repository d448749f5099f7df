#include "common/files/embedding.h"

#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan {

namespace {
bool exitFlagInstalled = false;
bool exitFlag = false;
}  // namespace

void ENTEX_EXITS() {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  const int status = registry.useStoredExitStatus ? registry.exitStatus : 0;
  if (status != 0) ENTEX_SET_HOST_STATUS(-66871011);
  throw RunEnd{.status = status, .pause = true};
}

void do_exit() {
  if (!exitFlagInstalled) ENTEX_EXITS();
  exitFlag = true;
}

void ENTEX_EXIT_WITH_CODE(int status) {
  if (entexRegistry().useStoredExitStatus) entexRegistry().exitStatus = status;
  do_exit();
}

void ENTEX_INSTALL_EXIT_FLAG() {
  exitFlagInstalled = true;
  exitFlag = false;
}

bool exitRequested() { return exitFlag; }

void ENTEX_SET_HOST_STATUS_POINTER(std::int64_t* status) { entexRegistry().hostStatus = status; }

void ENTEX_SET_HOST_STATUS(std::int64_t value) {
  if (entexRegistry().hostStatus) *entexRegistry().hostStatus = value;
}

void ENTEX_PRINT_HOST_STATUS() {
  if (!entexRegistry().hostStatus) return;
  std::string text;
  appendFixed(text, *entexRegistry().hostStatus, 12);
  printLine(text);
}

}  // namespace vortan
