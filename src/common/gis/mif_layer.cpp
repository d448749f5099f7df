// MIF/MID layers: objects in the .mif, one line of values for each of them in the .mid. A .mid or
// .csv alone is a table.
#include <algorithm>

#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/gis/backend.h"
#include "common/gis/code_page.h"
#include "common/gis/mi.h"
#include "common/gis/mif.h"
#include "common/gis/record.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// The same values with commas between them.
void appendWithCommas(std::string& line, std::string_view record, char delimiter,
                      const std::vector<GisField>& fields) {
  for (const GisField& field : fields) {
    const bool isText =
        field.type == GisFieldType::character || field.type == GisFieldType::logical;
    const std::size_t end = recordValueEnd(record, 0, delimiter);
    const std::string_view value = strTrim(record.substr(0, end));
    if (&field != &fields.front()) line += ',';
    if (isText && !value.starts_with('"'))
      appendQuoted(line, value);
    else
      line += value;
    record.remove_prefix(std::min(end + 1, record.size()));
  }
}

class MifInput : public LayerBackend {
 public:
  MifInput(const std::string& name, bool isTable) {
    const GisSettings& settings = gisSettings();
    if (isTable) mif_ = -1;
    miOpenLayer(name, mif_, mid_, GisMode::input,
                {.projection = mifNormaliseText(settings.expected.coordSys),
                 .check = "GIS",
                 .projectionIsError = settings.projectionMismatchIsError,
                 .ignoreBounds = settings.ignoreBounds,
                 .checkSaveDate = settings.checkSaveDate,
                 .saveDateIsError = settings.saveDateIsError,
                 .companionExtension = settings.saveDateExtension,
                 .logUnit = settings.logUnit});
  }

  void readHeader(GisHeader& header) override {
    if (mif_ < 1) return;
    header_ = mifReadHeader(fileUnit(mif_));
    dataStart_ = fileUnit(mif_).position();
    header.fields = header_.fields;
    header.projection.coordSys = header_.coordSys;
  }

  std::int64_t recordCount() override {
    FileUnit& mid = fileUnit(mid_);
    mid.rewind();
    std::int64_t count = 0;
    for (std::string_view line; mid.readLine(line);) ++count;
    mid.rewind();
    return count;
  }

  void rewind() override {
    if (mif_ > 0) fileUnit(mif_).moveTo(dataStart_);
    fileUnit(mid_).rewind();
    objects_ = records_ = 0;
  }

  bool nextObject(GIS_OBJECT_TYPE& object) override {
    if (mif_ < 1) return true;  // a table: readRecord finds its end
    if (!mifNextObject(fileUnit(mif_), object)) return false;
    if (header_.factor != Point{1, 1} || header_.shift != Point{0, 0}) {
      for (Point& point : object.points) point = transformed(point);
      object.centre = transformed(object.centre);
    }
    kind_ = object.kind;
    ++objects_;
    return true;
  }

  bool readRecord(std::string& line) override {
    // Callers may pass over the records of objects that they don't want.
    std::string_view record;
    while (records_ + 1 < objects_ && fileUnit(mid_).readLine(record)) ++records_;
    ++records_;
    if (!fileUnit(mid_).readLine(record)) {
      if (mif_ < 1) return false;
      failRun(joined("ERROR 0254 - Failed to read object attribute data record for a ",
                     gisKindName(kind_), " object in GIS layer."));
    }
    const char delimiter = header_.delimiter;
    const bool lacksDelimiter = header_.fields.size() > 1 && record.find(delimiter) == record.npos;
    if (mif_ < 1 || delimiter == ',' || lacksDelimiter)
      line = record;
    else
      appendWithCommas(line, record, delimiter, header_.fields);
    windowsLatin1ToUtf8(line);
    return true;
  }

  bool atEnd() override { return fileUnit(mif_ > 0 ? mif_ : mid_).atEnd(); }

  void close() override {
    for (int* unit : {&mif_, &mid_})
      if (*unit > 0) ENTEX_CLOSE_UNIT(*unit);
  }

 private:
  Point transformed(Point point) const {
    return {point.x * header_.factor.x + header_.shift.x,
            point.y * header_.factor.y + header_.shift.y};
  }

  int mif_ = 0, mid_ = 0;
  std::int64_t dataStart_ = 0;
  std::int64_t objects_ = 0, records_ = 0;  // read so far
  MifHeader header_;
  GisKind kind_ = GisKind::none;
};

class MifOutput : public LayerBackend {
 public:
  explicit MifOutput(const std::string& name) { miOpenLayer(name, mif_, mid_, GisMode::output); }

  void writeHeader(const GisHeader& header) override {
    mifWriteHeader(fileUnit(mif_), header);
    exact_ = header.exactCoordinates;
  }

  void writeObject(const GIS_OBJECT_TYPE& object) override {
    text_.clear();
    mifAppendObject(text_, object, exact_);
    if (object.kind != GisKind::none) text_ += style_;
    fileUnit(mif_).write(text_);
  }

  void writeRecord(GisKind, std::string_view line) override {
    text_ = line;
    utf8ToWindowsLatin1(text_);
    fileUnit(mid_).writeLine(text_);
  }

  void setStyle(std::string_view line1, std::string_view line2) override {
    style_.clear();
    for (const std::string_view line : {line1, line2})
      if (!strIsBlank(line)) style_.append(strTrimRight(line)) += '\n';
  }

  void close() override {
    ENTEX_CLOSE_UNIT(mif_);
    ENTEX_CLOSE_UNIT(mid_);
  }

 private:
  int mif_ = 0, mid_ = 0;
  bool exact_ = false;
  std::string style_, text_;
};

}  // namespace

std::unique_ptr<LayerBackend> openMifLayer(const LayerRequest& request) {
  if (request.mode == GisMode::output) return std::make_unique<MifOutput>(request.name);
  const bool isTable = request.acceptTables && pathExtension(request.name) == ".mid";
  return std::make_unique<MifInput>(request.name, isTable);
}

std::unique_ptr<LayerBackend> openCsvLayer(const LayerRequest& request) {
  if (request.mode == GisMode::output) shouldNotBeHere("gisOpenLayer");
  return std::make_unique<MifInput>(request.name, true);
}

}  // namespace vortan
