// The model's cross-sections: a layer of their lines (1d_xs, 1d_hw), and a table for each of them,
// which the layer's column Source names.
//
//   SectionLayer layer(layerName);
//   SectionTables tables({layerName});
//   for (...) {
//     const SectionTable table = tables.claim(pathFolder(layerName), "XS1", {R"("X","Z")"});
//     writeSectionTable(table.file, R"("X","Z")", points.size(),
//                       [&](std::string& row, std::size_t i) { ... });
//     layer.add({.Source = table.source, .Type = "XZ"}, line);
//   }
//   tables.warnOfNumbered();
//   layer.write();
#pragma once

#include <array>
#include <cstddef>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/data_name.h"
#include "common/files/paths.h"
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

  const std::string& name() const { return name_; }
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

// Names the tables. Two models in one folder may have the same names: a table that another layer
// names stays, and this run's gets a number. Where an earlier layer of this run names it, too, the
// other one is a copy, whose table gets the new values.
//
// Put an OutputSet around it: until that has taken its names, other runs don't name tables there.
class SectionTables {
 public:
  // From where this run's layers name their tables. The model looks beside the layer.
  enum class Start { layer, workingFolder };

  // All layers that name such tables and that this program writes for its input, in any format; a
  // name that two of them have stands here twice. The first one will name these.
  explicit SectionTables(const std::vector<std::string>& layers, std::string_view column = "Source",
                         Start start = Start::layer);

  // The name may begin with folders, which are made when the table is written: names that come from
  // data go through asFileName or its like first. Where its extension isn't .csv, that is added;
  // "_2" as well when this run has a table of that name, or when one has another heading: somebody
  // has surveyed it. Headings: whole, of all tables that the program writes under such names; with
  // the beginning of the first row where surveyed tables have the same. What isn't to be written
  // gets the name of an older table, if there is one.
  SectionTable claim(std::string_view folder, std::string_view name,
                     std::vector<std::string> headings, bool isWritten = true);
  // Call this before `claim` for a section whose table the input names, and has noted as an input.
  // It stays like those of other layers, unless an earlier run has written it. Where there is none,
  // its name is free.
  void release(const std::string& table);
  std::string folder() const { return pathFolder(layer_); }  // from where the names start
  std::string sourceOf(const std::string& table) const;
  void warnOfNumbered() const;  // in one WARNING; call it behind the last table

 private:
  void addOwnLayer(const DataName& name);
  void readLayers(const std::string& folder);
  void addTables(const std::string& folder, const std::string& layer,
                 const std::vector<std::string>& texts);
  bool isOfOthers(const std::string& table);

  std::string layer_;  // the first one, as if it lay where its names start
  std::string_view column_;
  std::set<std::string> ownLayers_, own_;      // by their places, as are: tables that they name
  std::map<std::string, std::string> others_;  // tables, and another layer that names them
  std::set<std::string> searched_;             // folders
  std::map<std::string, std::vector<std::string>> numbered_;  // by that layer
};

// Where many are written, put an OutputSet around them: it is many times faster when they replace
// those of an earlier run.
void writeSectionTable(const std::string& file, std::string_view heading, std::size_t rows,
                       const AppendRow& append);

}  // namespace vortan
