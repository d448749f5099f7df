// The model's cross-sections: a layer of their lines (1d_xs, 1d_hw), and a table for each of them,
// which the layer's column Source names.
//
//   SectionLayer layer(layerName);
//   for (...) {
//     const SectionTable table = claimSectionTable(pathFolder(layerName), "XS1", {R"("X","Z")"});
//     writeSectionTable(table.file, R"("X","Z")", points.size(),
//                       [&](std::string& row, std::size_t i) { ... });
//     layer.add({.Source = table.source, .Type = "XZ"}, line);
//   }
//   layer.write();
#pragma once

#include <array>
#include <cstddef>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/rows.h"
#include "common/geometry/point.h"
#include "common/gis/layer.h"

namespace vortan {

// Named as the columns of the layer.
struct SectionAttributes {
  std::string Source{}, Type = "XZ", Flags{};
  std::array<std::string, 6> Columns{};  // Column_1 to Column_6
  float Z_Increment = 0, Z_Maximum = 0, Skew = 0;
  std::string Comments{};
};

// Where the layers of the programs differ.
struct SectionLayout {
  std::size_t sourceWidth = 0;  // of the longest value; the column has at least 50
  bool hasComments = false;     // a last column
};
std::vector<GisField> sectionFields(const SectionLayout& layout = {});

// It is written when all sections are there, as the longest name tells how wide a column is.
class SectionLayer {
 public:
  explicit SectionLayer(std::string name, const SectionLayout& layout = {})
      : name_(std::move(name)), layout_(layout) {}

  void add(SectionAttributes section, std::vector<Point> line);
  void write() const;

 private:
  struct Section {
    SectionAttributes attributes;
    std::vector<Point> line;
  };

  std::string name_;
  SectionLayout layout_;
  std::vector<Section> sections_;
};

struct SectionTable {
  std::string source;  // as the layer names it: from its own folder, with "\" between names
  std::string file;
};
// The name may begin with folders, which are made when the table is written: names that come from
// data go through asFileName first. Where its extension isn't .csv, that is added; "_2" as well
// when this run has a table of that name, or when one begins otherwise: somebody has surveyed it.
// The layer's own name is needed where it lies in another folder.
SectionTable claimSectionTable(std::string_view folder, std::string_view name,
                               std::vector<std::string_view> beginnings,
                               std::string_view layer = {});

// Where many are written, put an OutputSet around them: it is many times faster when they replace
// those of an earlier run.
void writeSectionTable(const std::string& file, std::string_view heading, std::size_t rows,
                       const AppendRow& append);

}  // namespace vortan
