// The strings of a 12d ASCII file. What stands between them, such as a TIN, is passed over.
//   null -999
//   model "Survey"
//   string 2d {
//     name "Kerb"
//     z 12.5
//     data {
//           500000.00000   6200000.00000
//     }
//   }
//   string super {
//     data_3d {
//           500000.00000   6200000.00000     12.5000
//     }
//     symbol_data {
//       ...
//     }
//   }
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "host/memory.h"

namespace vortan::stringlay {

// What the strings are converted to. Blocks that it doesn't need aren't read.
enum class D12Use { lines, linesWithHipData, sections };

// A block of data with its string. Super strings may have several of them.
struct D12_OBJECT_TYPE {
  std::string name{};
  std::string stringType{};  // "super"
  std::string dataLine{};    // "data_3d {"
  // What its vertices have. A block may be of two kinds; one that is of none has no vertices.
  bool isData2d = false;   // the height of their string
  bool isData3d = false;   // heights of their own
  bool isHipData = false;  // the same: they are the corners between the curves of an alignment
  bool isNeeded = false;   // only then it has vertices
  double z = 0;            // of the string, NaN where it has none
  bool isClosed = false;   // its first vertex is also the last one
  std::size_t begin = 0, end = 0;

  bool hasLayout() const { return isData2d || isData3d || isHipData; }
  bool hasHeights() const { return isData3d || isHipData; }  // one for each vertex
};

struct D12Strings {
  std::string fileName{};
  double nullValue = -99999;  // the height of lines that have none
  std::vector<D12_OBJECT_TYPE> objects{};
  // Of all objects, one behind the other.
  UnsetVector<Point> places{};
  UnsetVector<double> heights{};  // NaN where there is none

  std::span<const Point> placesOf(const D12_OBJECT_TYPE& object) const {
    return std::span(places).subspan(object.begin, object.end - object.begin);
  }
  bool hasHeight(std::size_t vertex) const;
  std::size_t heightCount(const D12_OBJECT_TYPE& object) const;  // of vertices that have one
  Box extent() const;
};

D12Strings readStrings(const std::string& fileName, D12Use use);
// Ends the run where nothing is converted, so that the output of an earlier one stays.
[[noreturn]] void failWithoutStrings(const D12Strings& strings, std::string_view hint = {});

}  // namespace vortan::stringlay
