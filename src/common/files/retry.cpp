#include "common/files/retry.h"

#include <chrono>
#include <thread>

#include "common/text/numbers.h"
#include "host/console.h"

namespace vortan {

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
      printLine(operationName_, " aborted.");
      return givenUp;
    }
    if (retry == fileRetryMaxCount) break;
    printLine(operationName_, " failed.  ", failureDetail_);
    printLine("    Retrying in ", strFromInt(fileRetryDelaySeconds), " seconds. (Retry ",
              strFromInt(retry + 1), " of ", strFromInt(fileRetryMaxCount), ")");
    waitBetweenAttempts();
  }
  printLine("Operation ", operationName_, " failed.");
  printLine("Exceeded maximum number of retries.");
  return failed;
}

}  // namespace vortan
