#include "tools/resultcast/results.h"

#include "common/files/paths.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/output_names.h"

namespace vortan::resultcast {
namespace {

// The levels of the ground, which the mesh itself holds.
class MeshLevels : public MeshResults {
 public:
  MeshLevels(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh)
      : options_(options), mesh_(mesh) {}

  bool next(MESH_RESULT_TYPE& result) override {
    if (done_) return false;
    done_ = true;
    result.name =
        options_.outputName.empty()
            ? build_output_name(options_, {.base = pathStripExtension(options_.input) + ".2dm"})
            : withExtension(options_.outputName, outputExtension(options_));
    for (const MESH_NODE_TYPE& node : mesh_.nodes) result.values.push_back(node.z);
    result.active.assign(mesh_.elements.size(), 1);
    return true;
  }

 private:
  const CAST_OPTIONS& options_;
  const MESH_2DM_TYPE& mesh_;
  bool done_ = false;
};

}  // namespace

bool MESH_RESULT_TYPE::isOf(std::string_view type) const {
  return strEqualNoCase(datasetName, type);
}

void MESH_RESULT_TYPE::setVectors(std::span<const float> pairs) {
  values.resize(pairs.size() / 2);
  yValues.resize(values.size());
  for (std::size_t i = 0; i < values.size(); ++i) {
    values[i] = pairs[2 * i];
    yValues[i] = pairs[2 * i + 1];
  }
}

std::vector<bool> wetNodes(const MESH_2DM_TYPE& mesh, const MESH_RESULT_TYPE& result) {
  std::vector<bool> wet(mesh.nodes.size());
  for (std::size_t i = 0; i < mesh.elements.size(); ++i) {
    if (result.active[i] == 0) continue;
    for (const std::int32_t node : mesh.elements[i].allNodes())
      wet[static_cast<std::size_t>(node)] = true;
  }
  return wet;
}

std::unique_ptr<MeshResults> openMeshLevels(const CAST_OPTIONS& options,
                                            const MESH_2DM_TYPE& mesh) {
  return std::make_unique<MeshLevels>(options, mesh);
}

bool checkResultSize(const ResultSize& size, const CAST_OPTIONS& options,
                     const MESH_2DM_TYPE& mesh) {
  const auto check = [&](std::string_view what, std::size_t found, std::size_t expected) {
    if (found == expected) return;
    const auto line = [&](std::string_view extension, std::size_t count) {
      std::string text = joined("Number of ", what, " in ", extension, " file =   ");
      appendFixed(text, static_cast<std::int64_t>(count), 8);
      return text;
    };
    failRun(joined("ERROR - Number of ", what, " in ", size.extension,
                   " file is different to .2dm file."),
            "        Check that they are from same VORTAN run/model.",
            joined(line(size.extension, found), "\n", line(".2dm", expected)));
  };
  // In a mesh with as many nodes as cells the values may belong to either.
  const bool isCellCentred =
      size.values == size.cells && (options.cellCentred || size.values != mesh.nodes.size());
  if (!isCellCentred) check("nodes", size.values, mesh.nodes.size());
  check("cells", size.cells, mesh.elements.size());
  if (!isCellCentred) return false;
  printLine("\nNumber of cells matches number of nodes... assume cell centered VORTAN FV output");
  if (!options.cellCentred) {
    printLine("\nWARNING - Cell Centered flag not specified: use input flag \"-cc\".");
    ENTEX_PAUSE();
  }
  if (options.writesGrids() || options.calibrationPoints || options.longProfiles)
    failRun("ERROR - mif or shp option only for cell centred .dat files");
  return true;
}

}  // namespace vortan::resultcast
