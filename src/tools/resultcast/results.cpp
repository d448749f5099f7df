#include "tools/resultcast/results.h"

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::resultcast {

bool MESH_RESULT_TYPE::isOf(std::string_view type) const {
  return strEqualNoCase(datasetName, type) || strEqualNoCase(typeByFile, type);
}

void MESH_RESULT_TYPE::setVectors(std::span<const float> pairs) {
  values.resize(pairs.size() / 2);
  yValues.resize(values.size());
  for (std::size_t i = 0; i < values.size(); ++i) {
    values[i] = pairs[2 * i];
    yValues[i] = pairs[2 * i + 1];
  }
}

std::vector<float> MESH_RESULT_TYPE::lengths() const {
  std::vector<float> lengths(values.size());
  for (std::size_t i = 0; i < lengths.size(); ++i) lengths[i] = length(i);
  return lengths;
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
