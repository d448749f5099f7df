// SMS .tin files:
//   TIN
//   BEGT
//   VERT 3
//             0.0000          0.0000      1.5000
//             ...
//   TRI  1
//         1      3      2
//   ENDT
#include <utility>

#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/facetmill/tin.h"

namespace vortan::facetmill {
namespace {

constexpr std::size_t valuesInRow = 3;

// The second and the third vertex are exchanged.
bool readSmsTriangle(std::string_view row, Triangle& triangle) {
  if (!readTriangle(row, triangle)) return false;
  std::swap(triangle[1], triangle[2]);
  return true;
}

std::size_t countValues(std::string_view row) {
  FreeFormatReader reader(row);
  std::string value;
  std::size_t count = 0;
  while (count < valuesInRow && reader.next(value) != FreeValue::end) ++count;
  return count;
}

// One row after the other: their values may go on in the next line.
void readWrappedRows(FileUnit& file, std::size_t count, const ReadRow& read) {
  std::string row;
  std::string_view line;
  for (std::size_t i = 0; i < count; ++i) {
    for (row.clear(); countValues(row) < valuesInRow; row.append(line) += ' ')
      if (!file.readLine(line)) failReading("The file ends too early.");
    if (!read(i, row)) failReading(strTrim(row));
  }
}

template <typename Element, typename Read>
void readList(FileUnit& file, UnsetVector<Element>& list, const Read& readElement) {
  const ReadRow read = [&](std::size_t i, std::string_view row) {
    return readElement(row, list[i]);
  };
  const std::int64_t start = file.position();
  RowReader rows(read);
  std::string_view line;
  for (std::int64_t i = 0; i < std::ssize(list) && file.readLine(line); ++i) {
    rows.add(line);
    facetmill_progress(i + 1);
  }
  if (rows.finish() == list.size()) return;
  file.moveTo(start);
  readWrappedRows(file, list.size(), read);
}

// `count` is the text behind the keyword. No file has more rows than bytes.
template <typename Element>
void makeRoom(FileUnit& file, std::string_view count, UnsetVector<Element>& list) {
  std::int64_t size = 0;
  if (!strReadInt8(count, size) || size < 0 || size > file.size()) failReading(strTrim(count));
  if (!list.empty()) failReading("There is a second list of points or of triangles.");
  list.resize(static_cast<std::size_t>(size));
}

}  // namespace

TIN_MODEL sms_tin_read(FileUnit& file) {
  std::string_view line;
  const auto isKeyword = [&](std::string_view word) {
    return strEqualNoCase(line.substr(0, word.size()), word);
  };
  if (!file.readLine(line) || !isKeyword("TIN"))
    failRun("ERROR - .tin file is not a SMS .tin format.");
  TIN_MODEL tin;
  while (file.readLine(line)) {
    if (isKeyword("BEGT")) {
      printLine("Found start of SMS TIN...");
    } else if (isKeyword("VERT")) {
      printLine("Allocating RAM for point data...");
      makeRoom(file, line.substr(4), tin.points);
      printLine("TIN has ", strFromInt(std::ssize(tin.points)), " points.  Reading points...");
      readList(file, tin.points, readPoint);
    } else if (isKeyword("TRI")) {
      makeRoom(file, line.substr(3), tin.triangles);
      printLine("\nTIN has ", strFromInt(std::ssize(tin.triangles)),
                " triangles.  Reading triangles...");
      printLine("Allocating RAM for triangle data...");
      readList(file, tin.triangles, readSmsTriangle);
    } else if (isKeyword("ENDT")) {
      printLine("Found end of SMS TIN...");
      break;
    }
  }
  std::int64_t others = 0;
  while (file.readLine(line)) others += isKeyword("BEGT");
  warnOfOthers(others);
  return tin;
}

void sms_tin_write(FileUnit& out, const TIN_MODEL& tin, const FACETMILL_RUN&) {
  out.write(joined("TIN\nBEGT\nVERT ", strFromInt(std::ssize(tin.points)), "\n"));
  writePoints(out, tin);
  out.writeLine(joined("TRI  ", strFromInt(std::ssize(tin.triangles))));
  writeTriangles(out, tin, {0, 2, 1});
  out.writeLine("ENDT");
}

}  // namespace vortan::facetmill
