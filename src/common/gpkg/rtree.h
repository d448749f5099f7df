// Builds a whole R-tree at once: the boxes are sorted into strips, packed into nodes from the
// bottom up and written straight into the three tables behind the virtual table of SQLite's R-tree
// module. Filling the virtual table row by row takes many times longer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "common/gpkg/geometry.h"
#include "common/sqlite/database.h"

namespace vortan {

class RTreeBuilder {
 public:
  // Ids in rising order. A box that is inverted or has a NaN is left out.
  void add(std::int64_t id, const Box& box);

  // Replaces the index table: id, minx, maxx, miny, maxy.
  void write(const SQLITE_DATABASE& database, const std::string& indexTable);

  struct Entry {
    std::size_t child;  // of a leaf: the position in ids_; else the number of a node one level down
    float minX, maxX, minY, maxY;
  };

 private:
  std::vector<std::int64_t> ids_;
  std::vector<Entry> leaves_;
};

}  // namespace vortan
