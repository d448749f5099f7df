// A 12d ASCII file that is written: its header, then strings one by one.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "common/files/text_files.h"
#include "common/geometry/point.h"

namespace vortan::stringlay {

inline constexpr double nullHeight = -999;  // of the files that are written here

class StringWriter {
 public:
  // Names of models have letters, digits and blanks. Without a name it is "X".
  StringWriter(const std::string& fileName, std::string_view modelName);

  // Without heights it is a 2d string.
  void write(std::string_view name, std::span<const Point> places,
             std::span<const double> heights = {});
  FileUnit& file() const { return *out_; }
  void close() { out_.close(); }

 private:
  OutputText out_;
  std::string text_;
};

}  // namespace vortan::stringlay
