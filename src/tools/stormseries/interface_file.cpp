#include "tools/stormseries/interface_file.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

#include "common/files/file_unit.h"
#include "common/files/run.h"
#include "common/text/bytes.h"
#include "common/text/calendar.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stormseries {
namespace {

// What differs between the layouts. The first one whose header makes sense is the file's.
struct Layout {
  bool framed;             // records between two length words of 4 bytes; else one stream
  std::size_t realSize;    // bytes
  std::size_t lengthSize;  // bytes of the step length in a step that is one record
  std::size_t idSize;      // characters of an identifier where all stand in one record
  bool passesLengthWords;  // a framed file whose words don't fit: they are passed over
};
constexpr Layout layouts[] = {{false, 8, 8, 16, false},
                              {false, 4, 8, 10, false},
                              {true, 8, 8, 16, false},
                              {true, 4, 8, 10, false},
                              {false, 4, 4, 10, true}};

// Reads items one after the other. A read takes them from one record, or from the stream.
class ItemReader {
 public:
  ItemReader(std::string_view bytes, const Layout& layout) : rest_(bytes), layout_(layout) {}

  // Begins a read. In a framed file what the last one left of its record is passed over; the
  // length words are how many bytes of such words stand here in a layout that passes over them.
  void begin(std::size_t lengthWords = 0) {
    if (layout_.framed)
      nextRecord();
    else if (layout_.passesLengthWords)
      take(lengthWords);
  }

  std::string_view text(std::size_t size) { return take(size); }
  std::int32_t integer() { return number<std::int32_t>(); }
  double real() { return real(layout_.realSize); }
  double real(std::size_t size) { return size == 8 ? number<double>() : number<float>(); }

  bool good() const { return good_; }  // no read has failed so far
  // Nothing follows, but for the last length word in a layout that passes over them.
  bool atEnd() const { return rest_.size() <= (layout_.passesLengthWords ? 4 : 0); }

 private:
  void nextRecord() {
    record_ = {};
    if (rest_.size() < 8) return fail();
    const auto size = fromBytes<std::uint32_t>(rest_.data(), ByteOrder::little);
    if (size > rest_.size() - 8 ||
        fromBytes<std::uint32_t>(rest_.data() + 4 + size, ByteOrder::little) != size)
      return fail();
    record_ = rest_.substr(4, size);
    rest_.remove_prefix(size + 8);
  }

  std::string_view take(std::size_t size) {
    std::string_view& source = layout_.framed ? record_ : rest_;
    if (!good_ || size > source.size()) {
      fail();
      return {};
    }
    const std::string_view taken = source.substr(0, size);
    source.remove_prefix(size);
    return taken;
  }

  template <typename Number>
  Number number() {
    const std::string_view bytes = take(sizeof(Number));
    return bytes.empty() ? Number{} : fromBytes<Number>(bytes.data(), ByteOrder::little);
  }

  void fail() { good_ = false; }

  std::string_view rest_;
  std::string_view record_;
  const Layout& layout_;
  bool good_ = true;
};

struct Header {
  int startDate;
  double startTime;
  bool isRafts;
  int locationCount;
  int pollutantCount;
  double area;

  // Identifiers stand in one record, and so does each step until a date shows otherwise.
  bool singleRecords() const { return area > 0 || isRafts; }
};

Header readInterfaceHeader(ItemReader& items) {
  Header header;
  items.begin(4);
  items.text(80);
  items.begin(8);
  items.text(80);
  items.begin(8);
  header.startDate = items.integer();
  header.startTime = items.real();
  items.begin(8);
  items.text(80);
  items.begin(8);
  items.text(80);
  items.begin(8);
  header.isRafts = strTrimRight(items.text(20)) == "rafts";
  header.locationCount = items.integer();
  header.pollutantCount = items.integer();
  header.area = items.real();
  return header;
}

// Bytes that are read in a wrong layout hardly pass.
bool interfaceHeaderPlausible(const Header& header) {
  constexpr double smallest = 1e-10f;
  return header.locationCount >= 0 && header.locationCount <= 100000 &&
         header.pollutantCount >= 0 && header.pollutantCount <= 1000 && header.startDate >= 0 &&
         static_cast<float>(header.startDate) <= 2e7f && header.startTime >= 0 &&
         header.startTime <= 2e10 && (header.startTime == 0 || header.startTime >= smallest) &&
         header.area <= 2e30f && (header.area == 0 || std::abs(header.area) >= smallest);
}

std::vector<std::string> readLocationIds(ItemReader& items, const Header& header,
                                         const Layout& layout) {
  std::vector<std::string> ids;
  if (header.singleRecords()) items.begin(12);
  for (int i = 0; i < header.locationCount && items.good(); ++i) {
    if (!header.singleRecords()) items.begin();
    ids.emplace_back(strTrimRight(items.text(header.singleRecords() ? layout.idSize : 16)));
  }
  return ids;
}

// Names, units and codes of the pollutants, and the flow factor.
void readInterfaceDefinitions(ItemReader& items, const Header& header) {
  const auto pollutants = static_cast<std::size_t>(header.pollutantCount);
  if (pollutants > 0) {
    for (const std::size_t size : {16, 16, 4}) {
      items.begin();
      items.text(size * pollutants);
    }
  }
  items.begin(8);
  items.real();
}

class StepReader {
 public:
  StepReader(ItemReader& items, const Header& header, const Layout& layout)
      : items_(items), header_(header), layout_(layout) {
    flows_.resize(static_cast<std::size_t>(header.locationCount));
  }

  // Reads the next step. False when the file ends before it does, and when it can't be the next
  // one.
  bool next() {
    const int lastDate = date_;
    const double lastTime = time_;
    if (header_.area > 0 || (header_.isRafts && !bigDateSeen_))
      readSingleRecord();
    else
      readPerValue();
    if (!items_.good()) return false;
    if (count_++ == 0) {
      firstDate_ = date_;
      return true;
    }
    return std::abs(julianSecondsBetween(lastDate, static_cast<float>(lastTime), date_,
                                         static_cast<float>(time_))) < 1e7f;
  }

  double seconds() const {
    return time_ + 86400.0 * (julianDayNumber(date_) - julianDayNumber(firstDate_));
  }
  const std::vector<float>& flows() const { return flows_; }

 private:
  void readSingleRecord() {
    items_.begin(8);
    date_ = items_.integer();
    time_ = items_.real();
    items_.real(layout_.lengthSize);
    for (float& flow : flows_) flow = static_cast<float>(items_.real());
    if (std::abs(static_cast<float>(date_)) >= 1e8f) bigDateSeen_ = true;
  }

  void readPerValue() {
    items_.begin();
    date_ = items_.integer();
    time_ = items_.real();
    items_.real();
    for (float& flow : flows_) {
      items_.begin();
      flow = static_cast<float>(items_.real());
      for (int i = 0; i < header_.pollutantCount; ++i) {
        items_.begin();
        items_.real();
      }
    }
  }

  ItemReader& items_;
  const Header& header_;
  const Layout& layout_;
  std::vector<float> flows_;
  int date_ = 0;
  double time_ = 0;
  int firstDate_ = 0;
  std::int64_t count_ = 0;
  bool bigDateSeen_ = false;
};

// A header that makes sense, and what stands between it and the first step.
struct Beginning {
  Header header;
  std::vector<std::string> locationIds;
  ItemReader rest;
};

std::optional<Beginning> readBeginning(std::string_view bytes, const Layout& layout) {
  ItemReader items(bytes, layout);
  const Header header = readInterfaceHeader(items);
  if (!items.good() || !interfaceHeaderPlausible(header)) return {};
  std::vector<std::string> ids = readLocationIds(items, header, layout);
  readInterfaceDefinitions(items, header);
  return Beginning{header, std::move(ids), items};
}

// The first layout in which the header makes sense, names locations and is followed by a step. Of
// others one that names locations goes before one with a step. Null when no header makes sense.
const Layout* detectInterfaceLayout(std::string_view bytes) {
  const Layout* found = nullptr;
  int bestFit = -1;
  for (const Layout& layout : layouts) {
    std::optional<Beginning> beginning = readBeginning(bytes, layout);
    if (!beginning) continue;
    const bool hasLocations = beginning->header.locationCount > 0;
    const bool hasStep = StepReader(beginning->rest, beginning->header, layout).next();
    const int fit = 2 * hasLocations + hasStep;
    if (fit <= bestFit) continue;
    bestFit = fit;
    found = &layout;
  }
  return found;
}

InterfaceFile decode(std::string_view bytes, const Layout& layout) {
  std::optional<Beginning> beginning = readBeginning(bytes, layout);
  if (!beginning || !beginning->rest.good()) return {};
  InterfaceFile file;
  file.locationIds = std::move(beginning->locationIds);
  file.flows.resize(file.locationIds.size());
  const ItemReader& rest = beginning->rest;
  StepReader steps(beginning->rest, beginning->header, layout);
  while (!rest.atEnd()) {
    if (!steps.next()) {
      file.shortcoming = rest.good() ? "is read up to a jump in time" : "ends within a time step";
      break;
    }
    file.times.push_back(steps.seconds());
    for (std::size_t i = 0; i < file.flows.size(); ++i) file.flows[i].push_back(steps.flows()[i]);
  }
  return file;
}

std::string readWhole(std::string_view name) {
  FileUnit file;
  std::string bytes;
  if (!file.open(name, FileUnit::Access::read)) return bytes;
  bytes.resize(static_cast<std::size_t>(file.size()));
  bytes.resize(file.read(bytes.data(), bytes.size()));
  return bytes;
}

}  // namespace

InterfaceFile readInterfaceFile(std::string_view name) {
  const std::string bytes = readWhole(name);
  const Layout* layout = detectInterfaceLayout(bytes);
  return layout ? decode(bytes, *layout) : InterfaceFile();
}

}  // namespace vortan::stormseries

using namespace vortan;

void XPREADSWMMINTFILE(const char* fileName, const std::int32_t* allLocations, char* seriesNames,
                       float* stepTimes, float* flowValues, const std::int32_t* maxSteps,
                       const std::int32_t* maxLocations, std::int32_t* stepCount,
                       std::int32_t* seriesCount, std::int32_t* found,
                       const std::int32_t* countOnly, std::int64_t fileNameLength,
                       std::int64_t nameLength) {
  const auto nameSize = static_cast<std::size_t>(nameLength);
  const auto refuse = [&](std::string_view message) {
    printLine(message, " - contact ", supportAddress);
    ENTEX_PAUSE();
    *stepCount = -1;
  };
  const auto file = stormseries::readInterfaceFile(
      strTrimRight({fileName, static_cast<std::size_t>(fileNameLength)}));
  *stepCount = static_cast<std::int32_t>(file.times.size());
  if (*countOnly & 1) return;
  *seriesCount = static_cast<std::int32_t>(file.locationIds.size());
  if (file.locationIds.empty()) return;
  if (*stepCount > *maxSteps)
    return refuse("ERROR 0130 - Exceeded number of allowable XP interface timesteps");
  const bool all = *allLocations & 1;
  if (all && *seriesCount > *maxLocations)
    return refuse("ERROR 0131 - Exceeded number of allowable XP interface nodes");

  const std::string_view wanted(seriesNames, nameSize);
  for (std::size_t i = 0; i < file.locationIds.size(); ++i) {
    std::string id = file.locationIds[i];
    if (!all && !strEqualNoCase(id, wanted)) continue;
    id.resize(nameSize, ' ');
    if (all) std::ranges::copy(id, seriesNames + i * nameSize);
    std::ranges::transform(file.times, stepTimes,
                           [](double seconds) { return static_cast<float>(seconds) / 3600.0f; });
    std::ranges::copy(file.flows[i],
                      flowValues + (all ? i : 0) * static_cast<std::size_t>(*maxSteps));
    if (all) continue;
    *found = -1;
    return;
  }
}
