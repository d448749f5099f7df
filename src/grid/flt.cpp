// Binary float grids: the values in the .flt file, northern row first, four bytes each; a text
// header in the .hdr file beside it.
#include "common/files/output_file.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/text/bytes.h"
#include "common/text/text.h"
#include "grid/esri_header.h"
#include "grid/formats.h"
#include "host/console.h"

namespace vortan {
namespace {

class FltGrid : public GridBackend {
 public:
  FltGrid(const std::string& path, GridMode mode) {
    const bool isInput = mode == GridMode::input;
    const std::string name = isInput ? path : claimOutputName(path);
    ENTEX_OPEN_FREE_UNIT(dataUnit_, isInput ? "BI" : "BO", name);
    ENTEX_OPEN_FREE_UNIT(headerUnit_, isInput ? "I " : "O ",
                         joined(pathStripExtension(name), ".hdr"));
  }

  GridHeader readHeader(int) override {
    EsriHeaderReader reader;
    std::string_view line;
    while (fileUnit(headerUnit_).readLine(line)) {
      std::string order;
      if (!reader.take(line) && strAfterKeyword(line, "byteorder", order))
        order_ = strContainsNoCase(order, "MSB") ? ByteOrder::big : ByteOrder::little;
    }
    header_ = reader.finish();
    const std::int64_t cells =
        fileUnit(dataUnit_).size() / static_cast<std::int64_t>(sizeof(float));
    if (header_.rows > cells / header_.columns) endForUnreadableValues();
    return header_;
  }

  void readAsArray(std::span<float> values) override {
    const auto columns = static_cast<std::size_t>(header_.columns);
    for (std::size_t end = values.size(); end > 0; end -= columns) {
      const std::span<float> row = values.subspan(end - columns, columns);
      if (fileUnit(dataUnit_).read(row.data(), row.size_bytes()) != row.size_bytes())
        endForUnreadableValues();
      if (order_ == machineByteOrder) continue;
      for (float& value : row) value = reversedBytes(value);
    }
  }

  void writeHeader(const GridHeader& header, int, const GRID_PARAMS_TYPE&) override {
    header_ = header;
    fileUnit(headerUnit_).write(esriHeader(header) + "byteorder LSBFIRST\n");
  }

  void writeFromArray(std::span<const float> values, const GRID_PARAMS_TYPE&) override {
    printLine("\nWriting FLT grid...");
    const auto columns = static_cast<std::size_t>(header_.columns);
    for (std::size_t end = values.size(); end > 0; end -= columns) {
      const auto bytes = std::as_bytes(values.subspan(end - columns, columns));
      fileUnit(dataUnit_).write({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    }
    printLine("Finished writing FLT grid.");
  }

  std::string fileName() const override { return fileUnit(dataUnit_).name(); }

  void close() override {
    ENTEX_CLOSE_UNIT(dataUnit_);
    ENTEX_CLOSE_UNIT(headerUnit_);
  }

 private:
  int dataUnit_ = 0;
  int headerUnit_ = 0;
  GridHeader header_;
  ByteOrder order_ = ByteOrder::little;
};

}  // namespace

std::unique_ptr<GridBackend> openFltGrid(const std::string& path, GridMode mode) {
  return std::make_unique<FltGrid>(path, mode);
}

}  // namespace vortan
