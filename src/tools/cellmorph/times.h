// How long the run has read and written files, for -timeit.
#pragma once

#include <chrono>
#include <string>

namespace vortan::cellmorph {

struct RunTimes {
  double reading = 0.0;  // seconds
  double writing = 0.0;
};
RunTimes& runTimes();

// What a run that did its work ends with.
std::string lastWords(bool withTimes);

// Adds the time of its life to a total.
class Stopwatch {
 public:
  explicit Stopwatch(double& total) : total_(total) {}
  Stopwatch(const Stopwatch&) = delete;
  Stopwatch& operator=(const Stopwatch&) = delete;
  ~Stopwatch() { total_ += std::chrono::duration<double>(Clock::now() - start_).count(); }

 private:
  using Clock = std::chrono::steady_clock;
  double& total_;
  Clock::time_point start_ = Clock::now();
};

}  // namespace vortan::cellmorph
