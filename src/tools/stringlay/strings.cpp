#include "tools/stringlay/strings.h"

#include <cmath>
#include <limits>

#include "common/files/d12.h"
#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/files/text_files.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stringlay {
namespace {

constexpr double unread = std::numeric_limits<double>::quiet_NaN();

// "name" in `name "Kerb"`, with its value.
bool isProperty(std::string_view line, std::string_view keyword, std::string_view& value) {
  if (!strEqualNoCase(line.substr(0, keyword.size()), keyword)) return false;
  value = line.substr(keyword.size());
  return value.empty() || std::string_view(" \t\"'").find(value.front()) != value.npos;
}

template <typename... Words>
bool holdsAny(std::string_view line, const Words&... words) {
  return (strContainsNoCase(line, words) || ...);
}

bool opensBlock(std::string_view line, std::string_view word) {
  return line.find('{') != line.npos && strContainsNoCase(line, word);
}

std::string typeOf(std::string_view header) {
  std::string type;
  strAfterKeyword(header, "string", type);
  return strTabsToBlanks(strTrim(type.substr(0, type.find('{'))));
}

class Reader {
 public:
  Reader(FileUnit& file, D12_STRINGS& strings) : file_(file), strings_(strings) {}

  void read() {
    bool inHeader = true;
    std::string_view value;
    while (d12ReadLine(file_, line_)) {
      if (opensBlock(line_, "string"))
        readString();
      else if (inHeader && isProperty(line_, "null", value))
        readNullValue(value);
      else if (inHeader)
        inHeader = !isProperty(line_, "model", value);
    }
    checkVertices();
  }

 private:
  void readNullValue(std::string_view value) {
    if (!strReadDouble(value, strings_.nullValue))
      failRun("WARNING - Problems finding start of data in .12da file", line_);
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
      if (!d12ReadLine(file_, line_)) return warnOfEnd();
      std::string_view rest;
      if (isProperty(line_, "string", rest) && rest.find('{') != rest.npos) {
        file_.stepBack();  // the last one lacks its brace
        break;
      }
      if (depth == 1 && readProperty()) continue;
      const bool isData =
          depth == 1 && opensBlock(line_, "data") && (isSuper || strings_.objects.size() == before);
      depth += d12BlocksOpened(line_);
      if (!isData) continue;
      addObject();
      if (!strings_.objects.back().hasLayout() || line_.find('}') != line_.npos) continue;
      if (!readVertices()) return warnOfEnd();
      depth += d12BlocksOpened(line_);
    }
    if (strings_.objects.size() == before) strings_.objects.push_back(string_);
  }

  bool readProperty() {
    std::string_view value;
    bool isRead = true;
    if (isProperty(line_, "name", value)) {
      isRead = FreeFormatReader(value).nextFileName(string_.name) == FreeValue::read;
      windowsLatin1ToUtf8(string_.name);
    } else if (isProperty(line_, "z", value)) {
      isRead = strReadDouble(value, height_);
    } else if (isPolyline_ && isProperty(line_, "closed", value)) {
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

  void warnOfEnd() const {
    msgWrite(1, joined("WARNING - A string doesn't end before ", file_.name(), " does."));
  }

  void checkVertices() {
    if (rows_.finish() < strings_.places.size())
      failRun("ERROR - Reading .12da file.  Erroneous line is:", rows_.badRow());
  }

  FileUnit& file_;
  D12_STRINGS& strings_;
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

bool D12_STRINGS::hasHeight(std::size_t vertex) const {
  return std::abs(heights[vertex] - nullValue) > 0.001;
}

Box D12_STRINGS::extent() const {
  Box box;
  for (const Point place : places) box.add(place);
  return box;
}

D12_STRINGS readStrings(const std::string& fileName) {
  printLine("\nSearching for 12da objects...");
  InputText file(fileName);
  D12_STRINGS strings = {.fileName = file->name()};
  Reader(*file, strings).read();
  file.close();
  if (strings.objects.empty()) failRun(joined("ERROR - No strings found in ", strings.fileName));
  return strings;
}

}  // namespace vortan::stringlay
