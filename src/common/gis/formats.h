// The list of layer formats and the choice of one from a file name.
#pragma once

#include "common/gis/backend.h"

namespace vortan {

struct LayerFormat {
  GisFormat format;
  std::unique_ptr<LayerInput> (*openInput)(const LayerRequest& request);
  std::unique_ptr<LayerOutput> (*openOutput)(const LayerRequest& request);  // null: only read
};
const LayerFormat& layerFormat(GisFormat format);

// An extension begins with a letter: "areas_1.2" has none.
bool hasExtension(const DataName& name);
// A name without extension is a layer in the GeoPackage of the run's settings, where there is one.
std::string withSpatialDatabase(std::string_view name);
// Whether the file is a layer by its extension.
bool gisCanBeRead(const DataName& file);
// Files that hold several layers or grids under names of their own.
bool gisIsGpkgOrNcFile(const DataName& name);

// The name after -out. When it names no format of layers it takes the extension of the input;
// "results.csv" means the tables that go with the layer.
std::string givenLayerName(const std::string& typed, const DataName& input);

}  // namespace vortan
