// The outputs of resultcast. One is chosen for a run and gets every dataset, one time after the
// other.
#pragma once

#include <memory>
#include <string>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/options.h"
#include "tools/resultcast/results.h"

namespace vortan::resultcast {

class ResultOutput {
 public:
  virtual ~ResultOutput() = default;
  virtual void write(const MESH_RESULT_TYPE& result) = 0;
  virtual void finish() {}
};

// What they are made of stays until they are done.
struct OutputContext {
  const CAST_OPTIONS& options;
  const MESH_2DM_TYPE& mesh;
};

std::unique_ptr<ResultOutput> openLayers(const OutputContext& context);
std::unique_ptr<ResultOutput> openGrids(const OutputContext& context);
std::unique_ptr<ResultOutput> openText(const OutputContext& context);
std::unique_ptr<ResultOutput> openProfiles(const OutputContext& context);

void writeWorldFile(const std::string& tabFile);
// The mesh itself, as regions and points with their levels.
void write_mesh_layer(const OutputContext& context, const std::string& name);
void write_max_depth_layer(const MESH_2DM_TYPE& mesh, const Inundation& inundation,
                           const std::string& name);

}  // namespace vortan::resultcast
