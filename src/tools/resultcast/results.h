// What the model computed on its mesh: datasets at their times, one after the other, the same for
// every kind of file.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/options.h"

namespace vortan::resultcast {

// One dataset at one time.
struct MESH_RESULT_TYPE {
  std::string name;         // of the output. Tables and profiles have it without an extension
  std::string timeLabel;    // that distinguishes their names, where the name itself doesn't
  std::string datasetName;  // "Water Level"
  float time = 0;           // in hours or seconds, or a code (times.h)

  bool isVector = false;
  bool isCellCentred = false;        // a value for each element, not for each node
  std::vector<float> values;         // or the x components
  std::vector<float> yValues;        // of vectors
  std::vector<std::uint8_t> active;  // for each element: not 0 when it is wet

  bool isOf(std::string_view type) const;  // "Depth", in any letter case
  void setVectors(std::span<const float> pairs);
};

// The nodes of active elements.
std::vector<bool> wetNodes(const MESH_2DM_TYPE& mesh, const MESH_RESULT_TYPE& result);

class MeshResults {
 public:
  virtual ~MeshResults() = default;
  // Reads the next one that the options ask for. False: there are no more.
  virtual bool next(MESH_RESULT_TYPE& result) = 0;
};

std::unique_ptr<MeshResults> openMeshLevels(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh);
std::unique_ptr<MeshResults> openDatResults(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh);
std::unique_ptr<MeshResults> openXmdfResults(const CAST_OPTIONS& options,
                                             const MESH_2DM_TYPE& mesh);

// Of every node the greatest depth, or what -type names in its place ("Water Level"), and how long
// it was wet. What the file doesn't have is empty.
struct Inundation {
  std::string quantity{};
  std::vector<float> greatest{}, duration{};
};
Inundation xmdf_find_max_and_inundation(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh);

// Whether the values belong to the cells. Ends the run when the file doesn't belong to the mesh, or
// when the wanted output takes values at nodes only.
struct ResultSize {
  std::string_view extension;  // of the file
  std::size_t values, cells;
};
bool checkResultSize(const ResultSize& size, const CAST_OPTIONS& options,
                     const MESH_2DM_TYPE& mesh);

}  // namespace vortan::resultcast
