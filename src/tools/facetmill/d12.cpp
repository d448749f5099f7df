// A TIN in a 12d ASCII file (.12da):
//   tin {
//     name "Ground"
//     points {
//               0.0000          0.0000      1.5000
//               ...
//     }
//     triangles {
//           1      2      3
//     }
//   }
#include "common/files/d12.h"

#include <functional>

#include "common/files/rows.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/facetmill/tin.h"

namespace vortan::facetmill {
namespace {

bool findTin(FileUnit& file) {
  for (std::string_view line; d12ReadLine(file, line);)
    if (d12OpensBlock(line, "tin {")) return true;
  return false;
}

// The work is called at the beginning of each list and reads it to its end. False when the file
// ends before the TIN does.
using ReadList = std::function<void()>;
bool forLists(FileUnit& file, const ReadList& readPoints, const ReadList& readTriangles) {
  std::string_view line;
  for (int depth = 1; depth > 0;) {
    if (!d12ReadLine(file, line)) return false;
    if (d12OpensBlock(line, "points {"))
      readPoints();
    else if (d12OpensBlock(line, "triangles {"))
      readTriangles();
    else
      depth += d12BlocksOpened(line);
  }
  return true;
}

struct ListName {
  std::string_view one, several;
  std::string_view gap;  // before what is said of them
};
constexpr ListName points = {"point", "points", ""};
constexpr ListName triangles = {"triangle", "triangles", "\n\n"};

template <typename Element>
void makeRoom(FileUnit& file, const ListName& name, UnsetVector<Element>& list) {
  printLine("\nCounting 12D ", name.several, "...");
  if (!list.empty()) failReading(joined("There is a second list of ", name.several, "."));
  std::int64_t count = 0;
  for (std::string_view row; d12ReadRow(file, row);) facetmill_progress(++count);
  printLine(name.gap, "Found ", strFromInt(count), " ", name.several, " in 12D TIN");
  printLine("Allocating RAM for ", name.one, " data...");
  list.resize(static_cast<std::size_t>(count));
}

template <typename Element, typename Read>
void readList(FileUnit& file, const ListName& name, UnsetVector<Element>& list, const Read& read) {
  printLine("\nReading 12D ", name.several, "...");
  RowReader rows([&](std::size_t i, std::string_view row) { return read(row, list[i]); });
  std::int64_t count = 0;
  for (std::string_view row; d12ReadRow(file, row);) {
    rows.add(row);
    facetmill_progress(++count);
  }
  const auto good = static_cast<std::int64_t>(rows.finish());
  if (good < count)
    failReading(joined("The values of ", name.one, " ", strFromInt(good + 1), " can't be read."));
  printLine(name.gap, "Read ", strFromInt(count), " ", name.several, " from 12D TIN");
}

}  // namespace

TIN_MODEL d12_tin_read(FileUnit& file) {
  printLine("\nLooking for start of 12D TIN...");
  if (!findTin(file)) failReading("There is no TIN in it.");
  const std::int64_t start = file.position();
  printLine("\nFound start of 12D TIN.  Determining memory allocation...");
  TIN_MODEL tin;
  const bool isWhole = forLists(
      file, [&] { makeRoom(file, points, tin.points); },
      [&] { makeRoom(file, triangles, tin.triangles); });
  // What is there is converted, but the run has failed.
  if (!isWhole) msgWrite(1, joined("ERROR - The TIN doesn't end before ", file.name(), " does."));

  file.moveTo(start);
  printLine("\nFound start of 12D TIN...");
  forLists(
      file, [&] { readList(file, points, tin.points, readPoint); },
      [&] { readList(file, triangles, tin.triangles, readTriangle); });
  return tin;
}

void d12_tin_write(FileUnit& out, const TIN_MODEL& tin, const FACETMILL_RUN& run) {
  out.write(joined("null -99999\n// Created by ", programPath(), " (Build ", versionText,
                   ") from file ", run.inputName, R"(
model "TIN"

tin {
  name "TIN"

  points {
)"));
  writePoints(out, tin);
  out.write("  }\n  triangles {\n");
  writeTriangles(out, tin);
  out.write(joined(R"(  }
  colour white
  input {

    preserve_strings true
    remove_bubbles   true
    weed_tin         false
    triangle_data    false
    sort_tin         false
    cell_method      false
    models {

      "From )",
                   run.inputName, R"( using facetmill"
    }
  }
}
)"));
}

}  // namespace vortan::facetmill
