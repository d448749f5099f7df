// Waiting for files and databases that another program holds for a while.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

extern int fileRetryDelaySeconds;  // 30, between two attempts
extern int fileRetryMaxCount;      // 40, after the first attempt
void waitBetweenAttempts();

// An operation that may fail for a passing reason. An extension supplies the single attempt; the
// loop, the pauses and the lines about them are here: on the console and to sharedLogger().
class RETRYBASE {
 public:
  enum Result { done = 0, failed = 1, givenUp = 2 };

  // The detail is a hint for the user, shown with each failure.
  explicit RETRYBASE(std::string_view operationName, std::string_view failureDetail = {})
      : operationName_(operationName), failureDetail_(failureDetail) {}
  virtual ~RETRYBASE() = default;

  Result runWithRetry();  // `failed` when every attempt did

 protected:
  virtual Result attempt() = 0;  // `failed` asks for another one

 private:
  std::string operationName_;
  std::string failureDetail_;
};

}  // namespace vortan
