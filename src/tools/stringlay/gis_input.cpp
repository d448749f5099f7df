#include "tools/stringlay/gis_input.h"

#include "common/files/run.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stringlay {

void forSections(FeatureReader& lines, const UseSection& use) {
  printLine("\nSearching for Lines and Polylines...\n");
  std::int64_t number = 0;
  while (lines.next("L")) {
    const GIS_OBJECT_TYPE& object = lines.object();
    const auto sections = static_cast<std::int64_t>(object.partCount());
    if (sections > 1)
      printLine("Disaggregating combined polyline into ", strFromInt(sections), " polylines...");
    for (std::size_t part = 0; part < object.partCount(); ++part) {
      const std::span<const Point> places = object.partPoints(part);
      print("Polyline ", strFromInt(++number), " with ", strFromInt(std::ssize(places)),
            " nodes...");
      use(number, places);
      printLine();
    }
  }
  if (number == 0) lines.checkFound();
}

double requiredNumber(const FeatureReader& points, std::size_t column) {
  const std::optional<double> value = points.record()[column].real();
  if (!value)
    failRun("ERROR - Reading data",
            joined("        Column ", strFromInt(static_cast<std::int64_t>(column) + 1), " of ",
                   points.objectName(), " must hold a number."),
            recordLine(points.record()));
  return *value;
}

}  // namespace vortan::stringlay
