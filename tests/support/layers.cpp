/*
 * Writes MapInfo text layers for tests, converts them with GDAL and turns layers back into plain
 * strings that a test can compare. A layer starts as a pair of text files, may be converted to
 * another format, and is read back as one string per feature or as a list of its fields. Both
 * readers go through the same two helpers, which throw instead of returning null, so a missing
 * file or layer is named in the message. Layers, features and definitions belong to the open
 * dataset, so each reader holds it until its strings are built.
 */
#include "support/layers.h"

#include <gdal_utils.h>
#include <ogrsf_frmts.h>

#include <algorithm>
#include <stdexcept>

namespace vortan::test {
namespace {

GDALDatasetUniquePtr openLayers(const std::string& path) {
  GDALAllRegister();
  GDALDatasetUniquePtr file(GDALDataset::Open(path.c_str(), GDAL_OF_VECTOR));
  if (!file) throw std::runtime_error("GDAL can't open " + path);
  return file;
}

OGRLayer* layerOf(GDALDataset& file, const std::string& name) {
  OGRLayer* const layer = name.empty() ? file.GetLayer(0) : file.GetLayerByName(name.c_str());
  if (!layer) throw std::runtime_error("no layer " + name + " in " + file.GetDescription());
  return layer;
}

}  // namespace

void writeMapInfoLayer(const TemporaryFolder& folder, const std::string& name,
                       const std::vector<std::string>& columns,
                       const std::vector<Feature>& features) {
  std::string mif =
      "Version 300\nCharset \"WindowsLatin1\"\nDelimiter \",\"\n"
      "CoordSys NonEarth Units \"m\" Bounds (-1e6, -1e6) (1e6, 1e6)\nColumns " +
      std::to_string(columns.size()) + "\n";
  for (const std::string& column : columns) mif += "  " + column + "\n";
  mif += "Data\n\n";
  std::string mid;
  // MapInfo pairs objects and records by their order alone, so both files have to grow in step.
  for (const Feature& feature : features) {
    mif += feature.object + "\n";
    mid += feature.record + "\n";
  }
  folder.write(name + ".mif", mif);
  folder.write(name + ".mid", mid);
}

std::string region(const std::string& vertices) {
  // Two commas part three vertices and the closing one repeats the first, so "0 0, 10 0, 10 10"
  // gives 4.
  const auto count = std::ranges::count(vertices, ',') + 2;
  std::string lines = "Region 1\n " + std::to_string(count) + "\n" + vertices + "\n" +
                      vertices.substr(0, vertices.find(','));
  std::ranges::replace(lines, ',', '\n');
  return lines;
}

void convertLayer(const std::string& from, const std::string& to) {
  const GDALDatasetUniquePtr source = openLayers(from);
  // -a_srs only labels the layer and leaves the coordinates as they are. The null ends the list.
  const char* arguments[] = {"-a_srs", "EPSG:28355", nullptr};
  GDALVectorTranslateOptions* options =
      GDALVectorTranslateOptionsNew(const_cast<char**>(arguments), nullptr);
  GDALDatasetH input = source.get();
  GDALDatasetH output = GDALVectorTranslate(to.c_str(), nullptr, 1, &input, options, nullptr);
  // Freed before the result is looked at, so that a failed conversion doesn't leak the options.
  GDALVectorTranslateOptionsFree(options);
  if (!output) throw std::runtime_error("GDAL can't write " + to);
  // GDAL may hold back data until the dataset is closed; only then can the new file be read.
  GDALClose(output);
}

std::vector<std::string> featuresOf(const std::string& path, const std::string& layer) {
  const GDALDatasetUniquePtr file = openLayers(path);
  OGRLayer* const features = layerOf(*file, layer);
  std::vector<std::string> lines;
  for (const auto& feature : features) {
    std::string& line = lines.emplace_back();
    for (int i = 0; i < feature->GetFieldCount(); ++i) {
      const bool isReal =
          feature->GetFieldDefnRef(i)->GetType() == OFTReal && feature->IsFieldSetAndNotNull(i);
      // %.15g hides the rounding noise of doubles and drops trailing zeros: 20.0 reads "20". A
      // null number takes the other branch and becomes an empty string.
      line +=
          isReal ? CPLSPrintf("%.15g", feature->GetFieldAsDouble(i)) : feature->GetFieldAsString(i);
      line += '|';
    }
    if (const OGRGeometry* shape = feature->GetGeometryRef()) line += shape->exportToWkt();
  }
  return lines;
}

std::string fieldsOf(const std::string& path, const std::string& layerName) {
  const GDALDatasetUniquePtr file = openLayers(path);
  OGRFeatureDefn* const definition = layerOf(*file, layerName)->GetLayerDefn();
  std::string text;
  for (int i = 0; i < definition->GetFieldCount(); ++i) {
    const OGRFieldDefn* const field = definition->GetFieldDefn(i);
    if (!text.empty()) text += ",";
    text +=
        std::string(field->GetNameRef()) + " " + OGRFieldDefn::GetFieldTypeName(field->GetType());
    if (field->GetType() == OFTString && field->GetWidth() > 0)
      text += "(" + std::to_string(field->GetWidth()) + ")";
  }
  return text;
}

}  // namespace vortan::test
