#include "common/gpkg/rtree.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "common/text/bytes.h"
#include "common/text/text.h"

namespace vortan {
namespace {

using Entry = RTREE_BUILDER::Entry;

constexpr std::size_t entrySize = 24, headSize = 4, mostEntries = 51;

// The module takes a node of another length for a damaged one.
std::size_t nodeSize(const SQLITE_DATABASE& database) {
  const auto pageSize = static_cast<std::size_t>(database.queryInteger("PRAGMA page_size"));
  return std::min(pageSize - 64, headSize + entrySize * mostEntries);
}

// Single precision, rounded outwards so that the stored box holds the true one.
float roundedDown(double value) {
  const auto result = static_cast<float>(value);
  return result > value ? std::nextafter(result, -std::numeric_limits<float>::infinity()) : result;
}
float roundedUp(double value) {
  const auto result = static_cast<float>(value);
  return result < value ? std::nextafter(result, std::numeric_limits<float>::infinity()) : result;
}

// After this every `capacity` entries in a row are close together: strips from west to east, each
// sorted from south to north.
void sortIntoStrips(std::vector<Entry>& entries, std::size_t capacity) {
  const auto byX = [](const Entry& a, const Entry& b) { return a.minX + a.maxX < b.minX + b.maxX; };
  const auto byY = [](const Entry& a, const Entry& b) { return a.minY + a.maxY < b.minY + b.maxY; };
  const std::size_t nodes = (entries.size() + capacity - 1) / capacity;
  const auto strips = static_cast<std::size_t>(std::ceil(std::sqrt(static_cast<double>(nodes))));
  const std::size_t stripLength = (nodes + strips - 1) / strips * capacity;
  std::sort(entries.begin(), entries.end(), byX);
  for (std::size_t begin = 0; begin < entries.size(); begin += stripLength) {
    const std::size_t end = std::min(begin + stripLength, entries.size());
    std::sort(entries.begin() + static_cast<std::ptrdiff_t>(begin),
              entries.begin() + static_cast<std::ptrdiff_t>(end), byY);
  }
}

Entry boundsOf(const std::vector<Entry>& entries, std::size_t begin, std::size_t end,
               std::size_t node) {
  Entry bounds = entries[begin];
  bounds.child = node;
  for (std::size_t i = begin + 1; i < end; ++i) {
    bounds.minX = std::min(bounds.minX, entries[i].minX);
    bounds.maxX = std::max(bounds.maxX, entries[i].maxX);
    bounds.minY = std::min(bounds.minY, entries[i].minY);
    bounds.maxY = std::max(bounds.maxY, entries[i].maxY);
  }
  return bounds;
}

// All numbers have the high byte first.
void putEntry(std::byte* bytes, std::int64_t id, const Entry& entry) {
  toBytes(bytes, id, ByteOrder::big);
  toBytes(bytes + 8, entry.minX, ByteOrder::big);
  toBytes(bytes + 12, entry.maxX, ByteOrder::big);
  toBytes(bytes + 16, entry.minY, ByteOrder::big);
  toBytes(bytes + 20, entry.maxY, ByteOrder::big);
}

}  // namespace

void RTREE_BUILDER::add(std::int64_t id, const GPKG_BOX& box) {
  if (!(box.minX <= box.maxX && box.minY <= box.maxY)) return;
  leaves_.push_back({ids_.size(), roundedDown(box.minX), roundedUp(box.maxX), roundedDown(box.minY),
                     roundedUp(box.maxY)});
  ids_.push_back(id);
}

void RTREE_BUILDER::write(const SQLITE_DATABASE& database, const std::string& indexTable) {
  database.execute(joined("DROP TABLE IF EXISTS ", sqliteName(indexTable)));
  database.execute(joined("CREATE VIRTUAL TABLE ", sqliteName(indexTable),
                          " USING rtree(id, minx, maxx, miny, maxy)"));
  if (ids_.empty()) return;

  const std::size_t size = nodeSize(database), capacity = (size - headSize) / entrySize;
  const auto nodeCount = [&](const std::vector<Entry>& level) {
    return (level.size() + capacity - 1) / capacity;
  };
  std::vector<std::vector<Entry>> levels = {leaves_};
  for (;;) {
    std::vector<Entry>& level = levels.back();
    sortIntoStrips(level, capacity);
    if (level.size() <= capacity) break;
    std::vector<Entry> above;
    for (std::size_t node = 0; node < nodeCount(level); ++node)
      above.push_back(
          boundsOf(level, node * capacity, std::min((node + 1) * capacity, level.size()), node));
    levels.push_back(std::move(above));
  }

  // The root is node 1; the levels below it follow from the top down.
  const auto table = [&](std::string_view part) { return sqliteName(joined(indexTable, part)); };
  database.execute(joined("DELETE FROM ", table("_node")));
  SQLITE_STATEMENT insertNode(database, joined("INSERT INTO ", table("_node"), " VALUES (?, ?)"));
  SQLITE_STATEMENT insertParent(database,
                                joined("INSERT INTO ", table("_parent"), " VALUES (?, ?)"));
  SQLITE_STATEMENT insertRow(database, joined("INSERT INTO ", table("_rowid"), " VALUES (?, ?)"));
  std::size_t firstNode = 1;
  std::vector<std::byte> bytes(size);
  for (std::size_t depth = levels.size(); depth-- > 0;) {
    const std::vector<Entry>& level = levels[depth];
    const std::size_t firstBelow = firstNode + nodeCount(level);
    const auto idOf = [&](const Entry& entry) {
      return depth == 0 ? ids_[entry.child] : static_cast<std::int64_t>(firstBelow + entry.child);
    };
    std::vector<std::size_t> holders(level.size());  // the node that holds each child
    for (std::size_t node = 0; node < nodeCount(level); ++node) {
      const std::size_t begin = node * capacity, end = std::min(begin + capacity, level.size());
      std::fill(bytes.begin(), bytes.end(), std::byte{0});
      if (firstNode == 1) toBytes(bytes.data(), static_cast<std::uint16_t>(depth), ByteOrder::big);
      toBytes(bytes.data() + 2, static_cast<std::uint16_t>(end - begin), ByteOrder::big);
      for (std::size_t i = begin; i < end; ++i) {
        putEntry(bytes.data() + headSize + (i - begin) * entrySize, idOf(level[i]), level[i]);
        holders[level[i].child] = firstNode + node;
      }
      insertNode.run(firstNode + node, SQLITE_STATEMENT::Blob(bytes));
    }
    for (std::size_t child = 0; child < holders.size(); ++child) {
      if (depth == 0)
        insertRow.run(ids_[child], holders[child]);
      else
        insertParent.run(firstBelow + child, holders[child]);
    }
    firstNode = firstBelow;
  }
}

}  // namespace vortan
