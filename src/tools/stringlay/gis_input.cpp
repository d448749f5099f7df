/*
 * Reads lines and heights from GIS layers and hands them one at a time to a function of the
 * caller. Heights come from the first column, whatever its name. Bad numbers end the run, while
 * numbers that stand for a missing height are counted and left out.
 */
#include "tools/stringlay/gis_input.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/stringlay/string_writer.h"

namespace vortan::stringlay {

void forSections(FeatureReader& lines, const UseSection& use) {
  printLine("\nSearching for Lines and Polylines...\n");
  // Counts sections over the whole layer, not objects: a line of two parts followed by one of a
  // single part gives 1, 2 and 3.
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
      // The caller may print its own remark here; it continues the message begun above, and
      // printLine then ends it.
      use(number, places);
      printLine();
    }
  }
  if (number == 0) lines.checkFound();
}

double requiredNumber(const FeatureReader& points, std::size_t column) {
  // `column` counts from 0, but the message counts from 1: column 0 is reported as Column 1.
  const std::optional<double> value = points.record()[column].real();
  if (!value)
    failRun("ERROR - Reading data",
            joined("        Column ", strFromInt(static_cast<std::int64_t>(column) + 1), " of ",
                   points.objectName(), " must hold a number."),
            recordLine(points.record()));
  return *value;
}

void checkHeightColumn(const FeatureReader& layer) {
  const auto isZ = [](const GisField& field) { return strEqualNoCase(field.name, "Z"); };
  const std::vector<GisField>& fields = layer.fields();
  // Warns only when some column is called Z and the first is not. The first test also makes sure
  // that there is a first column to look at.
  if (std::ranges::any_of(fields, isZ) && !isZ(fields.front()))
    msgWrite(1, joined("CHECK - Heights are read from the first column, ", fields.front().name,
                       ", and not from Z."));
}

bool isMissingHeight(double height) {
  // The last one is that of vertices outside the grid which gives breaklines their heights.
  constexpr double numbers[] = {nullHeight, -9999, -99999, 99999};
  // Compares exactly, so -9999 is missing but -9999.5 is a height.
  return std::ranges::find(numbers, height) != std::end(numbers);
}

void forHeights(FeatureReader& points, std::string_view letters, const UseHeight& use) {
  checkHeightColumn(points);
  std::int64_t missing = 0;
  while (points.next(letters)) {
    // `letters` may ask for lines as well. They are passed over before the number is read, so
    // their first column may hold anything.
    if (points.letter() != 'P') continue;
    const double height = requiredNumber(points, 0);
    if (isMissingHeight(height))
      ++missing;
    else
      use(points.points()[0], height);
  }
  // One warning with the count stands for all the points left out.
  if (missing > 0)
    msgWrite(1, joined("WARNING - Points without a height are left out: ", strFromInt(missing)));
}

}  // namespace vortan::stringlay
