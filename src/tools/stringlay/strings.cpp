#include "tools/stringlay/strings.h"

#include <cmath>
#include <limits>

#include "common/files/d12.h"
#include "common/files/open_file.h"
#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stringlay {
namespace {

constexpr double unread = std::numeric_limits<double>::quiet_NaN();

template <typename... Words>
bool holdsAny(std::string_view line, const Words&... words) {
  return (strContainsNoCase(line, words) || ...);
}

bool isNeededFor(D12Use use, const D12_OBJECT_TYPE& block) {
  if (use == D12Use::sections) return block.isData3d;
  return block.hasLayout() && (use == D12Use::linesWithHipData || !block.isHipData);
}

std::string typeOf(std::string_view header) {
  std::string type;
  strAfterKeyword(header, "string", type);
  return strTabsToBlanks(strTrim(type.substr(0, type.find('{'))));
}

class Reader {
 public:
  Reader(FileUnit& file, D12Use use, D12Strings& strings)
      : file_(file), use_(use), strings_(strings) {}

  void read() {
    bool inHeader = true;
    std::string_view value;
    while (d12ReadLine(file_, line_)) {
      if (d12OpensBlock(line_, "string"))
        readString();
      else if (inHeader && d12IsProperty(line_, "null", value))
        readNullValue(value);
      else if (inHeader)
        inHeader = !d12IsProperty(line_, "model", value);
    }
    checkVertices();
  }

 private:
  void readNullValue(std::string_view value) {
    if (!strReadDouble(value, strings_.nullValue))
      failRun("ERROR - Problems finding start of data in .12da file", line_);
    std::string shown;
    appendFixed(shown, strings_.nullValue, 12, 3);
    printLine("\n12D null value set to:", shown);
  }

  // Up to its closing brace.
  void readString() {
    const std::string header(line_);
    const bool isSuper = strContainsNoCase(header, "super");
    isPolyline_ = isClosed_ = strContainsNoCase(header, "polyline");
    is2d_ = holdsAny(header, "2d", "alignment", "pipeline");
    is3d_ = holdsAny(header, "3d", "4d", "drainage", "face", "pipe");
    string_ = {.stringType = typeOf(header), .dataLine = header};
    height_ = strings_.nullValue;

    const std::size_t before = strings_.objects.size();
    for (int depth = d12BlocksOpened(header); depth > 0;) {
      if (!d12ReadLine(file_, line_)) return reportEnd();
      std::string_view type;
      if (d12IsProperty(line_, "string", type) && d12OpensBlock(line_, "string")) {
        file_.stepBack();  // the last one lacks its brace
        break;
      }
      if (depth == 1 && readProperty()) continue;
      const bool isData = depth == 1 && d12OpensBlock(line_, "data") &&
                          (isSuper || strings_.objects.size() == before);
      const int opened = d12BlocksOpened(line_);
      depth += opened;
      if (!isData) continue;
      addObject();
      if (!strings_.objects.back().isNeeded || opened < 1) continue;
      if (!readVertices()) return reportEnd();
      depth += d12BlocksOpened(line_);
    }
    if (strings_.objects.size() == before) strings_.objects.push_back(string_);
  }

  bool readProperty() {
    std::string_view value;
    bool isRead = true;
    if (d12IsProperty(line_, "name", value)) {
      isRead = !strIsBlank(value);
      string_.name = d12Text(value);
      windowsLatin1ToUtf8(string_.name);
    } else if (d12IsProperty(line_, "z", value)) {
      isRead = strReadDouble(value, height_);
    } else if (isPolyline_ && d12IsProperty(line_, "closed", value)) {
      value = strTrim(value);
      isClosed_ = !value.empty() && std::string_view("1YyTt").find(value.front()) != value.npos;
    } else {
      return false;
    }
    if (!isRead) failRun("ERROR - Reading data (d12ObjectType)", line_);
    return true;
  }

  void addObject() {
    D12_OBJECT_TYPE object = string_;
    object.dataLine = line_;
    object.isData2d = is2d_ || strContainsNoCase(line_, "data_2d");
    object.isData3d = is3d_ || isPolyline_ || strContainsNoCase(line_, "data_3d");
    object.isHipData = strContainsNoCase(line_, "hipdata");
    object.isNeeded = isNeededFor(use_, object);
    object.begin = object.end = strings_.places.size();
    strings_.objects.push_back(std::move(object));
  }

  // False when the file ends before they do.
  bool readVertices() {
    D12_OBJECT_TYPE& object = strings_.objects.back();
    const double height = object.isData3d || object.isHipData ? unread : height_;
    std::string first;
    while (d12ReadRow(file_, line_)) {
      if (first.empty()) first = line_;
      addVertex(height, line_);
    }
    if (isClosed_ && !first.empty()) addVertex(height, first);
    object.end = strings_.places.size();
    return !line_.empty();
  }

  // `height` is the string's, or unread. The row is read later, together with many others.
  void addVertex(double height, std::string_view row) {
    strings_.places.push_back({unread, unread});
    strings_.heights.push_back(height);
    rows_.add(row);
  }

  // What is there is converted, but the run has failed.
  void reportEnd() const {
    msgWrite(1, joined("ERROR - A string doesn't end before ", file_.name(), " does."));
  }

  void checkVertices() {
    if (rows_.finish() < strings_.places.size())
      failRun("ERROR - Reading .12da file.  Erroneous line is:", rows_.badRow());
  }

  FileUnit& file_;
  D12Use use_;
  D12Strings& strings_;
  std::string_view line_;
  // Of the string that is being read:
  D12_OBJECT_TYPE string_;
  double height_ = 0;
  bool is2d_ = false, is3d_ = false, isPolyline_ = false, isClosed_ = false;

  RowReader rows_{[this](std::size_t i, std::string_view row) {
    Point& place = strings_.places[i];
    double& height = strings_.heights[i];
    const bool isRead = std::isnan(height) ? readFree(row, place.x, place.y, height)
                                           : readFree(row, place.x, place.y);
    return isRead && std::isfinite(place.x + place.y + height);
  }};
};

}  // namespace

bool D12Strings::hasHeight(std::size_t vertex) const {
  return std::abs(heights[vertex] - nullValue) > 0.001;
}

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
