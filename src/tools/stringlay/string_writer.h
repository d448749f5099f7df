// A 12d ASCII file that is written: its header, then strings one by one.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "common/files/open_file.h"
#include "common/geometry/point.h"

namespace vortan::stringlay {

inline constexpr double nullHeight = -999;  // of the files that are written here

// What no other program writes: where it is missing, a file whose name the user hasn't typed stays.
inline constexpr std::string_view stringMark =
    "\n  breakline line\n  colour    red\n  style     1\n";
inline constexpr std::string_view resultMark = "\n  // xy location of symbol\n";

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
