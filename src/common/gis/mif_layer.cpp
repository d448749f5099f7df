// MIF/MID layers: objects in the .mif, one line of values for each of them in the .mid. A .mid or
// .csv alone is a table.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/gis/backend.h"
#include "common/gis/mi.h"
#include "common/gis/mif.h"
#include "common/gis/projection.h"
#include "common/gis/record.h"
#include "common/gis/stored_text.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

class MifInput : public LayerInput {
 public:
  MifInput(const std::string& name, bool isTable) {
    header_.delimiter = ',';
    files_ = isTable ? MifFiles{{}, InputText(name)} : openMifFiles(name, LayerMode::input);
  }

  std::string fileName() const override { return (files_.mif ? files_.mif : files_.mid)->name(); }

  void readHeader(GisHeader& header) override {
    if (!files_.mif) return;
    header_ = mifReadHeader(*files_.mif);
    dataStart_ = files_.mif->position();
    header.fields = header_.fields;
    header.projection.coordSys = header_.coordSys;
  }

  std::int64_t recordCount() override {
    FileUnit& mid = *files_.mid;
    const std::int64_t position = mid.position();
    mid.rewind();
    std::int64_t count = 0;
    for (std::string_view line; mid.readLine(line);) ++count;
    mid.moveTo(position);
    return count;
  }

  void rewind() override {
    if (files_.mif) files_.mif->moveTo(dataStart_);
    files_.mid->rewind();
  }

  bool next(GIS_OBJECT_TYPE& object, GisRecord& record) override {
    if (files_.mif && !mifNextObject(*files_.mif, object)) {
      requireNoRecord();
      return false;
    }
    header_.codePage.check(object.text);
    windowsLatin1ToUtf8(object.text);
    if (!nextRecord(object.kind, record)) return false;
    if (header_.factor != Point{1, 1} || header_.shift != Point{0, 0}) {
      for (Point& point : object.points) point = transformed(point);
      object.centre = transformed(object.centre);
    }
    return true;
  }

  // The kind and the record. The lines between two objects aren't read for it.
  bool nextToMeasure(GIS_OBJECT_TYPE& object, GisRecord& record) override {
    std::string_view line, rest;
    bool found = !files_.mif;
    while (!found && files_.mif->readLine(line)) found = mifObjectType(line, object.kind, rest);
    return found && nextRecord(object.kind, record);
  }

  void close() override {
    files_.mif.close();
    files_.mid.close();
  }

 private:
  bool nextRecord(GisKind kind, GisRecord& record) {
    std::string_view line;
    if (!files_.mid->readLine(line)) {
      if (!files_.mif) return false;
      failRun(joined("ERROR 0254 - Failed to read object attribute data record for a ",
                     gisKindName(kind), " object in GIS layer."));
    }
    header_.codePage.check(line);
    splitter_.split(line, header_.delimiter, header_.fields.size(), record);
    numbers_.clear();
    for (std::size_t i = 0; i < header_.fields.size(); ++i) {
      const GisFieldType type = header_.fields[i].type;
      if (record[i].isNone()) {
        if (type == GisFieldType::character) record.set(i, "");  // as others write it
      } else if (isNumber(type)) {
        readNumber(record, i);
      }
    }
    return true;
  }

  // Some programs write "nan" for nothing, and "1,5" where no comma separates the values.
  void readNumber(GisRecord& record, std::size_t column) {
    const std::string_view text = record[column].text(buffer_);
    if (text.ends_with('n') || text.ends_with('N')) {
      double value = 0;
      if (strReadDouble(text, value) && std::isnan(value)) record.set(column, {});
    } else if (header_.delimiter != ',' && text.find(',') != text.npos) {
      std::string& number = numbers_.add(text);
      std::ranges::replace(number, ',', '.');
      record.set(column, number);
    }
  }

  // Records behind the last object belong to objects that are lost.
  void requireNoRecord() {
    for (std::string_view line; files_.mid->readLine(line);) {
      if (strIsBlank(line)) continue;
      msgWrite(
          1,
          "CHECK 0322 - Early end of .mif file may have been encountered whilst reading object "
          "type.");
      failRun(joined("ERROR - ", files_.mif->name(),
                     " ends before its records do: it is incomplete, or its .mid file belongs to "
                     "another layer."));
    }
  }

  Point transformed(Point point) const {
    return {point.x * header_.factor.x + header_.shift.x,
            point.y * header_.factor.y + header_.shift.y};
  }

  MifFiles files_;
  std::int64_t dataStart_ = 0;
  MifHeader header_;
  RecordSplitter splitter_;
  KeptTexts numbers_;
  std::string buffer_;
};

// Objects and records as they stand in the files, but for letters that aren't ASCII.
struct MifBlock {
  std::string mif, mid;
  std::string buffer;    // for one value
  GIS_OBJECT_TYPE rest;  // for one object
  Box extent;
};

class MifOutput : public LayerOutput {
 public:
  explicit MifOutput(const std::string& name) : files_(openMifFiles(name, LayerMode::output)) {}

  void writeHeader(const GisHeader& header) override {
    // Six decimals of a degree are 11 cm.
    coordinates_.exact = header.exactCoordinates || isGeographic(header.projection);
    if (header.decimals > 0) coordinates_ = {.decimals = header.decimals};
    fields_ = header.fields;
    GisHeader written = header;
    for (const GisField& field : fields_) {
      written.isUnicode = written.isUnicode || !fitsWindowsLatin1(field.name);
      hasLetters_ = hasLetters_ || strHasNonAscii(field.name);
    }
    isUnicode_ = written.isUnicode;
    bounds_ = mifWriteHeader(*files_.mif, written);
  }

  void write(const GIS_OBJECT_TYPE& object, const GisRecord& record) override {
    encode(object, record, block_);
    write(block_);
  }
  std::int64_t writeAll(std::size_t count, const GisRule& rule) override {
    return writeInBlocks<MifBlock>(*this, count, rule);
  }

  void encode(const GIS_OBJECT_TYPE& object, const GisRecord& record, MifBlock& block) const {
    const GIS_OBJECT_TYPE& shape = gisUsableParts(object, block.rest, leastRegionVertices);
    mifAppendObject(block.mif, shape, coordinates_);
    if (bounds_.place != 0) block.extent.join(boxAround(shape.points));
    if (shape.kind != GisKind::none) block.mif += style_;
    for (std::size_t i = 0; i < fields_.size(); ++i) {
      if (i > 0) block.mid += ',';
      appendValue(fields_[i], record[i], block);
    }
    block.mid += '\n';
  }

  void write(MifBlock& block) {
    writeTexts(block.mif, *files_.mif);
    writeTexts(block.mid, *files_.mid);
    extent_.join(block.extent);
  }

  void setStyle(std::string_view line1, std::string_view line2) override {
    style_.clear();
    for (const std::string_view line : {line1, line2})
      if (!strIsBlank(line)) style_.append(strTrimRight(line)) += '\n';
  }

  void close() override {
    mifWidenBounds(*files_.mif, bounds_, extent_);
    files_.mif.close();
    files_.mid.close();
  }

 private:
  // Texts are written in the Windows code page, which every program reads. Letters that it lacks
  // need UTF-8, as long as no other letter has been written.
  void toCodePage(std::string& text) {
    if (!strHasNonAscii(text)) return;
    if (!isUnicode_ && !fitsWindowsLatin1(text)) {
      if (!hasLetters_) {
        mifChangeToUnicode(*files_.mif);
        isUnicode_ = true;
      } else if (!hasWarned_) {
        msgWrite(1, joined("WARNING - ", files_.mif->name(),
                           " can't hold all letters of its texts: \"?\" stands for the others."));
        hasWarned_ = true;
      }
    }
    hasLetters_ = true;
    if (!isUnicode_) utf8ToWindowsLatin1(text);
  }

  // Each line on its own: one that has letters may settle how those behind it are written.
  void writeTexts(std::string& lines, FileUnit& file) {
    if (!strHasNonAscii(lines)) {
      file.write(lines);
    } else {
      for (std::size_t begin = 0, end; begin < lines.size(); begin = end) {
        end = lines.find('\n', begin) + 1;
        line_.assign(lines, begin, end - begin);
        toCodePage(line_);
        file.write(line_);
      }
    }
    lines.clear();
  }

  static void appendValue(const GisField& field, const GisValue& value, MifBlock& block) {
    const std::string_view text = storedText(field.type, value, block.buffer);
    if (!field.isQuoted && !text.empty())
      block.mid += asField(text);
    else if (field.type == GisFieldType::character || field.type == GisFieldType::logical)
      appendQuoted(block.mid, text);
    else if (text.empty())
      gisReportLostText(field.name, value.text(block.buffer));
    else if (value.isText())
      block.mid += text;
    else
      value.appendTo(block.mid);  // as wide as it wants to be
  }

  MifFiles files_;
  MifBounds bounds_;
  Box extent_;  // of all objects
  MifCoordinates coordinates_;
  bool isUnicode_ = false, hasLetters_ = false, hasWarned_ = false;
  std::vector<GisField> fields_;
  std::string style_, line_;
  MifBlock block_;  // of single objects
};

}  // namespace

std::unique_ptr<LayerInput> openMifInput(const LayerRequest& request) {
  const bool isTable = request.acceptTables && request.name.format() == ".mid";
  return std::make_unique<MifInput>(request.name.file(), isTable);
}

std::unique_ptr<LayerInput> openCsvInput(const LayerRequest& request) {
  return std::make_unique<MifInput>(request.name.file(), true);
}

std::unique_ptr<LayerOutput> openMifOutput(const LayerRequest& request) {
  return std::make_unique<MifOutput>(request.name.file());
}

}  // namespace vortan
