// Binary float grids: the values in the .flt file, northern row first, four bytes each; a text
// header in the .hdr file beside it.
#include "common/files/binary_values.h"
#include "common/files/open_file.h"
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/text/text.h"
#include "grid/esri_header.h"
#include "grid/formats.h"
#include "grid/prj_file.h"
#include "grid/readable_copy.h"
#include "host/threads.h"

namespace vortan {
namespace {

std::string headerName(const std::string& file) { return joined(pathStripExtension(file), ".hdr"); }

// What other programs say about the values, where it isn't what can be read.
struct Layout {
  std::string_view keyword, readable;
};
constexpr Layout layouts[] = {
    {"nbits", "32"}, {"pixeltype", "float"}, {"nbands", "1"}, {"skipbytes", "0"}};

std::string findImageWithHdr(const std::string& file) {
  return findBeside(file, {".bil", ".bip", ".bsq"});
}

class FltReader : public GridReader {
 public:
  explicit FltReader(const std::string& file)
      : data_(openGridInput(file)), headerName_(headerName(file)) {}

  GridHeader readHeader(const GridLayer&) override {
    FileUnit lines = openGridInput(headerName_);
    EsriHeaderReader reader;
    std::string_view line;
    std::string value, advice;
    while (lines.readLine(line)) {
      if (reader.take(line)) continue;
      if (strAfterKeyword(line, "byteorder", value))  // "MSBFIRST" or "M"
        order_ =
            strEqualNoCase(strTrim(value).substr(0, 1), "M") ? ByteOrder::big : ByteOrder::little;
      for (const auto& [keyword, readable] : layouts)
        if (strAfterKeyword(line, keyword, value) && !strEqualNoCase(value, readable))
          refuse(strTrim(line));
      // Other headers have the centre of the first cell in the place of the corner.
      if (strAfterKeyword(line, "ulxmap", value)) advice = adviseCopy({data_.name(), ""});
    }
    header_ = reader.finish(advice);
    const std::int64_t cells = data_.size() / static_cast<std::int64_t>(sizeof(float));
    if (header_.rows > cells / header_.columns) failForUnreadableValues();
    nextRow_ = 0;
    return header_;
  }

  void readRows(std::span<float> cells) override {
    data_.resume();
    const std::int64_t columns = header_.columns;
    const std::int64_t rows = std::ssize(cells) / columns;
    forRanges(std::ssize(cells), [&](std::int64_t from, std::int64_t to) {
      for (std::int64_t row = (from + columns - 1) / columns; row * columns < to; ++row)
        readRow(nextRow_ + rows - 1 - row, cells.subspan(static_cast<std::size_t>(row * columns),
                                                         static_cast<std::size_t>(columns)));
    });
    nextRow_ += rows;
  }
  void pause() override { data_.pause(); }

 private:
  [[noreturn]] void refuse(std::string_view layout) const {
    const bool isKnownToGdal = !strContainsNoCase(layout, "64");
    throw GridError(joined(
        "ERROR 2334 - VORTAN currently only supports one band of 32-bit float data in .flt files. "
        "The header of ",
        data_.name(), " says: ", layout,
        isKnownToGdal ? adviseCopy({data_.name(), ""}, {.isFirstBand = true}) : ""));
  }

  void readRow(std::int64_t number, std::span<float> row) {
    const auto bytes = static_cast<std::int64_t>(row.size_bytes());
    if (!data_.readAt(number * bytes, row.data(), row.size_bytes())) failForUnreadableValues();
    if (order_ != machineByteOrder) {
      for (float& value : row) value = reversedBytes(value);
    }
    clearNoData(row, header_.noData);
  }

  FileUnit data_;
  std::string headerName_;
  GridHeader header_;
  ByteOrder order_ = ByteOrder::little;
  std::int64_t nextRow_ = 0;  // from the north
};

class FltWriter : public GridWriter {
 public:
  explicit FltWriter(const std::string& file) : name_(file) {}

  void write(const GridHeader& header, const GridLayer&, std::span<const float> cells,
             const GRID_PARAMS_TYPE&) override {
    if (!data_) create(header);
    header_->write("byteorder LSBFIRST\n");
    const auto columns = static_cast<std::size_t>(header.columns);
    for (std::size_t end = cells.size(); end > 0; end -= columns)
      writeValues(*data_, cells.subspan(end - columns, columns));
  }

  std::string fileName() const override { return data_ ? data_->name() : name_; }

  void close() override {
    data_.close();
    header_.close();
    removeOutdated(joined(pathStripExtension(name_), ".stx"));  // statistics of the older cells
  }

 private:
  void create(const GridHeader& header) {
    name_ = claimFltOutput(name_, header.projection);
    data_ = OpenFile("BO", name_);
    header_ = OpenFile("O ", headerName(name_));
    header_->write(esriHeader(header));
  }

  std::string name_;
  OpenFile data_;
  OpenFile header_;
};

}  // namespace

void requireOwnHdr(const DataName& output) {
  if (output.format() != ".flt") return;
  const std::string image = findImageWithHdr(output.file());
  if (!image.empty())
    throw GridError(joined("ERROR - The header of ", image, " would be replaced: ",
                           headerName(output.file()), "\n        Name another file."));
}

std::string claimFltOutput(const std::string& file, const GridProjection& projection) {
  std::string free = claimOutputName(file, [&](const std::string& name) {
    const std::string image = findImageWithHdr(name);
    return image.empty() ? whyInputLiesElsewhere(name, projection)
                         : joined("would replace the header of \"", image, "\"");
  });
  requireOwnHdr(free);  // which was typed
  return free;
}

std::unique_ptr<GridReader> openFltInput(const std::string& file) {
  return std::make_unique<FltReader>(file);
}
std::unique_ptr<GridWriter> openFltOutput(const std::string& file) {
  return std::make_unique<FltWriter>(file);
}

}  // namespace vortan
