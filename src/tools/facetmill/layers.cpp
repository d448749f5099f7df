// The MIF/MID layers of a TIN.
#include "common/gis/features.h"
#include "common/gis/projection_template.h"
#include "tools/facetmill/tin.h"

namespace vortan::facetmill {
namespace {

void writePointLayer(const TIN_MODEL& tin, const std::string& name) {
  const bool isReordered = !tin.newToOld.empty();
  std::vector<GisField> fields = {{"ID", GisFieldType::integer}, {"Z", GisFieldType::real}};
  if (isReordered) {
    fields.front().name = "ID_Original";
    fields.insert(fields.begin() + 1, {"ID_Reordered", GisFieldType::integer});
  }
  FeatureWriter layer(name, "P", fields);
  GisRecord record;
  for (std::size_t i = 0; i < tin.points.size(); ++i) {
    const TinPoint& point = tin.points[i];
    record.clear();
    if (isReordered) record.add({std::int64_t{tin.newToOld[i]} + 1, 8});
    record.add({static_cast<std::int64_t>(i) + 1, 8});
    record.add({point.z, 12, 4});
    layer.writePoint({point.x, point.y}, record);
  }
  layer.close();
}

void writeTriangleLayer(const TIN_MODEL& tin, const std::string& name) {
  FeatureWriter layer(name, "R", {{"ID", GisFieldType::integer}});
  std::int64_t number = 0;
  for (const Triangle& triangle : tin.triangles) {
    const Point ring[] = {tin.place(triangle[0]), tin.place(triangle[1]), tin.place(triangle[2]),
                          tin.place(triangle[0])};
    layer.write(GisKind::region, ring, {{++number, 8}});
  }
  layer.close();
}

}  // namespace

void tin_mif_write(const TIN_MODEL& tin, const FACETMILL_RUN& run) {
  takeCoordSys(run.coordSysLine);
  writeTriangleLayer(tin, run.inputName + "_T.mif");
  writePointLayer(tin, run.inputName + "_P.mif");
}

}  // namespace vortan::facetmill
