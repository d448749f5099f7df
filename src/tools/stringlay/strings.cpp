#include "tools/stringlay/strings.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>

#include "common/files/d12.h"
#include "common/files/open_file.h"
#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stringlay {
namespace {

// Heights.
constexpr double missing = std::numeric_limits<double>::quiet_NaN();
constexpr double unread = std::numeric_limits<double>::infinity();

bool isAny(std::string_view word, std::initializer_list<std::string_view> words) {
  return std::ranges::any_of(words, [&](std::string_view each) {
    return each.size() == word.size() && strEqualNoCase(each, word);
  });
}

bool isNeededFor(D12Use use, const D12_OBJECT_TYPE& block) {
  if (use == D12Use::sections) return block.isData3d;
  return block.hasLayout() && (use == D12Use::linesWithHipData || !block.isHipData);
}

class Reader {
 public:
  Reader(FileUnit& file, D12Use use, D12Strings& strings)
      : file_(file), reader_(file), use_(use), strings_(strings) {}

  void read() {
    while (reader_.next()) {
      if (reader_.depth < inString_) inString_ = nowhere;
      if (reader_.opens("string") && reader_.depth <= inString_)
        beginString();  // the one before may lack its last brace
      else if (reader_.depth == inString_)
        reader_.opensBlock ? readBlock() : readProperty();
      else if (reader_.depth == 0 && strings_.objects.empty() && reader_.is("null"))
        readNullHeight();
    }
    const bool isCut = reader_.depth >= inString_;
    endString(isCut);
    finishVertices();
    // What is there is converted, but the run has failed.
    if (isCut) msgWrite(1, joined("ERROR - A string doesn't end before ", file_.name(), " does."));
  }

 private:
  static constexpr int nowhere = std::numeric_limits<int>::max();

  void readNullHeight() {
    if (!nullHeights_.read(reader_.value()))
      failRun("ERROR - Problems finding start of data in .12da file", reader_.line);
    strings_.nullValue = nullHeights_.usual();
    std::string shown;
    appendFixed(shown, strings_.nullValue, 12, 3);
    printLine("\n12D null value set to:", shown);
  }

  void beginString() {
    endString();
    inString_ = reader_.depth + 1;
    const std::string_view type = reader_.value();
    isSuper_ = isAny(type, {"super"});
    is2d_ = isAny(type, {"2d", "alignment", "pipeline"});
    is3d_ =
        isAny(type, {"3d", "4d", "drainage", "face", "interface", "pipe", "pipeline", "polyline"});
    isPolyline_ = isAny(type, {"polyline"});
    unreadable_.clear();
    hasBlock_ = false;
    first_ = strings_.objects.size();
    strings_.objects.push_back({.stringType = std::string(type),
                                .dataLine = std::string(reader_.line),
                                .z = missing,
                                .isClosed = isPolyline_});
  }

  void readProperty() {
    const std::string_view value = reader_.value();
    D12_OBJECT_TYPE& object = strings_.objects.back();
    bool isRead = true;
    if (reader_.is("name")) {
      isRead = !value.empty();
      object.name = d12Text(value);
      windowsLatin1ToUtf8(object.name);
    } else if (reader_.is("z")) {
      isRead = d12ReadNumbers(value, missing, {&object.z, 1});
    } else if (reader_.is("closed") && (isPolyline_ || use_ != D12Use::sections)) {
      object.isClosed =
          !value.empty() && std::string_view("1YyTt").find(value.front()) != value.npos;
    }
    if (!isRead) unreadable_ = reader_.line;
  }

  // Super strings may have several blocks of data. Those without vertices are counted.
  void readBlock() {
    const bool isData = isSuper_
                            ? strContainsNoCase(reader_.keyword(), "data")
                            : isAny(reader_.keyword(), {"data", "data_2d", "data_3d", "hipdata"});
    if (!isData) return;
    if (hasBlock_) strings_.objects.push_back(strings_.objects.back());
    hasBlock_ = true;
    D12_OBJECT_TYPE& object = strings_.objects.back();
    object.dataLine = reader_.line;
    object.isData2d = is2d_ || reader_.is("data_2d");
    object.isData3d = is3d_ || reader_.is("data_3d");
    object.isHipData = reader_.is("hipdata");
    object.isNeeded = isNeededFor(use_, object);
    object.begin = object.end = strings_.places.size();
    if (object.isNeeded) readVertices(object);
  }

  // Properties may stand behind the blocks, too.
  void endString(bool isCut = false) {
    const auto blocks = std::span(strings_.objects).subspan(first_);
    const bool isNeeded = std::ranges::any_of(blocks, &D12_OBJECT_TYPE::isNeeded);
    if (!unreadable_.empty() && (isNeeded || isCut))
      failRun("ERROR - Reading data (d12ObjectType)", unreadable_);
    for (D12_OBJECT_TYPE& block : blocks) {
      block.name = blocks.back().name;
      block.z = blocks.back().z;
      block.isClosed = blocks.back().isClosed;
    }
  }

  // The rows are read later, together with many others. The first one stands at the end again,
  // where a closed string needs it.
  void readVertices(D12_OBJECT_TYPE& object) {
    const double height = object.hasHeights() ? unread : missing;
    const auto add = [&](std::string_view row) {
      strings_.places.emplace_back();
      strings_.heights.push_back(height);
      rows_.add(row);
    };
    firstRow_.clear();
    reader_.forRows([&](std::string_view row) {
      if (firstRow_.empty()) firstRow_ = row;
      add(row);
    });
    if (!firstRow_.empty()) add(firstRow_);
    object.end = strings_.places.size();
  }

  bool readVertex(std::size_t i, std::string_view row) {
    double& height = strings_.heights[i];
    double values[] = {unread, unread, height};
    if (!d12ReadNumbers(row, missing, std::span(values).first(height == unread ? 3 : 2)))
      return false;
    strings_.places[i] = {values[0], values[1]};
    height = nullHeights_.hold(values[2]) ? missing : values[2];
    return std::isfinite(values[0] + values[1]) && height != unread;
  }

  void finishVertices() {
    if (rows_.finish() < strings_.places.size())
      failRun("ERROR - Reading .12da file.  Erroneous line is:", rows_.badRow());
    const UnsetVector<Point>& places = strings_.places;
    for (D12_OBJECT_TYPE& object : strings_.objects) {
      if (object.begin == object.end) continue;
      // Some strings come back to their first vertex by themselves.
      if (!object.isClosed || places[object.end - 1] == places[object.end - 2]) --object.end;
      if (!object.hasHeights() && !nullHeights_.hold(object.z))
        std::ranges::fill(
            std::span(strings_.heights).subspan(object.begin, object.end - object.begin), object.z);
    }
  }

  FileUnit& file_;
  D12Reader reader_;
  D12Use use_;
  D12Strings& strings_;
  D12NullHeights nullHeights_;

  int inString_ = nowhere;  // the depth of what stands directly in the string
  bool isSuper_ = false, is2d_ = false, is3d_ = false, isPolyline_ = false;
  std::size_t first_ = 0;   // of its blocks
  bool hasBlock_ = false;   // that one was met
  std::string unreadable_;  // a property
  std::string firstRow_;    // of a block

  RowReader rows_{[this](std::size_t i, std::string_view row) { return readVertex(i, row); }};
};

}  // namespace

bool D12Strings::hasHeight(std::size_t vertex) const { return !std::isnan(heights[vertex]); }

std::size_t D12Strings::heightCount(const D12_OBJECT_TYPE& object) const {
  std::size_t count = 0;
  for (std::size_t i = object.begin; i < object.end; ++i) count += hasHeight(i);
  return count;
}

Box D12Strings::extent() const {
  Box box;
  for (const Point place : places) box.add(place);
  return box;
}

D12Strings readStrings(const std::string& fileName, D12Use use) {
  printLine("\nSearching for 12da objects...");
  InputText file(fileName);
  D12Strings strings = {.fileName = file->name()};
  Reader(*file, use, strings).read();
  file.close();
  if (strings.objects.empty()) failRun(joined("ERROR - No strings found in ", strings.fileName));
  return strings;
}

void failWithoutStrings(const D12Strings& strings, std::string_view hint) {
  failRun(joined("ERROR - No strings to convert in ", strings.fileName), hint);
}

}  // namespace vortan::stringlay
