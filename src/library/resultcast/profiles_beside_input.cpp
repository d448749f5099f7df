/*
 * Names calibration points and long profiles after their input layers and the suffix, has
 * writeProfiles write them by a ProfileForm, and adds a layer of the lines' vertices when
 * options.longProfiles is set.
 */
#include "library/resultcast/profiles_beside_input.h"

#include <cmath>

#include "common/files/data_name.h"
#include "common/files/paths.h"
#include "common/geometry/lines.h"
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "tools/resultcast/profiles.h"

namespace vortan::resultcast {
namespace {

void writeVertices(const std::string& lines, const std::string& name) {
  FeatureReader input(lines);
  FeatureWriter layer(name, "P", {{"Distance", GisFieldType::real}});
  while (input.next("L")) {
    const std::vector<double> chainages = chainagesAlong(input.points());
    // The decimals follow from the average step of each line, so two lines in one layer can
    // differ.
    const int decimals = decimalsForSteps(averageStep(input.points()), 3);
    for (std::size_t i = 0; i < chainages.size(); ++i)
      layer.writePoint(input.points()[i], {{chainages[i], 16, decimals}});
  }
  layer.close();
}

}  // namespace

void calibration_and_long_profiles_mif(const OutputContext& context, const MESH_RESULT_TYPE& result,
                                       const std::string& suffix) {
  const CAST_OPTIONS& options = context.options;
  const DataName points(options.calibrationFile), lines(options.longProfileFile);
  std::string column = strToIdentifier(pathFileName(result.name) + suffix);
  // Looks at the finished name, so that a column that would be 100 becomes _100 and can't be taken
  // for a number.
  if (strLooksNumeric(column)) column.insert(0, "_");
  // Rounded to a whole number: spacings of 99.6 and 100 both end in _lp100 and give the marker
  // layer the same name.
  const std::string spacing = strFromInt(std::lround(options.lpMarkerSpacing));
  ProfileForm form;
  form.resultName = pathFileName(result.name);
  form.calibrationLayer = points.beside(suffix + "_cp").text();
  form.resultColumn = column;
  form.differenceColumn = "Diff_" + column;
  form.markerLayer = lines.beside(joined(suffix, "_lp", spacing)).text();
  form.tableStem = lines.base();
  form.tableEnd = suffix;
  form.chainageWidth = 12;
  form.chainageDecimals = 1;
  form.decimals.reset();
  form.capsGreatest = true;
  writeProfiles(context, result, form);
  if (options.longProfiles)
    writeVertices(options.longProfileFile, lines.beside(suffix + "_lp").text());
}

}  // namespace vortan::resultcast
