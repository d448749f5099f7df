/*
 * Repeats file operations with a pause between attempts. xmdfErrorRetry leaves the repeating to
 * its caller and so counts in xmdfRetryCount, which lasts between calls; the waiting functions
 * loop themselves and count afresh. When the attempts are used up, waitForAccess gives a message
 * and returns, while xmdfErrorRetry and waitToWrite end the run.
 */
#include "library/files/retry.h"

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/retry.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/file.h"

namespace vortan {

namespace {

int xmdfRetryCount = 0;

void announceWait(std::string_view operation, int attempt) {
  msgWrite(1, joined(operation, " in ", strFromInt(fileRetryDelaySeconds), " seconds (Attempt ",
                     strFromInt(attempt), ")..."));
  waitBetweenAttempts();
}

void report(std::string_view text, std::string_view detail) {
  messageRecord().text = strTrim(text);
  messageRecord().composition[0] = detail;
  msgWrite(1);
}

}  // namespace

void xmdfRetryCounterReset() { xmdfRetryCount = 0; }

void xmdfErrorRetry(int errorCode, std::string_view text) {
  report(text, joined("XMDF Error = ", strFromInt(errorCode),
                      ".  Check disk space, file access or locked by another application."));
  // With a maximum of 3, failures 1 to 3 wait and the 4th ends the run.
  if (++xmdfRetryCount > fileRetryMaxCount) {
    failRun("XMDF file retry period expired.");
  }
  announceWait("Retry XMDF file operation", xmdfRetryCount);
}

namespace {

void waitForAccess(const std::string& name, std::string_view isInUse, std::string_view recheck) {
  // A file that doesn't exist needs no waiting, so it ends the loop.
  for (int attempt = 1; !findExactFile(name).empty(); ++attempt) {
    File file;
    // Being able to open the file isn't enough; it must also be lockable.
    if (file.open(name, File::Mode::update) && file.lockAlone()) return;
    if (attempt == 1) msgWrite(1, isInUse);
    if (attempt > fileRetryMaxCount) {
      msgWrite(1,
               joined("Exceeded maximum number of retries (", strFromInt(fileRetryMaxCount), ")."));
      return;
    }
    announceWait(recheck, attempt);
  }
}

}  // namespace

void wait_for_xf_file(const std::string& name) {
  waitForAccess(name,
                "XF File is opened by another application (generally another instance of VORTAN).",
                "Recheck XF file");
}

void xmdfWaitForAccess(const std::string& name) {
  waitForAccess(name,
                "XMDF File is opened by another application. Please close the file so VORTAN can "
                "continue.",
                "Recheck XMDF file");
}

namespace {

void waitToWrite(std::string_view text, std::string_view reason, int attempt) {
  report(text, reason);
  if (attempt > fileRetryMaxCount) {
    failRun("XMDF file hit maximum number of retries (FILE RETRY MAX COUNT).");
  }
  announceWait("Retry XMDF file operation", attempt);
}

}  // namespace

void xmdfWaitForWrite(const std::string& name, std::string_view text) {
  // First this program's own unit must be closed. The second loop counts its attempts from 1
  // again.
  for (int attempt = 1; openUnit(name) != 0; ++attempt) {
    waitToWrite(text, "XMDF file opened by another application.", attempt);
  }
  for (int attempt = 1;; ++attempt) {
    // Looked up in each round, because the file can disappear during a wait. A missing file ends
    // the run at once.
    if (findExactFile(name).empty()) {
      report(text, "XMDF does not exist any more!");
      failRun();
    }
    if (File().open(name, File::Mode::update)) return;
    const std::string_view reason =
        "Cannot write data to XMDF file. Check if the file is locked by another application.";
    waitToWrite(text, reason, attempt);
  }
}

}  // namespace vortan
