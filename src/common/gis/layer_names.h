// Names of GIS layers, and the names that operations make of them.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// "out/roads.gpkg >> bridges" is the stem "out/roads", the extension ".gpkg" (in lower case) and
// the layer "bridges"; other names have no layer.
struct LayerName {
  std::string stem, extension, layer;

  explicit LayerName(std::string_view name);
  std::string text() const;
  // "roads.shp" and "_check" give "roads_check.shp"; stem and layer both take the ending.
  std::string with(std::string_view ending) const;
  // For other files beside it: "out/roads_bridges". A layer named as its file adds nothing.
  std::string fileStem() const;
};

// The name after -out. When it names no format of layers it takes the extension of the input;
// "results.csv" means the tables that go with the layer.
std::string givenLayerName(const std::string& name, const LayerName& input);

}  // namespace vortan
