// XP/SWMM interface files, written here byte by byte in each of their layouts.
#include "tools/stormseries/interface_file.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <random>
#include <span>

#include "common/text/bytes.h"
#include "tools/stormseries/support.h"

namespace vortan::test {
namespace {

// Builds XP/SWMM interface files in five layouts and reads them back in three ways: with
// readInterfaceFile, through stormseries, and through XPREADSWMMINTFILE as a program in another
// language would call it. interfaceFile hands titles, header, identifiers and steps to an
// InterfaceWriter, whose end() closes an item and, in framed layouts, puts its length around it.
// The flows follow a simple formula, so a value read from the wrong place shows at once. Further
// tests cut the bytes short, damage them or give them uneven times.
struct Form {
  int layout;
  bool framed;         // each read is a record between two words with its length
  std::size_t real;    // bytes
  std::size_t length;  // bytes of a step's length where a step is one record
  std::size_t idSize;  // where the identifiers are one record
};
// The tests pick a form by index, so layout n has to stand at place n - 1.
constexpr Form forms[] = {{1, false, 8, 8, 16},
                          {2, false, 4, 8, 10},
                          {3, true, 8, 8, 16},
                          {4, true, 4, 8, 10},
                          {5, true, 4, 4, 10}};

// Values gather in item_ until end() moves them to bytes_, so whatever comes after the last end()
// isn't part of the file. The calls return the writer to allow chains.
class InterfaceWriter {
 public:
  explicit InterfaceWriter(const Form& form) : form_(form) {}

  // Shorter text is filled up with blanks, and longer text is cut to size.
  InterfaceWriter& text(std::string value, std::size_t size) {
    value.resize(size, ' ');
    item_ += value;
    return *this;
  }
  InterfaceWriter& integer(std::int32_t value) { return number(value); }
  InterfaceWriter& real(double value) { return real(value, form_.real); }
  InterfaceWriter& real(double value, std::size_t size) {
    return size == 8 ? number(value) : number(static_cast<float>(value));
  }
  // A framed title of 80 bytes takes 88: the length in four bytes, the text, and the length again.
  // Without frames nothing marks where an item ends.
  void end() {
    std::string word(4, '\0');
    toBytes(word.data(), static_cast<std::int32_t>(item_.size()), ByteOrder::little);
    bytes_ += form_.framed ? word + item_ + word : item_;
    item_.clear();
  }
  const std::string& bytes() const { return bytes_; }

 private:
  template <typename Number>
  InterfaceWriter& number(Number value) {
    // Little-endian whatever the machine that runs the test.
    std::string raw(sizeof value, '\0');
    toBytes(raw.data(), value, ByteOrder::little);
    item_ += raw;
    return *this;
  }

  // Held by reference, so the form has to outlive the writer.
  const Form& form_;
  std::string item_, bytes_;
};

struct Step {
  // The year times 1000 plus the day of the year: 1999365 is the last day of 1999, and 2000001 the
  // day after.
  int date;
  double seconds;
};
constexpr Step quarterHours[] = {{1999365, 85500}, {2000001, 0}, {2000001, 900}};

// Two locations; the flow of location i at step s is 10 * i + s + 0.5.
std::string interfaceFile(const Form& form, double area, int pollutants,
                          std::span<const Step> steps = quarterHours) {
  InterfaceWriter file(form);
  // An area above 0 makes the identifiers one item and each step another. Otherwise each
  // identifier, step heading, flow and pollutant value is an item of its own.
  const bool singleRecords = area > 0;
  file.text("title 1", 80).end();
  file.text("title 2", 80).end();
  file.integer(1999365).real(85500).end();
  file.text("title 3", 80).end();
  file.text("title 4", 80).end();
  file.text("runoff", 20).integer(2).integer(pollutants).real(area);
  if (form.layout == 5) file.integer(0);  // belongs to no item
  file.end();
  for (const char* id : {"Upper", "Lower, W"}) {
    file.text(id, singleRecords ? form.idSize : 16);
    if (!singleRecords) file.end();
  }
  if (singleRecords) file.end();
  if (pollutants > 0) {
    for (int kind = 0; kind < 3; ++kind) {
      for (int i = 0; i < pollutants; ++i) file.text("P", kind < 2 ? 16 : 4);
      file.end();
    }
  }
  file.real(1).end();
  int s = 0;
  for (const Step& step : steps) {
    // The size of the step's length depends on the form of the steps. In layout 2 it has 8 bytes
    // in single records, though the seconds before it have 4.
    file.integer(step.date).real(step.seconds).real(900, singleRecords ? form.length : form.real);
    if (!singleRecords) file.end();
    for (int i = 0; i < 2; ++i) {
      file.real(10 * i + s + 0.5);
      if (singleRecords) continue;
      file.end();
      // The -1 after each flow would show up among the flows if a reader failed to skip the
      // pollutants.
      for (int p = 0; p < pollutants; ++p) file.real(-1).end();
    }
    if (singleRecords) file.end();
    ++s;
  }
  return file.bytes();
}

TEST(InterfaceFile, ReadsEveryLayout) {
  TemporaryFolder folder;
  for (const Form& form : forms) {
    for (const int pollutants : {-1, 0, 2}) {  // -1: steps and identifiers in one record each
      if (form.layout == 5 && pollutants >= 0) continue;  // knows no such steps
      SCOPED_TRACE(testing::Message() << "layout " << form.layout << ", " << pollutants);
      // Stands in for -1 as well: an area of 12.5 with no pollutants selects the single records.
      std::string bytes = interfaceFile(form, pollutants < 0 ? 12.5 : 0, std::max(pollutants, 0));
      folder.write("x.int", bytes);
      const stormseries::InterfaceFile file = stormseries::readInterfaceFile(folder.path("x.int"));
      EXPECT_EQ(file.locationIds, (std::vector<std::string>{"Upper", "Lower, W"}));
      // Seconds count from the start of the first day, so midnight is 86400 and the change of year
      // leaves no gap.
      EXPECT_EQ(file.times, (std::vector<double>{85500, 86400, 87300}));
      EXPECT_EQ(file.flows, (std::vector<std::vector<float>>{{0.5, 1.5, 2.5}, {10.5, 11.5, 12.5}}));
      EXPECT_EQ(file.shortcoming, "");

      // Some programs leave the titles empty. They may be taken for the header of another layout.
      for (std::size_t at = 0; (at = bytes.find("title", at)) != bytes.npos;)
        bytes.replace(at, 80, 80, '\0');
      // Nine bytes are less than the last step has in any layout, so two whole steps remain.
      bytes.resize(bytes.size() - 9);
      folder.write("cut.int", bytes);
      const stormseries::InterfaceFile cut = stormseries::readInterfaceFile(folder.path("cut.int"));
      EXPECT_EQ(cut.times, (std::vector<double>{85500, 86400}));
      EXPECT_EQ(cut.shortcoming, "ends within a time step");
    }
  }
}

TEST(InterfaceFile, BecomesATable) {
  TemporaryFolder folder;
  folder.write("x.int", interfaceFile(forms[3], 0, 1));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-xp", "x.int"});
  EXPECT_EQ(run.status, 0) << run.output;
  // Seconds become minutes: 85500 / 60 = 1425. The comma in the second identifier turns into a
  // blank here but stays in the peak file, where names are quoted.
  EXPECT_EQ(tableOf(folder, "x.int.ts1"),
            "         2,         3\n"
            "Start_Index ,           1,           1\n"
            "End_Index   ,           3,           3\n"
            "Time (min)  ,Upper,Lower  W\n"
            "     1425.00,       0.500,      10.500\n"
            "     1440.00,       1.500,      11.500\n"
            "     1455.00,       2.500,      12.500\n");
  EXPECT_EQ(folder.read("x_peak_Q.int.csv"),
            "\"ID\",\"Q Peak\"\n\"Upper\",           2.500\n\"Lower, W\",          12.500\n");
}

TEST(InterfaceFile, IsNamedWhenItIsCutOff) {
  TemporaryFolder folder;
  const std::string whole = interfaceFile(forms[0], 0, 0);
  folder.write("x.int", whole.substr(0, whole.size() - 9));
  const ProgramResult run = runIn(folder, "stormseries", {"-b", "-xp", "x.int"});
  // The status tells of the damage, yet the table is still written with the steps that are whole.
  EXPECT_EQ(run.status, 1);
  EXPECT_TRUE(run.printed("  x.int: ends within a time step\n")) << run.output;
  EXPECT_TRUE(folder.read("x.int.ts1").ends_with("\n     1440.00,       1.500,      11.500\n"));
}

TEST(InterfaceFile, KeepsThePeakOfAnUnevenStep) {
  TemporaryFolder folder;
  // The last flow is the highest: 3.5 after 11 minutes and 40 seconds.
  const Step steps[] = {{2001001, 0}, {2001001, 300}, {2001001, 600}, {2001001, 700}};
  folder.write("x.int", interfaceFile(forms[1], 12.5, 0, steps));
  EXPECT_EQ(runIn(folder, "stormseries", {"-b", "-xp", "x.int"}).status, 0);
  // Steps of 300 seconds would end at 10 minutes. The row at 700 / 60 = 11.67 is needed to keep
  // 3.5, the highest flow.
  EXPECT_TRUE(
      folder.read("x.int.ts1")
          .ends_with(
              "       10.00,       2.500,      12.500\n       11.67,       3.500,      13.500\n"))
      << folder.read("x.int.ts1");
}

TEST(InterfaceFile, EndsAtAJumpInTime) {
  TemporaryFolder folder;
  // A gap of 9,999,999 seconds is still read, one of 10,000,000 is a jump. The last step lies a
  // second after the jump and isn't read either. These seconds need a layout with 8-byte reals, as
  // a float can't hold 19,999,999.
  const Step steps[] = {{2001001, 0}, {2001001, 9999999}, {2001001, 19999999}, {2001001, 20000000}};
  folder.write("x.int", interfaceFile(forms[0], 0, 0, steps));
  const stormseries::InterfaceFile file = stormseries::readInterfaceFile(folder.path("x.int"));
  EXPECT_EQ(file.times.size(), 2u);
  EXPECT_EQ(file.shortcoming, "is read up to a jump in time");
}

TEST(InterfaceFile, SurvivesDamage) {
  TemporaryFolder folder;
  // A fixed seed repeats the same damage in each run, and the file name tells the layout and the
  // round.
  std::minstd_rand random(7);
  for (const Form& form : forms) {
    const std::string whole = interfaceFile(form, form.layout == 5 ? 1 : 0, 1);
    for (int i = 0; i < 100; ++i) {
      std::string damaged = whole;
      for (int k = 0; k < 3; ++k) damaged[random() % whole.size()] = static_cast<char>(random());
      const std::string name = std::to_string(form.layout) + "-" + std::to_string(i);
      // The length runs from 0 to one byte short of the whole, so an empty file may be among them.
      folder.write(name, std::string_view(damaged).substr(0, random() % whole.size()));
      const stormseries::InterfaceFile file = stormseries::readInterfaceFile(folder.path(name));
      // The contents can't be foretold; what has to hold is one series of flows per location.
      EXPECT_EQ(file.flows.size(), file.locationIds.size());
    }
  }
}

// Buffers as a caller would own them, filled with '?', -1 and -2 so that places left untouched can
// be told from results. There is room for three names of 20 letters and for four steps at two
// locations.
struct Call {
  std::string names = std::string(3 * 20, '?');
  std::vector<float> times = std::vector<float>(4, -1);
  std::vector<float> flows = std::vector<float>(8, -1);
  std::int32_t steps = -2, locations = -2, found = 0;

  void run(const std::string& path, bool all, int maxSteps = 4, int maxLocations = 3) {
    const std::string padded = path + "   ";
    // -1 means yes, here as in the found that comes back.
    const std::int32_t allLocations = all ? -1 : 0, countOnly = 0;
    // Arguments go by address, except the lengths of the path and of a name at the end. The path
    // is handed over with blanks behind it.
    XPREADSWMMINTFILE(padded.data(), &allLocations, names.data(), times.data(), flows.data(),
                      &maxSteps, &maxLocations, &steps, &locations, &found, &countOnly,
                      static_cast<std::int64_t>(padded.size()), 20);
  }
};

TEST(InterfaceFile, IsReadForOtherPrograms) {
  TemporaryFolder folder;
  const std::string path = folder.path("x.ext");
  folder.write("x.ext", interfaceFile(forms[1], 0, 0));
  Call call;
  call.run(path, true);
  EXPECT_EQ(call.steps, 3);
  EXPECT_EQ(call.locations, 2);
  EXPECT_EQ(call.names, "Upper               Lower, W            " + std::string(20, '?'));
  EXPECT_EQ(call.times, (std::vector<float>{23.75, 24, 24.25, -1}));
  // Locations lie maxSteps places apart: the second starts at place 4, and the unused fourth step
  // of each keeps its -1.
  EXPECT_EQ(call.flows, (std::vector<float>{0.5, 1.5, 2.5, -1, 10.5, 11.5, 12.5, -1}));

  Call search;
  // The name wanted is given with a blank before it, in quotes and in small letters, and still has
  // to match "Lower, W". Its flows go to the front of the array.
  search.names.replace(0, 20, " 'lower, w'         ");
  search.run(path, false);
  EXPECT_EQ(search.found, -1);
  EXPECT_EQ(search.flows, (std::vector<float>{10.5, 11.5, 12.5, -1, -1, -1, -1, -1}));

  // Reading from /dev/null ends at once, so the wait can't hang the test.
  ASSERT_NE(std::freopen("/dev/null", "r", stdin), nullptr) << "the next call waits for Enter";
  Call tooSmall;
  // There is room for two steps, but the file has three. The call reports -1 steps, still gives
  // the number of locations and leaves the times untouched.
  tooSmall.run(path, true, 2);
  EXPECT_EQ(tooSmall.steps, -1);
  EXPECT_EQ(tooSmall.locations, 2);
  EXPECT_EQ(tooSmall.times, std::vector<float>(4, -1));
}

}  // namespace
}  // namespace vortan::test
