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
  layer.writeAll(GisKind::point, tin.points.size(),
                 [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
                   const TinPoint& point = tin.points[i];
                   object.points.push_back({point.x, point.y});
                   if (isReordered) record.add({std::int64_t{tin.newToOld[i]} + 1, 8});
                   record.add({static_cast<std::int64_t>(i) + 1, 8});
                   record.add({point.z, 12, 4});
                   return true;
                 });
  layer.close();
}

void writeTriangleLayer(const TIN_MODEL& tin, const std::string& name) {
  FeatureWriter layer(name, "R", {{"ID", GisFieldType::integer}}, decimalsOf(tin));
  layer.writeAll(GisKind::region, tin.triangles.size(),
                 [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
                   for (const std::size_t corner : {0, 1, 2, 0})
                     object.points.push_back(tin.place(tin.triangles[i][corner]));
                   record.add({static_cast<std::int64_t>(i) + 1, 8});
                   return true;
                 });
  layer.close();
}

}  // namespace

void tin_mif_write(const TIN_MODEL& tin, const FACETMILL_RUN& run) {
  takeCoordSys(run.coordSysLine);
  writeTriangleLayer(tin, run.inputName + "_T.mif");
  writePointLayer(tin, run.inputName + "_P.mif");
}

}  // namespace vortan::facetmill
