// Waiting for files and databases that another program holds for a while.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

extern int fileRetryDelaySeconds;  // 30, between two attempts
extern int fileRetryMaxCount;      // 40, after the first attempt

// An operation that may fail for a passing reason. An extension supplies the single attempt; the
// loop, the pauses and the lines on the console are here.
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

// Waits until no other program has a copy of a table open (table_cache.h); goes on when the retries
// are used up.
void wait_for_xf_file(const std::string& name);

// XMDF result files. `text` names the operation in the messages.
//
// Reports a failed operation and waits before the caller tries again; ends the run when the retries
// are used up. Reset the counter after a success.
void xmdfErrorRetry(int errorCode, std::string_view text);
void xmdfRetryCounterReset();
// Waits until no other program has the file open; goes on when the retries are used up.
void xmdfWaitForAccess(const std::string& name);
// Waits until this program has closed the file and it can be written; ends the run when the file
// disappears or the retries are used up.
void xmdfWaitForWrite(const std::string& name, std::string_view text);

}  // namespace vortan
