// The text of a QGIS project (.qgs): XML with the layers, their symbols and a legend of inputs and
// outputs.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace vortan {

struct MapLayer {
  int number;  // in the project, from 1
  bool isInput;
  char letter;  // 'P', 'L' or 'R'; others have no symbol of their own
  std::string title;
  std::string source;  // "levels.gpkg|layername=depth", as seen from the project
  std::string wkt;     // its projection
};
std::string qgisProject(std::string_view title, std::string_view wkt,
                        std::span<const MapLayer> layers);

}  // namespace vortan
