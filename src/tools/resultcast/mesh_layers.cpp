// Layers of the mesh itself, and of what happened in its elements over the whole run.
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {
namespace {

constexpr std::string_view pen = "    Pen (1,2,16711935)";
constexpr std::string_view brush = "    Brush (1,0,16777215)";

// Calls write(number, element, ring) for each element that wasn't removed.
template <typename Write>
void forEachRegion(const MESH_2DM_TYPE& mesh, Write write) {
  std::vector<Point> ring;
  std::int64_t number = 0;
  for (const MESH_ELEMENT_TYPE& element : mesh.elements) {
    ++number;
    if (element.removed) continue;
    elementRing(mesh, element, ring);
    write(number, element, ring);
  }
}

GisValue fixed(float value, int width, int decimals) {
  return {static_cast<double>(value), width, decimals};
}

}  // namespace

void write_mesh_layer(const OutputContext& context, const std::string& name) {
  const MESH_2DM_TYPE& mesh = context.mesh;
  using enum GisFieldType;
  FeatureWriter layer(name, "PR",
                      {{"Grid_Ref", character, 13},
                       {"SMS_ID", integer},
                       {"Elevation", real},
                       {"MatID", integer},
                       {"PtType", character, 2}});
  layer.style(pen, brush);
  forEachRegion(mesh, [&](std::int64_t number, const MESH_ELEMENT_TYPE& element,
                          const std::vector<Point>& ring) {
    const std::string reference =
        joined(strFromInt(element.gridReference[0]), ",", strFromInt(element.gridReference[1]));
    const float level = elementValue(
        element, [&](std::int32_t node) { return mesh.nodes[static_cast<std::size_t>(node)].z; });
    layer.write(GisKind::region, ring,
                {reference,
                 {number, element.kind == 4 ? 10 : 6},
                 fixed(level, 10, 3),
                 {element.material, 5},
                 "NA"});
  });
  layer.style("    Symbol (36,0,6,\"MapInfo Symbols\",256,0)");
  std::int64_t number = 0;
  for (const MESH_NODE_TYPE& node : mesh.nodes) {
    ++number;
    if (node.removed) continue;
    const int width = context.options.precisionWidth;
    const int decimals = context.options.precisionDecimals.value_or(3);
    layer.writePoint(node.point(), {"ND",
                                    {number, 6},
                                    fixed(node.z, width, decimals),
                                    {std::int64_t{-1}, 5},
                                    pointTypeText(node.type)});
  }
  layer.close();
}

void write_max_depth_layer(const MESH_2DM_TYPE& mesh, const Inundation& inundation,
                           const std::string& name) {
  using enum GisFieldType;
  FeatureWriter layer(name, "R",
                      {{"Grid_Ref", integer},
                       {joined("Max_", strToIdentifier(inundation.quantity)), real},
                       {"Time_Wet", real}});
  layer.style(pen, brush);
  forEachRegion(
      mesh, [&](std::int64_t number, const MESH_ELEMENT_TYPE&, const std::vector<Point>& ring) {
        const auto valueOf = [&](const std::vector<float>& values) {
          return values.empty() ? GisValue()
                                : fixed(values[static_cast<std::size_t>(number) - 1], 10, 2);
        };
        layer.write(GisKind::region, ring,
                    {{number, 10}, valueOf(inundation.greatest), valueOf(inundation.duration)});
      });
  layer.close();
}

}  // namespace vortan::resultcast
