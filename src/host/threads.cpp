#include "host/threads.h"

#include <pthread.h>

#include <algorithm>
#include <exception>
#include <new>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

namespace vortan {
namespace {

int wantedThreads = 0;
thread_local bool isWorking = false;  // within inThreads
thread_local std::vector<std::function<void()>>* waiting = nullptr;

}  // namespace

int threadCount() {
  if (isWorking) return 1;
  if (wantedThreads > 0) return wantedThreads;
  static const int processors = static_cast<int>(std::thread::hardware_concurrency());
  return std::max(1, processors);
}

void setThreadCount(int count) { wantedThreads = count; }

void inThreads(std::int64_t threads, const std::function<void()>& work) {
  std::mutex mutex;
  std::exception_ptr problem;
  const auto guarded = [&] {
    const bool before = std::exchange(isWorking, true);
    try {
      work();
    } catch (...) {
      const std::scoped_lock lock(mutex);
      if (!problem) problem = std::current_exception();
    }
    isWorking = before;
  };
  if (isWorking) threads = 1;
  {
    std::vector<std::jthread> others;
    try {
      for (std::int64_t i = 1; i < threads; ++i) others.emplace_back(guarded);
    } catch (const std::system_error&) {
      // No more threads to be had: the others do the work.
    }
    guarded();
  }
  if (problem) std::rethrow_exception(problem);
}

void forRanges(std::int64_t count, const std::function<void(std::int64_t, std::int64_t)>& work,
               std::int64_t rangeSize) {
  const std::int64_t ranges = (count + rangeSize - 1) / rangeSize;
  inAnyOrder(ranges, [&](std::int64_t range) {
    work(range * rangeSize, std::min(count, (range + 1) * rangeSize));
  });
}

void withStack(std::size_t bytes, const std::function<void()>& work) {
  struct Call {
    const std::function<void()>& work;
    std::exception_ptr problem = {};
  } call{work};
  const auto run = [](void* given) -> void* {
    Call& made = *static_cast<Call*>(given);
    try {
      made.work();
    } catch (...) {
      made.problem = std::current_exception();
    }
    return nullptr;
  };
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, bytes);
  pthread_t thread;
  const int failure = pthread_create(&thread, &attributes, run, &call);
  pthread_attr_destroy(&attributes);
  if (failure != 0) throw std::bad_alloc();
  pthread_join(thread, nullptr);
  if (call.problem) std::rethrow_exception(call.problem);
}

void inTurn(std::function<void()> work) {
  if (waiting)
    waiting->push_back(std::move(work));
  else
    work();
}

std::vector<std::function<void()>> leftForTurn(const std::function<void()>& make) {
  struct Restore {
    std::vector<std::function<void()>>* before;
    ~Restore() { waiting = before; }
  };
  std::vector<std::function<void()>> left;
  const Restore restore{std::exchange(waiting, &left)};
  make();
  return left;
}

bool Turns::wait(std::int64_t number) {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [&] { return next_ == number || givenUp_; });
  return !givenUp_;
}

void Turns::pass() {
  const std::scoped_lock lock(mutex_);
  ++next_;
  changed_.notify_all();
}

void Turns::giveUp() {
  const std::scoped_lock lock(mutex_);
  givenUp_ = true;
  changed_.notify_all();
}

}  // namespace vortan
