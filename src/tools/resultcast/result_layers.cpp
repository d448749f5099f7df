// A layer for each dataset and time: points with the values of the wet nodes, vectors as arrows, or
// regions with those of the wet elements.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/angles.h"
#include "common/gis/features.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/outputs.h"
#include "tools/resultcast/vector_objects.h"

namespace vortan::resultcast {
namespace {

// The ground and the depth stand beside a level, but only where the dataset itself is named so.
bool showsDepth(const MESH_RESULT_TYPE& result) {
  return strEqualNoCase(result.datasetName, "Water Level");
}

class ResultLayers : public ResultOutput {
 public:
  explicit ResultLayers(const OutputContext& context)
      : options_(context.options),
        mesh_(context.mesh),
        vectors_(context.options, context.mesh.cellSize) {}

  void write(const MESH_RESULT_TYPE& result) override {
    if (options_.vectorOutput && !result.isVector) {
      printLine("\nWARNING - Unable to write -vector or -arrow output for scalar dataset.");
      return printLine("   Skipping...");
    }
    hasLayers_ = true;
    if (result.isCellCentred) return write_cell_centred_layer(result);
    if (options_.regionOutput) return writeRegions(result);
    writePoints(result);
  }
  void finish() override {
    if (!hasLayers_) failRun("ERROR - No vector dataset found for -vector or -arrow output.");
  }

 private:
  GisValue value(float number, int width = 12) const {
    const int decimals = options_.precisionDecimals.value_or(3);
    return {static_cast<double>(number),
            options_.precisionDecimals ? options_.precisionWidth : width, decimals};
  }

  std::vector<GisField> fieldsOf(const MESH_RESULT_TYPE& result) const {
    const std::string name = strLeft(strToIdentifier(result.datasetName), 32);
    if (result.isVector)
      return vectors_.fields(options_.vectorOutput && !options_.verbose ? "Value" : name);
    constexpr GisFieldType real = GisFieldType::real;
    if (showsDepth(result)) return {{"WaterLevel", real}, {"GroundLevel", real}, {"Depth", real}};
    return {{name, real}};
  }

  // A node whose value is NaN has none.
  void writePoints(const MESH_RESULT_TYPE& result) const {
    if (std::ranges::all_of(mesh_.nodes, &MESH_NODE_TYPE::removed))
      failRun("ERROR - No node of the mesh is left for the output layer.");
    const bool isLevel = result.isOf("Water Level");
    const bool hasCutOff = !result.isVector && (isLevel || result.isOf("Depth"));
    if (hasCutOff) {
      printLine("\n", isLevel ? "Water level output detected - " : "Depth output detected- ",
                "Setting cutoff depth of: ", strFromReal(options_.cutoffDepth));
      printLine("  Can be modified with -cd<depth> option.");
    }
    FeatureWriter layer(result.name, options_.vectorOutput ? "R" : "P", fieldsOf(result));
    printLine("\nDetermining wet/dry flag for SMS nodes...");
    const std::vector<bool> wet = wetNodes(mesh_, result);
    const auto hasValue = [&](std::size_t i) {
      return !mesh_.nodes[i].removed && wet[i] && !std::isnan(result.length(i));
    };
    if (result.isVector) {
      for (std::size_t i = 0; i < mesh_.nodes.size(); ++i)
        if (hasValue(i))
          vectors_.write(layer, mesh_.nodes[i].point(), result.values[i], result.yValues[i]);
      return layer.close();
    }
    const bool hasDepth = showsDepth(result);
    layer.writeAll(GisKind::point, mesh_.nodes.size(),
                   [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
                     if (!hasValue(i)) return false;
                     const MESH_NODE_TYPE& node = mesh_.nodes[i];
                     const float number = result.values[i];
                     const float depth = isLevel ? number - node.z : number;
                     if (hasCutOff && depth < options_.cutoffDepth) return false;
                     object.points.push_back(node.point());
                     record.add(value(number));
                     if (hasDepth) {
                       record.add(value(node.z));
                       record.add(value(depth));
                     }
                     return true;
                   });
    layer.close();
  }

  void writeRegions(const MESH_RESULT_TYPE& result) const {
    if (!mesh_.highResolution) failRun("ERROR - region option only valid for high res results.");
    FeatureWriter layer(result.name, "R", fieldsOf(result));
    writeWetElements(
        layer, result, [&](std::size_t, const MESH_ELEMENT_TYPE& element, GisRecord& record) {
          if (element.kind == 4) shouldNotBeHere("e4q in high res.");
          const auto mean = [&](const std::vector<float>& values) {
            return elementValue(
                element, [&](std::int32_t node) { return values[static_cast<std::size_t>(node)]; });
          };
          const float number = mean(result.values);
          const float y = result.isVector ? mean(result.yValues) : 0;
          if (std::isnan(number + y)) return false;
          if (result.isVector) {
            record = vectors_.record(number, y);  // with -verbose more than these two
            const float direction =
                atan2Degrees(static_cast<double>(y), static_cast<double>(number));
            record.set(0, value(std::sqrt(number * number + y * y), 10));
            record.set(1, value(direction, 10));
            return true;
          }
          record.add(value(number, 10));
          if (showsDepth(result)) {
            const float ground = elementValue(element, [&](std::int32_t node) {
              return mesh_.nodes[static_cast<std::size_t>(node)].z;
            });
            record.add(value(ground, 10));
            const float depth = number - ground;  // of nine nodes at the one in the middle
            record.add(value(element.kind == 9 ? depth : std::max(depth, 0.0F), 10));
          }
          return true;
        });
  }

  void write_cell_centred_layer(const MESH_RESULT_TYPE& result) const {
    using enum GisFieldType;
    if (options_.vectorOutput)
      printLine("\nWARNING - Values of cells become regions: -vector has no effect.");
    std::vector<GisField> fields{{"Cell_ID", integer}};
    if (result.isVector) {
      fields.insert(fields.end(), {{"Magnitude", real}, {"Angle", real}});
    } else {
      fields.push_back({"Value", real});
    }
    FeatureWriter layer(result.name, "R", fields);
    writeWetElements(layer, result,
                     [&](std::size_t i, const MESH_ELEMENT_TYPE&, GisRecord& record) {
                       if (std::isnan(result.length(i))) return false;
                       record.add({static_cast<std::int64_t>(i) + 1, 10});
                       record.add(value(result.isVector ? result.length(i) : result.values[i], 10));
                       if (result.isVector)
                         record.add(value(atan2Degrees(static_cast<double>(result.yValues[i]),
                                                       static_cast<double>(result.values[i])),
                                          10));
                       return true;
                     });
  }

  // A region for each element. fill(i, element, record) is false where there is no value.
  template <typename Fill>
  void writeWetElements(FeatureWriter& layer, const MESH_RESULT_TYPE& result,
                        const Fill& fill) const {
    layer.writeAll(GisKind::region, mesh_.elements.size(),
                   [&](std::size_t i, GIS_OBJECT_TYPE& object, GisRecord& record) {
                     const MESH_ELEMENT_TYPE& element = mesh_.elements[i];
                     if (element.removed || result.active[i] == 0) return false;
                     elementRing(mesh_, element, object.points);
                     return fill(i, element, record);
                   });
    layer.close();
  }

  const CAST_OPTIONS& options_;
  const MESH_2DM_TYPE& mesh_;
  const VectorObjects vectors_;
  bool hasLayers_ = false;
};

}  // namespace

std::unique_ptr<ResultOutput> openLayers(const OutputContext& context) {
  return std::make_unique<ResultLayers>(context);
}

}  // namespace vortan::resultcast
