// ESRI ASCII grids as files.
#include "grid/asc.h"

#include "common/files/output_file.h"
#include "common/files/registry.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/esri_header.h"
#include "grid/formats.h"
#include "host/console.h"

namespace vortan {
namespace {

class AscGrid : public GridBackend {
 public:
  AscGrid(const std::string& path, GridMode mode) {
    const bool isInput = mode == GridMode::input;
    ENTEX_OPEN_FREE_UNIT(unit_, isInput ? "I " : "O ", isInput ? path : claimOutputName(path));
  }

  GridHeader readHeader(int) override {
    FileUnit& unit = fileUnit(unit_);
    EsriHeaderReader reader;
    std::string_view line;
    do {
      if (!unit.readLine(line)) endForUnreadableHeader();
    } while (reader.take(line));
    header_ = reader.finish();
    // Every value takes two characters at least, unless it is repeated ("500*0.0").
    const bool repeats = line.find('*') != std::string_view::npos;
    if (!repeats && header_.rows > (unit.size() / 2 + 1) / header_.columns)
      endForUnreadableValues();
    unit.stepBack();
    return header_;
  }

  void readAsArray(std::span<float> values) override {
    readAscCells(fileUnit(unit_), header_, values);
    printLine();
  }

  void writeHeader(const GridHeader& header, int, const GRID_PARAMS_TYPE&) override {
    header_ = header;
    fileUnit(unit_).write(esriHeader(header));
  }

  void writeFromArray(std::span<const float> values, const GRID_PARAMS_TYPE& options) override {
    const bool integer = strEqualNoCase(gridParam(options, "INT"), "YES");
    int decimals = 3;
    strReadInt(gridParam(options, "DECIMAL_PRECISION"), decimals);
    printLine("\nWriting ASC grid...");
    writeAscCells(fileUnit(unit_), header_, values, decimals,
                  integer ? AscNumbers::integer : AscNumbers::decimal);
    printLine("\nFinished writing ASC grid.");
  }

  std::string fileName() const override { return fileUnit(unit_).name(); }

  void close() override { ENTEX_CLOSE_UNIT(unit_); }

 private:
  int unit_ = 0;
  GridHeader header_;
};

}  // namespace

std::unique_ptr<GridBackend> openAscGrid(const std::string& path, GridMode mode) {
  return std::make_unique<AscGrid>(path, mode);
}

}  // namespace vortan
