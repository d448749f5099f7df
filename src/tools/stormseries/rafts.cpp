// RAFTS .loc and .tot files: for each storm a header line, then for each subcatchment a line with
// its name and the values, 5 to a line in fields of one width.
#include <algorithm>

#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {
namespace {

constexpr std::size_t valuesPerLine = 5;

// A storm's header line. Zero stands for a field not read, since a header needs all four above
// zero.
struct RaftsStorm {
  int number = 0;
  int subcatchments = 0;
  int increments = 0;
  double increment = 0;  // minutes
};

// Rounds up, so that a last line with fewer values counts too: 12 increments give (12 + 4) / 5 = 3
// lines.
std::int64_t valueLines(const RaftsStorm& storm) {
  const auto increments = static_cast<std::size_t>(storm.increments);
  return static_cast<std::int64_t>((increments + valuesPerLine - 1) / valuesPerLine);
}

// The fields lie in columns 1-5, 6-10, 11-15 and 16-30. The tests stop at the first field that
// doesn't fit, so after false the storm may be partly filled.
bool isRaftsStormHeader(std::string_view line, RaftsStorm& storm) {
  return readField(columns(line, 1, 5), storm.number) && storm.number > 0 &&
         readField(columns(line, 6, 5), storm.subcatchments) && storm.subcatchments > 0 &&
         readField(columns(line, 11, 5), storm.increments) && storm.increments > 0 &&
         readField(columns(line, 16, 15), storm.increment) && storm.increment > 0;
}

RaftsStorm readHeader(InputLines& lines, std::string_view line) {
  RaftsStorm storm;
  if (!isRaftsStormHeader(line, storm)) lines.fail();
  return storm;
}

// A first pass over the whole file, which reads the headers and skips what is between them. The
// rewind lets readRaftsStorm begin at the first header again.
std::vector<RaftsStorm> readRaftsStormInfo(InputLines& lines) {
  std::vector<RaftsStorm> storms;
  std::string_view line;
  while (lines.nextText(line)) {
    storms.push_back(readHeader(lines, line));
    // Each subcatchment has a name line before its values: with 12 increments and 4 subcatchments,
    // (3 + 1) * 4 = 16 lines lie before the next header.
    lines.skip((valueLines(storms.back()) + 1) * storms.back().subcatchments);
  }
  lines.rewind();
  return storms;
}

// One name from each line of the event-name file.
std::vector<std::string> readEventNames(const HydrologyFile& file, std::size_t storms) {
  const std::string& eventFile = file.options.eventFile;
  // The relation is that of the storm count to the names: "less" when a name is left over,
  // "greater" when names run out.
  const auto mismatch = [&](std::string_view relation) {
    failRun(joined("ERROR - The ", strFromInt(static_cast<std::int64_t>(storms)),
                   " events identified in ", file.name, " is ", relation,
                   " than the number of events specified within ", eventFile));
  };
  printLine("\nGetting event names from: ", eventFile);
  InputText list(eventFile);
  std::vector<std::string> names;
  std::string_view line;
  while (list->readLine(line)) {
    // Blank lines are passed over only behind the last name needed. An earlier one goes to the
    // reader like any other line, so that no storm silently gets its neighbour's name.
    if (names.size() == storms && isEmptyRow(line)) continue;
    if (names.size() == storms) mismatch("less");
    std::string name;
    if (FreeFormatReader(line).nextFileName(name) != FreeValue::read)
      failRun(joined("ERROR - Reading argument value: ", file.options.inputs.back()),
              joined("        A line of ", eventFile, " holds no event name."));
    names.push_back(std::move(name));
  }
  printLine("\nNumber of events found: ", strFromInt(std::ssize(names)));
  list.close();
  if (names.size() < storms) mismatch("greater");
  return names;
}

// The fields are 20, 16 or 12 characters wide. A value may end up to 4 blanks before its field
// does, so the last value of a line tells less than the others.
std::size_t fieldWidth(std::string_view firstLine, std::size_t values) {
  const std::size_t length = strTrimRight(firstLine).size();
  // Five values in fields of 20 end at column 96 or later, beyond 16 * 5 = 80. In fields of 16
  // they end between 76 and 80, beyond 12 * 5 = 60 only.
  return length > 16 * values ? 20 : length > 12 * values ? 16 : 12;
}

// Finds the next hydrograph's name line. Blank lines at the end of the file hold none.
bool findNameLine(InputLines& lines, std::string_view& line) {
  while (lines.next(line)) {
    if (!strIsBlank(line)) return true;
    // A blank line may be the name line of a subcatchment without a name. The line behind it
    // decides, and is then given back, to be read as values or tested as a name line itself.
    if (!lines.next(line)) return false;
    const bool valuesFollow = !strIsBlank(line);
    lines.stepBack();
    // The view shows the values by now; the caller is to find an empty name in it.
    line = {};
    if (valuesFollow) return true;
  }
  return false;
}

// Where the values of a line go.
struct Place {
  // An index, since store.series may move its elements when it grows.
  std::size_t series;
  std::size_t first;  // point
  std::size_t count;
  std::size_t width;  // of a field
};

// Field i begins at column 1 + i * width: the third of width 16 at column 33. The first unreadable
// field ends the line with false.
bool readValues(std::string_view line, const Place& place, std::vector<float>& values) {
  for (std::size_t i = 0; i < place.count; ++i) {
    const auto value = wholeNumber<float>(columns(line, 1 + i * place.width, place.width));
    if (!value) return false;
    values[place.first + i] = *value;
  }
  return true;
}

// Takes the value lines of the last series and tells how wide their fields are.
std::size_t addValueLines(InputLines& lines, NumberLines<Place>& values,
                          std::vector<Series>& series, std::size_t increments) {
  std::size_t width = 0;
  for (std::size_t first = 0; first < increments; first += valuesPerLine) {
    const std::size_t count = std::min(increments - first, valuesPerLine);
    std::string_view line;
    // The values stay shorter than the times then, which is how readRaftsStorm notices that lines
    // are lacking.
    if (!lines.next(line)) break;
    if (width == 0) width = fieldWidth(line, count);
    // Makes room before the line is handed on, as readValues writes by index. 12 increments grow
    // it to 5, 10 and 12.
    series.back().values.resize(first + count);
    values.add(line, {series.size() - 1, first, count, width});
  }
  return width;
}

// The first value belongs to the end of the first increment, not to 0: a step of 5 gives 5, 10,
// 15. Multiplying keeps rounding errors from adding up.
std::shared_ptr<Times> timesOf(const RaftsStorm& storm) {
  Times times;
  for (int i = 1; i <= storm.increments; ++i) times.push_back(i * storm.increment);
  return std::make_shared<Times>(std::move(times));
}

}  // namespace

void findRaftsStorms(HydrologyFile& file) {
  if (!file.options.multiEvent()) return;
  const std::vector<RaftsStorm> storms = readRaftsStormInfo(file.lines);
  printLine("\nA total of ", strFromInt(std::ssize(storms)),
            " storms were identified in the rafts loc or tot file.");
  file.eventNames = readEventNames(file, storms.size());
  printLine("\nAllocated RAFTS Storm Information Arrays - Successful.");
  int number = 0;
  for (const RaftsStorm& storm : storms) {
    printLine("\nStorm: ", strFromInt(++number),
              " - Number of Subcatchments = ", strFromInt(storm.subcatchments),
              " Number of Time Increments = ", strFromInt(storm.increments),
              " Time Increment = ", strFromDouble(storm.increment), ".");
  }
}

// Reads one storm from where the last call stopped, so the calls must follow the order of the
// storms in the file.
void readRaftsStorm(HydrologyFile& file, SERIES_STORE& store) {
  const bool several = file.options.multiEvent();
  std::string_view line;
  if (!file.lines.nextText(line)) return;
  const RaftsStorm storm = readHeader(file.lines, line);
  RaftsStorm nextStorm;
  store.timeStep = storm.increment;
  const auto times = timesOf(storm);
  NumberLines<Place> values(file.lines, [&](std::string_view text, const Place& place) {
    return readValues(text, place, store.series[place.series].values);
  });
  int read = 0;
  // With several storms the header's count ends the loop before findNameLine can take the next
  // storm's header for a name. A single storm is read to the end of the file, whatever its header
  // counts.
  for (; (!several || read < storm.subcatchments) && findNameLine(file.lines, line); ++read) {
    if (!several && isRaftsStormHeader(line, nextStorm))
      failRun("ERROR - Multiple RAFTS events detected; use -mr with an event-name file.");
    // Comes before addValueLines, which fills the last series.
    store.series.push_back({std::string(strTrim(columns(line, 11, 100))), times, {}, {}});
    const std::size_t width = addValueLines(file.lines, values, store.series, times->size());
    printLine("...Reading RAFTS Hydrograph: ", store.series.back().name, " (5g",
              strFromInt(static_cast<std::int64_t>(width)), " format)...");
    if (!several) printLine("...Finished Extracting Data");
  }
  // finish() stands first so that it is called in any case. The sizes differ when the file ended
  // between two value lines.
  const bool isWhole =
      values.finish() && (read == 0 || store.series.back().values.size() == times->size());
  // Only the last hydrograph can be incomplete; it is dropped and the ones before it are kept.
  if (!isWhole) {
    store.series.pop_back();
    --read;
  }
  if (!isWhole || read < storm.subcatchments)
    store.shortcoming = joined("ends after ", strFromInt(read), " of ",
                               strFromInt(storm.subcatchments), " hydrographs");
  if (several)
    printLine("...Finished Extracting Data for storm: ",
              strFromInt(static_cast<std::int64_t>(file.storm) + 1));
}

}  // namespace vortan::stormseries
