// -wld: a world file for a screen image, from the three control points of its MapInfo .tab file.
#include <array>

#include "common/files/open_file.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {
namespace {

struct ControlPoint {
  double x = 0, y = 0;         // on the map
  double column = 0, row = 0;  // in the image
};

// "(1800,2000) (800,0) Label "Pt 2"," gives both pairs.
bool readControlPoint(std::string_view line, ControlPoint& point) {
  const auto takePair = [&](double& a, double& b) {
    const std::size_t open = line.find('('), close = line.find(')');
    if (close == std::string_view::npos || open > close) return false;
    const std::string_view pair = line.substr(open + 1, close - open - 1);
    line.remove_prefix(close + 1);
    return readFree(pair, a, b);
  };
  return takePair(point.x, point.y) && takePair(point.column, point.row);
}

}  // namespace

void writeWorldFile(const std::string& tabFile) {
  constexpr std::string_view problems =
      "Problems creating .wld file - check that .tab file is for a MI georeferenced image.";
  InputText tab(tabFile);
  std::string_view line;
  do {
    if (!tab->readLine(line)) failRun("Could not create .wld file from .tab file");
  } while (!strContainsNoCase(line, "Type \"RASTER\""));
  std::array<ControlPoint, 3> points;
  for (ControlPoint& point : points)
    if (!tab->readLine(line) || !readControlPoint(line, point)) failRun(problems);
  tab.close();

  // The first point is the image's corner, the second one lies in its row and the third one in the
  // column of the second. Images that were registered by hand have others.
  const auto& [first, second, third] = points;
  if (first.column != 0 || first.row != 0 || second.column == 0 || second.row != 0 ||
      third.row == 0)
    failRun(problems);
  OutputText world(pathStripExtension(tabFile) + ".wld");
  world->writeLine(joined(shortestText((second.x - first.x) / second.column), "\n0.0\n0.0\n",
                          shortestText((third.y - second.y) / third.row), "\n",
                          shortestText(first.x), "\n", shortestText(first.y)));
  world.close();
  printLine("\nCreated .wld file from .tab file");
}

}  // namespace vortan::resultcast
