// The spatial index of a feature table: an R-tree with a box for each feature, and the triggers
// through which every program that edits the table later keeps it true.
#pragma once

#include "common/gpkg/rtree.h"
#include "common/gpkg/table.h"

namespace vortan {

// Replaces the index. Throws SqliteError; the table then has none.
void gpkgWriteSpatialIndex(const GPKG_TABLE& table, RTreeBuilder& boxes);

// Gives a table that other means have filled its index and triggers, from the features in it.
void gpkgCreateFilledSpatialIndex(const GPKG_TABLE& table);

// With the index, the triggers keep the count of features. While many rows are written, there must
// be neither: programs would miss what an old index doesn't hold.
void gpkgCreateSpatialIndexTriggers(const GPKG_TABLE& table, bool hasIndex);
void gpkgDropSpatialIndex(const GPKG_TABLE& table);

}  // namespace vortan
