// What the model computed on its mesh: datasets at their times, one after the other, the same for
// every kind of file.
#pragma once

#include <cmath>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/options.h"
#include "tools/resultcast/times.h"

namespace vortan::resultcast {

// One dataset at one time.
struct MESH_RESULT_TYPE {
  std::string datasetName;  // "Water Level"
  std::string typeByFile;   // "Depth", where only the end of the file's name tells it
  std::string folder;       // that holds it in an XMDF file: "Maximums"
  ResultTime time;

  bool isVector = false;
  bool isCellCentred = false;        // a value for each element, not for each node
  std::vector<float> values;         // or the x components
  std::vector<float> yValues;        // of vectors
  std::vector<std::uint8_t> active;  // for each element: not 0 when it is wet

  // Of its output (output_names.h). Profiles have it without an extension, and the label of the
  // time where the name doesn't hold it.
  std::string name, timeLabel;

  bool isOf(std::string_view type) const;  // "Depth", in any letter case
  void setVectors(std::span<const float> pairs);
  float length(std::size_t i) const {  // of a vector; or the value
    return isVector ? std::sqrt(values[i] * values[i] + yValues[i] * yValues[i]) : values[i];
  }
  std::vector<float> lengths() const;
};

// The nodes of active elements.
std::vector<bool> wetNodes(const MESH_2DM_TYPE& mesh, const MESH_RESULT_TYPE& result);

// What a run converts, as far as the names of its outputs depend on it.
struct ResultSeries {
  std::vector<ResultTime> times{{}};  // of the first dataset
  std::size_t datasets = 1;
  std::size_t quantities = 1;  // a maximum is of the same one as the levels at all times
  // Of a .dat file, whichever are converted: a name must tell each from all others.
  std::vector<ResultTime> timesOfFile{};
};

class MeshResults {
 public:
  virtual ~MeshResults() = default;
  const ResultSeries& series() const { return series_; }
  // Reads the next one that the options ask for. False: there are no more.
  virtual bool next(MESH_RESULT_TYPE& result) = 0;

 protected:
  ResultSeries series_;
};

std::unique_ptr<MeshResults> openDatResults(const CAST_OPTIONS& options, const MESH_2DM_TYPE& mesh);
std::unique_ptr<MeshResults> openXmdfResults(const CAST_OPTIONS& options,
                                             const MESH_2DM_TYPE& mesh);

// Of every element the greatest depth, or what -type names in its place ("Water Level"), and how
// long it was wet. What the file doesn't have is empty.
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
