#include "common/netcdf/classic_file.h"

#include <netcdf.h>

#include <array>
#include <cmath>
#include <cstdint>
#include <string_view>
#include <vector>

#include "common/files/file_unit.h"
#include "common/netcdf/calls.h"
#include "common/text/bytes.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Numbers have 4 bytes, the high one first; in version 5 counts and lengths have 8.
//   "CDF", version, number of records
//   dimensions: name, length (0: one for each record)
//   attributes: name, type, values
//   variables:  name, numbers of the dimensions, attributes, type, size, place of the values
// Each list begins with a tag and a count, each name with its length. Names, values and records
// fill up whole words.
class ClassicHeader {
 public:
  ClassicHeader(FileUnit& file, int version) : file_(file), version_(version) {
    file_.moveTo(4);
    records_ = count();
    forList([&] {
      skipName();
      lengths_.push_back(count());
    });
    skipAttributes();
    forList([&] { readVariable(); });
  }

  void checkLength() const {
    for (const Variable& variable : variables_) {
      const double records = variable.hasRecords ? static_cast<double>(records_) : 1;
      const double end = variable.begin + (records - 1) * recordSize_ + variable.size;
      if (records > 0 && end > static_cast<double>(file_.size()))
        fail("The file ends before its values do");
    }
  }

 private:
  // Real numbers, as a damaged header may hold anything.
  struct Variable {
    double begin = 0, size = 1;  // of one record, where it has them
    bool hasRecords = false;
  };

  [[noreturn]] void fail(const char* why) const {
    throw NetcdfError(joined("nf90_open(", file_.name(), ")"), why);
  }
  template <typename Number>
  Number read() {
    char bytes[sizeof(Number)];
    if (file_.read(bytes, sizeof bytes) < sizeof bytes) fail("The file ends in its header");
    return fromBytes<Number>(bytes, ByteOrder::big);
  }
  std::uint64_t count() { return version_ == 5 ? read<std::uint64_t>() : read<std::uint32_t>(); }
  template <typename ReadItem>
  void forList(ReadItem readItem) {
    read<std::uint32_t>();
    for (std::uint64_t left = count(); left > 0; --left) readItem();
  }
  void skip(std::uint64_t values, std::uint64_t size) {
    const std::int64_t position = file_.position();
    if (values > static_cast<std::uint64_t>(file_.size() - position) / size)
      fail("The file ends in its header");
    file_.moveTo(position + static_cast<std::int64_t>((values * size + 3) / 4 * 4));
  }
  void skipName() {
    const std::uint64_t length = count();
    if (length > NC_MAX_NAME) fail("A name in it is too long");
    skip(length, 1);
  }
  std::uint64_t sizeOfType() {
    constexpr std::array<std::uint64_t, 12> sizes = {0, 1, 1, 2, 4, 4, 8, 1, 2, 4, 8, 8};
    const auto type = read<std::uint32_t>();
    if (type == 0 || type >= sizes.size()) fail("It holds values of an unknown type");
    return sizes[type];
  }
  void skipAttributes() {
    forList([&] {
      skipName();
      const std::uint64_t size = sizeOfType();
      skip(count(), size);
    });
  }
  void readVariable() {
    skipName();
    Variable variable;
    for (std::uint64_t left = count(); left > 0; --left) {
      const std::uint64_t dimension = count();
      if (dimension >= lengths_.size()) fail("A variable has an unknown dimension");
      if (lengths_[dimension] == 0)
        variable.hasRecords = true;
      else
        variable.size *= static_cast<double>(lengths_[dimension]);
    }
    skipAttributes();
    variable.size *= static_cast<double>(sizeOfType());
    count();
    variable.begin =
        static_cast<double>(version_ == 1 ? read<std::uint32_t>() : read<std::uint64_t>());
    variables_.push_back(variable);
    // The records of a single variable stand one behind the other.
    if (variable.hasRecords)
      recordSize_ =
          recordSize_ > 0 ? wholeWords(recordSize_) + wholeWords(variable.size) : variable.size;
  }
  static double wholeWords(double bytes) { return std::ceil(bytes / 4) * 4; }

  FileUnit& file_;
  int version_;
  std::uint64_t records_ = 0;
  std::vector<std::uint64_t> lengths_;  // of the dimensions
  std::vector<Variable> variables_;
  double recordSize_ = 0;  // of all variables together
};

}  // namespace

void checkClassicFile(const std::string& name) {
  FileUnit file;
  char start[4];
  if (!file.open(name, FileUnit::Access::read) || !file.readAt(0, start, sizeof start)) return;
  if (std::string_view(start, 3) == "CDF") ClassicHeader(file, start[3]).checkLength();
}

}  // namespace vortan
