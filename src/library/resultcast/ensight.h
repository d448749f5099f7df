// Meshes and their results as EnSight Gold files, for programs that link resultcast.
//
// All files that are to be opened together have the same form. x and y count from the least ones of
// the mesh; the geometry's file has a .log beside it that tells these.
#pragma once

#include <string>
#include <string_view>

#include "tools/resultcast/mesh.h"
#include "tools/resultcast/results.h"

namespace vortan::resultcast {

enum class EnsightForm { text, binary };

void ensight_write_geometry(const MESH_2DM_TYPE& mesh, const std::string& name,
                            EnsightForm form = EnsightForm::text);
// Values at the nodes; of a mesh with nine-node elements, one for each element. What is dry has 0.
void ensight_write_variable(const MESH_2DM_TYPE& mesh, const MESH_RESULT_TYPE& dataset,
                            const std::string& name, std::string_view description,
                            EnsightForm form = EnsightForm::text);

}  // namespace vortan::resultcast
