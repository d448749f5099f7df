/*
 * Runs the retry loop on an operation whose results are scripted beforehand, and the wait for a
 * locked result file on a lock that the test itself holds, and compares the console text to the
 * letter. The fixture sets the shared delay to zero and the limit to two before a test and writes
 * 30 and 40 afterwards, so nothing waits and the expected texts can name both numbers.
 */
#include "common/files/retry.h"

#include <gtest/gtest.h>

#include <functional>

#include "common/files/logger.h"
#include "host/file.h"
#include "library/files/retry.h"
#include "support/program.h"

namespace vortan::test {

namespace {

class RetryTest : public testing::Test {
 protected:
  void SetUp() override {
    fileRetryDelaySeconds = 0;
    fileRetryMaxCount = 2;
  }
  void TearDown() override {
    fileRetryDelaySeconds = 30;
    fileRetryMaxCount = 40;
  }
};

struct Scripted : RETRYBASE {
  explicit Scripted(std::vector<Result> results)
      : RETRYBASE("Open it", "Is it locked?"), results_(std::move(results)) {}
  // An attempt beyond the script makes at() throw, so a loop that runs too long fails the test.
  Result attempt() override { return results_.at(made++); }

  std::size_t made = 0;

 private:
  std::vector<Result> results_;
};

// Captures in GoogleTest can't be nested, so the action must not call this function itself.
std::string shown(const std::function<void()>& action) {
  testing::internal::CaptureStdout();
  action();
  fflush(stdout);
  return testing::internal::GetCapturedStdout();
}

}  // namespace

TEST_F(RetryTest, ShowsEachAttemptThatFailed) {
  using enum RETRYBASE::Result;
  const std::string first =
      "Open it failed.  Is it locked?\n    Retrying in 0 seconds. (Retry 1 of 2)\n";
  const std::string second =
      "Open it failed.  Is it locked?\n    Retrying in 0 seconds. (Retry 2 of 2)\n";
  // The limit counts retries, not attempts: with two allowed, three failures use up the script,
  // and the third prints the closing text in place of another retry. A givenUp result ends the
  // loop without a further try.
  const struct {
    std::vector<RETRYBASE::Result> attempts;
    RETRYBASE::Result result;
    std::string text;
  } cases[] = {
      {{done}, done, ""},
      {{failed, done}, done, first},
      {{failed, givenUp}, givenUp, first + "Open it aborted.\n"},
      {{failed, failed, failed},
       failed,
       first + second + "Operation Open it failed.\nExceeded maximum number of retries.\n"},
  };
  for (const auto& c : cases) {
    Scripted operation(c.attempts);
    EXPECT_EQ(shown([&] { EXPECT_EQ(operation.runWithRetry(), c.result); }), c.text);
    EXPECT_EQ(operation.made, c.attempts.size());
  }
}

TEST_F(RetryTest, ShowsItsLinesToTheSharedLogger) {
  using enum RETRYBASE::Result;
  for (const bool isOnConsole : {false, true}) {
    // Both rounds start from a fresh logger, so that a line kept in the first can't satisfy the
    // second.
    sharedLogger() = {};
    sharedLogger().configureLogger(0, isOnConsole, true);
    EXPECT_EQ(shown([] { Scripted({givenUp}).runWithRetry(); }), "Open it aborted.\n");
    EXPECT_EQ(sharedLogger().keptText(), "Open it aborted.\n");
  }
  // The logger is shared by the whole process; later tests must not find this configuration.
  sharedLogger() = {};
}

TEST_F(RetryTest, WaitsForALockedResultFile) {
  const TemporaryFolder folder;
  const std::string name = folder.path("run.xmdf");
  // A file that doesn't exist yet, or one that nobody has locked, is no reason to wait or to
  // print.
  EXPECT_EQ(shown([&] { xmdfWaitForAccess(name); }), "");
  folder.write("run.xmdf", "");
  EXPECT_EQ(shown([&] { xmdfWaitForAccess(name); }), "");
  // This handle keeps its lock until the test ends, so both rechecks find the file taken and the
  // wait gives up.
  File other;
  ASSERT_TRUE(other.open(name, File::Mode::update) && other.lockAlone());
  EXPECT_EQ(shown([&] { xmdfWaitForAccess(name); }),
            "\nXMDF File is opened by another application. Please close the file so VORTAN can "
            "continue.\n\n"
            "Recheck XMDF file in 0 seconds (Attempt 1)...\n\n"
            "Recheck XMDF file in 0 seconds (Attempt 2)...\n\n"
            "Exceeded maximum number of retries (2).\n");
}

}  // namespace vortan::test
