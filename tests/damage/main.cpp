// Runs the tools on damaged inputs, again and again in one process, and keeps what they don't
// survive: a crash, a hang, gigabytes. For the sanitizer build, by hand before a release:
//
//   script/build sanitize damage && build-sanitize/bin/damage 10     works for ten minutes
//
// Each finding is a folder in build-sanitize/findings, named after the place in the code. It holds
// the inputs and `log`: the command, what the run printed, and the stack. ABRT there means that the
// run was ended from here: it took half a minute, 2 GB of memory or 1 GB of output.
#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <map>
#include <random>
#include <regex>
#include <sstream>
#include <thread>

#include "common/files/run.h"
#include "host/threads.h"
#include "support/program.h"

namespace vortan {
namespace cellmorph {
void run(const Arguments& arguments);
}
namespace drainlay {
void run(const Arguments& arguments);
}
namespace facetmill {
void run(const Arguments& arguments);
}
namespace reachlay {
void run(const Arguments& arguments);
}
namespace resultcast {
void run(const Arguments& arguments);
}
namespace stationpack {
void run(const Arguments& arguments);
}
namespace stormseries {
void run(const Arguments& arguments);
}
namespace stringlay {
void run(const Arguments& arguments);
}
}  // namespace vortan

// Memory that is asked for in one piece of more than a gigabyte is a finding.
extern "C" const char* __asan_default_options() {
  return "handle_abort=1:detect_leaks=0:max_allocation_size_mb=1024:allocator_may_return_null=1";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

namespace vortan::test {

namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;
constexpr std::uintmax_t gigabyte = 1 << 30;

const std::map<std::string, void (*)(const Arguments&)> tools = {
    {"cellmorph", cellmorph::run},     {"drainlay", drainlay::run},
    {"facetmill", facetmill::run},     {"reachlay", reachlay::run},
    {"resultcast", resultcast::run},   {"stationpack", stationpack::run},
    {"stormseries", stormseries::run}, {"stringlay", stringlay::run}};

// Each may read what those above it have written. Behind # stand the files that it reads unnamed.
constexpr const char* commands = R"(
cellmorph -b -conv -flt creek_2h_d.asc
cellmorph -b -conv -tif creek_2h_d.flt # creek_2h_d.hdr
cellmorph -b -conv -gpkg creek_2h_d.tif
cellmorph -b -conv -nc creek_2h_d.gpkg
cellmorph -b -conv -asc -out again.asc creek_2h_d.nc
cellmorph -b -conv -cog -out cloud.tif creek_2h_d.asc
cellmorph -b -max -out highest.flt cloud.tif creek_6h_d.asc
cellmorph -b -classify classes.csv creek_6h_d.asc
stringlay -b -mif creek.12da Header.mif
stringlay -b -shp creek.12da Header.prj
stringlay -b -mif -xs -out sections.mif creek.12da Header.mif
stringlay -b -out strings.12da creek.mif # creek.mid
cellmorph -b -conv-gis -out lines.gpkg creek.mif # creek.mid
cellmorph -b -conv-gis -out lines.mif creek_L.shp # creek_L.dbf creek_L.shx creek_L.prj
cellmorph -b -conv-gis -out points.shp "lines.gpkg >> lines_P"
cellmorph -b -lp creek_L.shp creek_6h_d.asc # creek_L.dbf creek_L.shx creek_L.prj
cellmorph -b -cp creek_P.shp creek_6h_d.asc # creek_P.dbf creek_P.shx creek_P.prj
cellmorph -b -brkline creek.mif creek_6h_d.asc # creek.mid
facetmill -b -12d creek.tin
facetmill -b -sms -mif creek.tin.12da # Header.mif
resultcast -b -asc -max -2dm creek.2dm creek_h.dat
resultcast -b -shp -tAll -2dm creek.2dm creek_h.dat # Header.prj
resultcast -b -lp creek.mif -max -2dm creek.2dm creek_h.dat # creek.mid
reachlay -mif creek.sdf # Header.mif
reachlay -shp creek.sdf # Header.prj
drainlay -mif harbour.inp # Header.mif
drainlay -shp harbour.inp # Header.prj
stationpack creek_TS.nc
stormseries -b -urbs creek_2h.q
)";

struct Case {
  std::vector<std::string> words;
  std::map<std::string, std::string> files;  // name and bytes
};

void run(const Case& input) {
  std::vector<std::string> words = input.words;
  std::vector<char*> arguments;
  for (std::string& word : words) arguments.push_back(word.data());
  runProgram(static_cast<int>(arguments.size()), arguments.data(), tools.at(words[0]));
}

std::vector<Case> prepareCases() {
  const TemporaryFolder folder;
  fs::copy(exampleFile(""), folder.path());
  folder.write("classes.csv", "upper,name\n0.5,low\n9,high\n");
  folder.write("Header.mif", "Version 300\nCoordSys NonEarth Units \"m\"\nColumns 0\nData\n");
  folder.write("Header.prj", "LOCAL_CS[\"Site\",UNIT[\"Meter\",1.0]]\n");
  std::vector<Case> cases;
  std::istringstream lines(commands);
  for (std::string line; std::getline(lines, line);) {
    Case input;
    std::istringstream words(line);
    for (std::string word; words >> std::quoted(word) && word != "#";) input.words.push_back(word);
    if (input.words.empty()) continue;
    for (const std::string& name : folder.names()) {
      if (line.find(name) != line.npos) input.files[name] = folder.read(name);
    }
    if (runIn(folder, input.words[0], {input.words.begin() + 1, input.words.end()}).status != 0)
      std::cout << "Fails on whole files: " << line << "\n";
    cases.push_back(std::move(input));
  }
  return cases;
}

// Replaces a number, a line, some bytes or the rest with what no reader hopes for, or with another
// piece of the file.
void damage(std::string& bytes, std::mt19937& random) {
  static const std::string numbers[] = {"", "0", "-1", "1e30", "1e-30", "nan", "2147483647"};
  static const std::string binary[] = {
      {4, '\0'}, {4, '\xff'}, "\xff\xff\xff\x7f", "\x01\x01\xf0\x7f"};
  for (auto times = 1 + random() % 3; times > 0 && !bytes.empty(); --times) {
    const std::size_t at = random() % bytes.size();
    const std::size_t line = bytes.rfind('\n', at) + 1;
    const std::size_t number = std::min(bytes.find_first_of("0123456789", at), bytes.size());
    const std::string values[] = {numbers[random() % std::size(numbers)],
                                  binary[random() % std::size(binary)],
                                  bytes.substr(random() % bytes.size(), random() % 100)};
    const std::string& value = values[random() % std::size(values)];
    const std::pair<std::size_t, std::size_t> pieces[] = {
        {number, bytes.find_first_not_of("0123456789.-+eE", number) - number},
        {line, bytes.find('\n', at) - line},
        {at, value.size()},
        {at, random() % 4 == 0 ? bytes.npos : 1}};
    const auto [from, length] = pieces[random() % std::size(pieces)];
    bytes.replace(from, length, value);
  }
}

// The same for the same round, so that the parent can keep what has ended the worker.
const Case& writeRound(const std::vector<Case>& cases, unsigned round, const fs::path& folder) {
  std::mt19937 random(round);
  const Case& input = cases[random() % cases.size()];
  const std::size_t damaged = random() % input.files.size();
  fs::remove_all(folder);
  fs::create_directories(folder);
  std::size_t number = 0;
  for (auto [name, bytes] : input.files) {
    if (number++ == damaged) damage(bytes, random);
    std::ofstream(folder / name, std::ios::binary) << bytes;
  }
  return input;
}

// The worker's life: it ends after so many rounds, as memory that a run has lost adds up.
[[noreturn]] void work(const std::vector<Case>& cases, std::atomic<unsigned>& round,
                       const fs::path& folder) {
  prctl(PR_SET_PDEATHSIG, SIGKILL);  // a run that hangs must not outlive the parent
  const int log = open((folder / "log").c_str(), O_RDWR | O_CREAT | O_APPEND, 0600);
  dup2(log, STDOUT_FILENO);
  dup2(log, STDERR_FILENO);
  setThreadCount(1);
  for (int count = 0; count < 1000; ++count, ++round) {
    const Case& input = writeRound(cases, round, folder / "run");
    fs::current_path(folder / "run");
    if (ftruncate(log, 0) != 0) break;
    for (const std::string& word : input.words) std::cout << word << " ";
    std::cout << std::endl;
    run(input);
  }
  _exit(0);
}

// More than 2 GB of memory or 1 GB of output.
bool takesTooMuch(pid_t worker, const fs::path& folder) {
  std::uintmax_t pages = 0, bytes = 0;
  std::ifstream("/proc/" + std::to_string(worker) + "/statm") >> pages >> pages;
  std::error_code gone;
  for (fs::recursive_directory_iterator file(folder, gone), end; !gone && file != end;
       file.increment(gone)) {
    const std::uintmax_t size = file->is_regular_file(gone) ? file->file_size(gone) : 0;
    if (!gone) bytes += size;
  }
  return pages > 2 * gigabyte / 4096 || bytes > gigabyte;
}

// Waits for the worker's end, and ends it when a round takes half a minute or too much else. False
// when it didn't end by itself after its last round.
bool survives(pid_t worker, const std::atomic<unsigned>& round, const fs::path& folder) {
  int ending = 0;
  unsigned last = round;
  auto since = Clock::now();
  while (waitpid(worker, &ending, WNOHANG) == 0) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    if (last != round) since = Clock::now();
    last = round;
    if (Clock::now() - since > std::chrono::seconds(30) || takesTooMuch(worker, folder))
      kill(worker, SIGABRT);  // shows the stack
  }
  return ending == 0;
}

// The innermost three places of the tools' code in the stack.
std::string placeOf(const std::string& log) {
  static const std::regex place("/src/(?:common|grid|host|tools)/\\S*?([^/\\s]+:[0-9]+)");
  std::string places;
  std::sregex_iterator found(log.begin(), log.end(), place);
  for (int i = 0; i < 3 && found != std::sregex_iterator(); ++i, ++found)
    places += (i > 0 ? " " : "") + found->str(1);
  return places.empty() ? "elsewhere" : places;
}

}  // namespace
}  // namespace vortan::test

int main(int argc, char** argv) {
  using namespace vortan::test;
  const auto end = Clock::now() + std::chrono::minutes(argc > 1 ? std::atoi(argv[1]) : 10);
  const std::vector<Case> cases = prepareCases();
  const fs::path findings = fs::path(builtProgram("")) / "../findings";
  const TemporaryFolder folder;
  auto& round = *static_cast<std::atomic<unsigned>*>(
      mmap(nullptr, sizeof(unsigned), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  const unsigned first = round = std::random_device()();
  while (Clock::now() < end) {
    const pid_t worker = fork();
    if (worker == 0) work(cases, round, folder.path());
    if (survives(worker, round, folder.path())) continue;
    const std::string log = folder.read("log");
    const fs::path finding = findings / placeOf(log);
    if (!fs::exists(finding)) {
      std::cout << finding.filename().string() << ": " << log.substr(0, log.find('\n'))
                << std::endl;
      writeRound(cases, round, finding);
      std::ofstream(finding / "log") << log;
    }
    ++round;
  }
  std::cout << round - first << " runs\n";
}
