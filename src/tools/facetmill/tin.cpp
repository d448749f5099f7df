#include "tools/facetmill/tin.h"

#include <algorithm>
#include <utility>

#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/geometry/measures.h"
#include "common/messages/messages.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::facetmill {
namespace {

double averageSide(const TIN_MODEL& tin) {
  double length = 0;
  for (const auto& [a, b, c] : tin.triangles)
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}})
      length += segmentLength(tin.place(from), tin.place(to));
  return length / static_cast<double>(3 * tin.triangles.size());
}

}  // namespace

Box TIN_MODEL::extent() const {
  Box box;
  for (const TinPoint& point : points) box.add({point.x, point.y});
  return box;
}

void checkTin(const TIN_MODEL& tin) {
  if (tin.points.empty() || tin.triangles.empty()) failReading("It has no points or no triangles.");
  const auto pointCount = static_cast<unsigned>(tin.points.size());
  for (std::size_t t = 0; t < tin.triangles.size(); ++t)
    for (const int vertex : tin.triangles[t])
      if (static_cast<unsigned>(vertex) >= pointCount)
        failRun(joined("ERROR - Problem with TIN connectivity - Cannot find node in triangle ",
                       strFromInt(static_cast<std::int64_t>(t) + 1)));
}

bool readPoint(std::string_view row, TinPoint& point) {
  return readMeasures(row, point.x, point.y, point.z);
}

bool readTriangle(std::string_view row, Triangle& triangle) {
  triangle = {};
  if (!readFree(row, triangle)) return false;
  for (int& vertex : triangle) vertex = std::max(vertex, 0) - 1;
  return true;
}

int decimalsOf(const TIN_MODEL& tin) { return decimalsForSteps(averageSide(tin), 4); }

void writePoints(FileUnit& out, const TIN_MODEL& tin) {
  printLine("\nWriting ", strFromInt(std::ssize(tin.points)), " points...");
  const int decimals = decimalsOf(tin);
  writeRows(out, tin.points.size(), [&](std::string& row, std::size_t i) {
    const TinPoint& point = tin.points[i];
    appendFixed(row, point.x, 16, decimals);
    appendFixed(row, point.y, 16, decimals);
    appendFixed(row, point.z, 12, 4);
  });
}

void writeTriangles(FileUnit& out, const TIN_MODEL& tin, const std::array<std::size_t, 3>& order) {
  printLine("\nWriting ", strFromInt(std::ssize(tin.triangles)), " triangles...");
  writeRows(out, tin.triangles.size(), [&](std::string& row, std::size_t i) {
    for (const std::size_t vertex : order) appendFixed(row, tin.triangles[i][vertex] + 1, 7);
  });
}

void facetmill_progress(std::int64_t count) {
  if (count % 10'000 != 0) return;
  std::string text;
  appendFixed(text, count, 8);
  print(text);
}

void warnOfOthers(std::int64_t count) {
  if (count > 0)
    msgWrite(1, joined("WARNING - Only the first TIN is converted. Left out: ", strFromInt(count)));
}

void failReading(std::string_view reason) {
  failRun("ERROR - Reading TIN file", joined("        ", reason));
}

}  // namespace vortan::facetmill
