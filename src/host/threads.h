// Work in several threads.
//
// Threads sleep while they wait, so a busy machine isn't held up. An exception, the end of a run
// too, ends its thread's work and reaches the caller when the others have finished theirs.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>

namespace vortan {

int threadCount();  // as many as there are processors, unless it was set
void setThreadCount(int count);

// Calls work() in the caller's thread and in up to `threads` - 1 others.
void inThreads(std::int64_t threads, const std::function<void()>& work);

// Calls work(from, to) for ranges that together make up 0 to count. They don't depend on the number
// of threads.
void forRanges(std::int64_t count, const std::function<void(std::int64_t, std::int64_t)>& work);

// Lets pieces that are made in any order pass one by one, by number.
class Turns {
 public:
  void wait(std::int64_t number) {
    std::unique_lock lock(mutex_);
    passed_.wait(lock, [&] { return next_ == number; });
  }
  void pass() {
    {
      const std::scoped_lock lock(mutex_);
      ++next_;
    }
    passed_.notify_all();
  }

 private:
  std::mutex mutex_;
  std::condition_variable passed_;
  std::int64_t next_ = 0;
};

}  // namespace vortan
