// Datasets of a mesh as an SMS .dat file (dat_file.h) or an XMDF file, for programs that link
// resultcast. What can't be written ends the run.
//
//   const auto out = results_writer_open("run_d.dat", {.datasetName = "Depth", .values = nodes,
//                                                      .cells = elements});
//   for (const MESH_RESULT_TYPE& depth : depths) out->results_writer_write_step(depth);
//   out->results_writer_close();
#pragma once

#include <cstddef>
#include <memory>
#include <string>

#include "tools/resultcast/results.h"

namespace vortan::resultcast {

struct ResultsHeader {
  std::string datasetName{};  // "": that of the file
  bool isVector = false;
  std::size_t values = 0, cells = 0;       // of each time
  std::string xmdfGroup = "run/Temporal";  // that holds the dataset
};

class RESULTS_WRITER_TYPE {
 public:
  virtual ~RESULTS_WRITER_TYPE() = default;
  void results_writer_write_step(const MESH_RESULT_TYPE& dataset);
  void results_writer_close();

 protected:
  RESULTS_WRITER_TYPE(const std::string& fileName, const ResultsHeader& header);
  virtual void write(const MESH_RESULT_TYPE& dataset) = 0;
  virtual void close() = 0;

  ResultsHeader header_;

 private:
  bool isOpen_ = true;
};

// The name ends in ".dat" or ".xmdf". An XMDF file has the lengths of vectors as a dataset, too:
// "Velocity" beside "Vector Velocity", "Flow_mag" beside "Flow".
std::unique_ptr<RESULTS_WRITER_TYPE> results_writer_open(const std::string& fileName,
                                                         const ResultsHeader& header);

}  // namespace vortan::resultcast
