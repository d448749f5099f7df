// Work in several threads.
//
// Threads sleep while they wait, so a busy machine isn't held up. An exception, the end of a run
// too, ends its thread's work and reaches the caller when the others have finished theirs.
#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

namespace vortan {

int threadCount();  // as many as there are processors, unless it was set; 1 within inThreads
void setThreadCount(int count);

// Calls work() in the caller's thread and in up to `threads` - 1 others. Within such work it is
// called in the caller's thread only: the others are busy.
void inThreads(std::int64_t threads, const std::function<void()>& work);

// Calls work(from, to) for ranges that together make up 0 to count. They don't depend on the number
// of threads. Their size is what is worth a thread: the usual one suits numbers in memory.
void forRanges(std::int64_t count, const std::function<void(std::int64_t, std::int64_t)>& work,
               std::int64_t rangeSize = 1 << 18);

// Calls work(state, number) for 0 to count in any order. Each thread has a state of its own.
template <typename NewState, typename Work>
void inAnyOrder(std::int64_t count, const NewState& newState, const Work& work) {
  std::atomic<std::int64_t> next = 0;
  inThreads(std::min<std::int64_t>(count, threadCount()), [&] {
    auto state = newState();
    for (std::int64_t number = next++; number < count; number = next++) work(state, number);
  });
}
// The same without a state: work(number).
template <typename Work>
void inAnyOrder(std::int64_t count, const Work& work) {
  inAnyOrder(
      count, [] { return 0; }, [&](int, std::int64_t number) { work(number); });
}

// Calls work(), whose calls within calls may take up to so many bytes.
void withStack(std::size_t bytes, const std::function<void()>& work);

// The order in which pieces pass that were made in any order. For inOrder.
class Turns {
 public:
  // Waits until it is the piece's turn. False when there will be none, because another has failed.
  bool wait(std::int64_t number);
  void pass();
  void giveUp();

 private:
  std::mutex mutex_;
  std::condition_variable changed_;
  std::int64_t next_ = 0;
  bool givenUp_ = false;
};

// For what has an order, such as a WARNING: does it at once or, while a piece is made for inOrder,
// right before that piece is passed on.
void inTurn(std::function<void()> work);
// Makes a piece; the result is what it has left to do in its turn.
std::vector<std::function<void()>> leftForTurn(const std::function<void()>& make);

// Makes pieces 0 to count in several threads and passes them on one by one, in order:
//   inOrder(pieces, [] { return std::string(); },                       // for each thread
//           [&](std::string& text, std::int64_t piece) { ... },         // makes a piece
//           [&](std::string& text, std::int64_t) { out.write(text); });
// What is left to do for a piece that was passed on runs side by side again.
template <typename NewState, typename Make, typename PassOn, typename Finish>
void inOrder(std::int64_t count, const NewState& newState, const Make& make, const PassOn& passOn,
             const Finish& finish) {
  std::atomic<std::int64_t> next = 0;
  Turns turns;
  inThreads(std::min<std::int64_t>(count, threadCount()), [&] {
    try {
      auto state = newState();
      for (std::int64_t number = next++; number < count; number = next++) {
        const auto left = leftForTurn([&] { make(state, number); });
        if (!turns.wait(number)) return;
        for (const std::function<void()>& work : left) work();
        passOn(state, number);
        turns.pass();
        finish(state, number);
      }
    } catch (...) {
      turns.giveUp();
      throw;
    }
  });
}
template <typename NewState, typename Make, typename PassOn>
void inOrder(std::int64_t count, const NewState& newState, const Make& make, const PassOn& passOn) {
  inOrder(count, newState, make, passOn, [](const auto&, std::int64_t) {});
}

}  // namespace vortan
