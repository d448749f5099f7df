// GIS layers for tests: written as MapInfo text, brought into other formats and read back with
// GDAL.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "support/program.h"

namespace vortan::test {

struct Feature {
  std::string object;  // "Point 1 2"; the lines of a .mif file
  std::string record;  // the line of the .mid file
};
// Columns as in a .mif file: "Name Char(20)". The name has no extension.
void writeMapInfoLayer(const TemporaryFolder& folder, const std::string& name,
                       const std::vector<std::string>& columns,
                       const std::vector<Feature>& features);
// A ring as an object. It is closed here.
std::string region(const std::string& vertices);  // "0 0, 10 0, 10 10"

// By the extension of the new name: .shp or .gpkg. The layer gets a projection in metres.
void convertLayer(const std::string& from, const std::string& to);

// One line for each feature: its values and its geometry, "12.5|gauge|POINT (1 2)". Without a layer
// name the first layer of the file.
std::vector<std::string> featuresOf(const std::string& path, const std::string& layer = {});
// "Obs Real,Label String(20)"
std::string fieldsOf(const std::string& path, const std::string& layer = {});

}  // namespace vortan::test
