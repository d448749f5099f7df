#include "common/files/retry.h"

#include <chrono>
#include <thread>

#include "common/files/logger.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

// On the console, and to a program that keeps a log.
void show(std::string_view line) {
  if (!sharedLogger().isOnConsole()) printLine(line);
  sharedLogger().flushLine(line);
}

}  // namespace

int fileRetryDelaySeconds = 30;
int fileRetryMaxCount = 40;

void waitBetweenAttempts() {
  consoleFlush();
  std::this_thread::sleep_for(std::chrono::seconds(fileRetryDelaySeconds));
}

RETRYBASE::Result RETRYBASE::runWithRetry() {
  for (int retry = 0; retry <= fileRetryMaxCount; ++retry) {
    const Result result = attempt();
    if (result == done) return done;
    if (result == givenUp) {
      show(joined(operationName_, " aborted."));
      return givenUp;
    }
    if (retry == fileRetryMaxCount) break;
    show(joined(operationName_, " failed.  ", failureDetail_));
    show(joined("    Retrying in ", strFromInt(fileRetryDelaySeconds), " seconds. (Retry ",
                strFromInt(retry + 1), " of ", strFromInt(fileRetryMaxCount), ")"));
    waitBetweenAttempts();
  }
  show(joined("Operation ", operationName_, " failed."));
  show("Exceeded maximum number of retries.");
  return failed;
}

}  // namespace vortan
