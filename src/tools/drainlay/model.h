// The drainage network of a SWMM input file, as far as the model's layers need it. Texts are those
// of the file, which has to last as long.
#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "common/geometry/point.h"
#include "common/model/sections.h"
#include "common/text/characters.h"
#include "common/text/text.h"
#include "tools/drainlay/input_file.h"

namespace vortan::drainlay {

// Names in any letter case.
struct HashNoCase {
  std::size_t operator()(std::string_view name) const {
    std::size_t hash = 14695981039346656037U;  // FNV-1a
    for (const char c : name) hash = (hash ^ static_cast<unsigned char>(upper(c))) * 1099511628211U;
    return hash;
  }
};
struct EqualNoCase {
  bool operator()(std::string_view a, std::string_view b) const {
    return std::ranges::equal(a, b, {}, upper, upper);
  }
};
using NameSet = std::unordered_set<std::string_view, HashNoCase, EqualNoCase>;

// Items in the order of the file, and found by their names. The first of a name counts.
template <typename Item>
class NamedItems {
 public:
  Item& add(std::string_view name, Item item) {
    index_.try_emplace(name, items_.size());
    return items_.emplace_back(std::move(item));
  }
  const Item* find(std::string_view name) const {
    const auto found = index_.find(name);
    return found == index_.end() ? nullptr : &items_[found->second];
  }
  Item* find(std::string_view name) { return const_cast<Item*>(std::as_const(*this).find(name)); }

  auto begin() { return items_.begin(); }
  auto end() { return items_.end(); }
  auto begin() const { return items_.begin(); }
  auto end() const { return items_.end(); }
  std::size_t size() const { return items_.size(); }

 private:
  std::vector<Item> items_;
  std::unordered_map<std::string_view, std::size_t, HashNoCase, EqualNoCase> index_;
};

struct SWMM_JUNCTION_TYPE {
  std::string_view name;
  float invertElev;
  std::string id{};  // in the model's network
};

struct SwmmLink {
  std::string_view name, node1, node2;
  std::string id{};
};
// Offsets are heights above the invert of a node or, where the file says so, elevations. Nothing:
// at the invert.
struct SWMM_CONDUIT_TYPE : SwmmLink {
  float length, roughness;
  std::optional<float> inOffset, outOffset;
};
struct SWMM_WEIR_TYPE : SwmmLink {
  std::string_view type;
  std::optional<float> crestHt;
  float cd;
  bool gated;
};
struct SWMM_ORIFICE_TYPE : SwmmLink {
  std::string_view type;
  std::optional<float> offset;
  float cd;
  bool gated;
  SectionTable flows{}, areas{};  // its matrices, when it gets some

  bool hasMatrices() const { return !flows.file.empty(); }
  bool isBottom() const { return strEqualNoCase(type, "BOTTOM"); }
  std::string inletType() const { return joined(flows.source, " | ", areas.source); }
  std::string heading(std::string_view matrix) const {
    return joined("! ", name, " BOTTOM Orifice channel ", matrix, " Matrix");
  }
};

struct SWMM_LOSS_TYPE {
  bool hasCoefficient, flapGate;
};

struct Shape;
struct SWMM_XSECTION_TYPE {
  std::string_view link;
  const Shape* shape;
  std::string_view shapeName;  // as the file has it
  std::string_view transect;   // of an irregular one
  double geom1, geom2, geom3, geom4;
  int barrels;
};

struct SWMM_TRANSECT_TYPE {
  std::string_view name;
  double nLeft = 0, nRight = 0, nChannel = 0;
  double xLeft = 0, xRight = 0;  // the banks
  std::vector<Point> points{};   // station and elevation
  std::vector<std::string_view> links{};
};

struct SWMM_LINK_VERTICES_TYPE {
  std::vector<Point> points;
};

struct SwmmModel {
  explicit SwmmModel(const SwmmFile& file);

  bool isMetric = false;
  bool hasElevationOffsets = false;
  NamedItems<Point> coordinates;  // of nodes
  NamedItems<SWMM_JUNCTION_TYPE> junctions;
  NamedItems<float> otherInverts;  // of outfalls, dividers and storage units
  NamedItems<SWMM_CONDUIT_TYPE> conduits;
  NamedItems<SWMM_WEIR_TYPE> weirs;
  NamedItems<SWMM_ORIFICE_TYPE> orifices;
  NamedItems<SWMM_XSECTION_TYPE> xsections;
  NamedItems<SWMM_TRANSECT_TYPE> transects;
  NamedItems<SWMM_LOSS_TYPE> losses;  // of conduits
  NamedItems<SWMM_LINK_VERTICES_TYPE> vertices;

  // Links that the user is told about.
  std::vector<std::string_view> pumpsAndOutlets, withOffsets, withoutSize, withoutTransect;
  int conduitsWithLosses = 0;
  bool usesTransects = false;  // for a conduit

  // Of a node that is on the map.
  Point placeOf(std::string_view node) const { return *coordinates.find(node); }
  // Nothing when the file has no such node.
  std::optional<float> invertOf(std::string_view node) const;
  // Of a link's end with that offset.
  std::optional<float> levelAt(std::string_view node, std::optional<float> offset) const;
};

}  // namespace vortan::drainlay
