// Names are "what is done/who does it"; the suite's own routine comes first (bench/compare).
#include <benchmark/benchmark.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "common/files/file_unit.h"
#include "common/text/numbers.h"

namespace vortan {

namespace {

constexpr int count = 10'000'000;

// Water depths with 3 decimals, 0.000 to 99.999, in no order.
double depth(int index) { return static_cast<double>(index * 7919LL % 100'000) / 1000.0; }

const std::string& numberText() {
  static const std::string text = [] {
    std::string all(count * 8, ' ');
    char* out = all.data();
    for (int i = 0; i < count; ++i) {
      out = writeDecimals(out, depth(i), 3);
      *out++ = ' ';
    }
    all.resize(static_cast<std::size_t>(out - all.data()));
    return all;
  }();
  return text;
}

template <typename Read>
void readNumbers(benchmark::State& state, const Read& read) {
  const std::string& text = numberText();
  for (auto _ : state) {
    double sum = 0.0;
    const char* const end = text.data() + text.size();
    for (const char* at = text.data(); at < end; ++at) at = read(at, end, sum);
    benchmark::DoNotOptimize(sum);
  }
}

template <typename Write>
void writeNumbers(benchmark::State& state, const Write& write) {
  std::vector<char> text(count * 8 + 400);
  for (auto _ : state) {
    char* out = text.data();
    for (int i = 0; i < count; ++i) {
      out = write(out, depth(i));
      *out++ = ' ';
    }
    benchmark::DoNotOptimize(text.data());
  }
}

class LineFile {
 public:
  LineFile() {
    std::FILE* file = std::fopen(name.c_str(), "w");
    for (int i = 0; i < count; ++i) std::fprintf(file, "%d,%.3f\n", i, depth(i));
    std::fclose(file);
  }
  ~LineFile() { std::filesystem::remove(name); }

  const std::string name = std::filesystem::temp_directory_path() /
                           ("vortan-lines-" + std::to_string(std::random_device()()) + ".csv");
};

void readLines(benchmark::State& state) {
  const LineFile file;
  for (auto _ : state) {
    FileUnit unit;
    unit.open(file.name, FileUnit::Access::read);
    int lines = 0;
    for (std::string_view line; unit.readLine(line);) ++lines;
    if (lines != count) state.SkipWithError("lines are missing");
  }
}

void countLines(benchmark::State& state) {
  const LineFile file;
  const std::string command = "wc -l '" + file.name + "' >/dev/null";
  for (auto _ : state) {
    if (std::system(command.c_str()) != 0) state.SkipWithError("wc failed");
  }
}

}  // namespace

BENCHMARK(readLines)->Name("read 10^7 lines/FileUnit")->UseRealTime();
BENCHMARK(countLines)->Name("read 10^7 lines/wc -l")->UseRealTime();

BENCHMARK_CAPTURE(readNumbers, , [](const char* at, const char* end, double& sum) {
  double value = 0.0;
  at = parseNumber(at, end, value);
  sum += value;
  return at;
})->Name("read 10^7 numbers/parseNumber");
BENCHMARK_CAPTURE(readNumbers, , [](const char* at, const char*, double& sum) -> const char* {
  char* next;
  sum += std::strtod(at, &next);
  return next;
})->Name("read 10^7 numbers/strtod");

BENCHMARK_CAPTURE(writeNumbers, , [](char* out, double value) {
  return writeDecimals(out, value, 3);
})->Name("write 10^7 numbers/writeDecimals");
BENCHMARK_CAPTURE(writeNumbers, , [](char* out, double value) {
  return out + std::snprintf(out, 32, "%.3f", value);
})->Name("write 10^7 numbers/snprintf");

}  // namespace vortan
