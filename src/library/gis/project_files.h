// Files with which a user opens all layers of a run at once: a MapInfo workspace (.wor), a QGIS
// project (.qgs) and a list of the inputs. There are none unless a program asks for them:
//
//   gisOpenProjectFiles("drainlay", "out/run", "out/run");
//
// They are written at the end of the run, also of one that fails, and hold every layer that is
// whole.
#pragma once

#include <string_view>

namespace vortan {

// A blank base leaves out its files: "run.wor" and "run.qgs", or "run_input_layers.mif" and .mid.
void gisOpenProjectFiles(std::string_view programName, std::string_view workspaceBase,
                         std::string_view inputListBase);
// Writes the files. Layers that are closed later need another call; the end of the run is one.
void gisCloseProjectFiles();

}  // namespace vortan
