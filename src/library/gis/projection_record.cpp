#include "library/gis/projection_record.h"

#include <algorithm>

#include "common/geometry/compare.h"
#include "common/gis/wkt.h"
#include "common/messages/messages.h"
#include "common/text/text.h"

namespace vortan {
namespace {

bool isProjected(const WktNode& node) {
  return strEqualNoCase(node.keyword, "PROJCS") || strEqualNoCase(node.keyword, "LOCAL_CS");
}

const WktNode* findProjected(const std::vector<WktNode>& nodes) {
  for (const WktNode& node : nodes) {
    if (isProjected(node)) return &node;
    if (const WktNode* found = findProjected(node.children)) return found;
  }
  return nullptr;
}

// Layers that come from a .mif file have a projection without a name, which may be any.
bool isUnnamed(std::string_view name) { return strEqualNoCase(name, "unnamed"); }

bool load(const WktNode& node, PRJPARAM& param) {
  if (param.loaded) {
    msgWrite(1, joined("ERROR 0625 - .PRJ parameter already loaded - ", param.name));
    return false;
  }
  param.loaded = true;
  if (!node.values.empty()) param.name = node.values[0];
  for (std::size_t i = 1; i < node.values.size(); ++i) param.values.push_back(node.number(i, 0));
  return true;
}

bool file(const WktNode& node, bool inGeogcs, PRJFILE& record) {
  const std::string keyword = strUpper(node.keyword);
  const std::string name = node.values.empty() ? "" : node.values[0];
  bool good = true;
  if (isProjected(node)) record.projcsName = name;
  if (keyword == "GEOGCS") record.geogcsName = name;
  if (keyword == "DATUM") record.datumName = name;
  if (keyword == "SPHEROID") good = load(node, record.spheroid);
  if (keyword == "PRIMEM") good = load(node, record.primem);
  if (keyword == "UNIT") good = load(node, inGeogcs ? record.angularUnit : record.linearUnit);
  if (keyword == "PROJECTION") good = load(node, record.projection);
  if (keyword == "PARAMETER") good = load(node, record.params.emplace_back());
  for (const WktNode& child : node.children)
    good = good && file(child, inGeogcs || keyword == "GEOGCS", record);
  return good;
}

bool prjParamEqual(const PRJPARAM& a, const PRJPARAM& b) {
  return strEqualNoCase(a.name, b.name) &&
         std::ranges::equal(a.values, b.values,
                            [](double x, double y) { return compare_tol_8(x, y) == 0; });
}

}  // namespace

bool prjFileParse(std::string_view text, PRJFILE& record) {
  const std::vector<WktNode> nodes = parseWkt(text);
  const WktNode* start = findProjected(nodes);
  if (start == nullptr && !nodes.empty()) start = &nodes.front();
  if (start != nullptr && !file(*start, false, record)) return false;
  record.loaded = !record.params.empty() || record.projcsName != "NONE";
  return true;
}

bool prjFileEqual(const PRJFILE& a, const PRJFILE& b) {
  if (!a.loaded || !b.loaded) return a.loaded == b.loaded;
  const auto hasEqual = [&](const PRJPARAM& param) {
    const auto other = std::ranges::find_if(
        b.params, [&](const PRJPARAM& p) { return strEqualNoCase(p.name, param.name); });
    return other != b.params.end() && prjParamEqual(param, *other);
  };
  const bool sameName = strEqualNoCase(a.projcsName, b.projcsName) || isUnnamed(a.projcsName) ||
                        isUnnamed(b.projcsName);
  return sameName && strEqualNoCase(a.geogcsName, b.geogcsName) &&
         strEqualNoCase(a.datumName, b.datumName) && prjParamEqual(a.spheroid, b.spheroid) &&
         prjParamEqual(a.primem, b.primem) && prjParamEqual(a.angularUnit, b.angularUnit) &&
         prjParamEqual(a.projection, b.projection) && prjParamEqual(a.linearUnit, b.linearUnit) &&
         a.params.size() == b.params.size() && std::ranges::all_of(a.params, hasEqual);
}

}  // namespace vortan
