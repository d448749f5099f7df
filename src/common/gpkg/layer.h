// What GeoPackage layers can do beyond the interface that all formats share.
#pragma once

#include "common/files/data_name.h"

namespace vortan {

// Where a layer's data are: the file and the table, of an output the one of its `number`th geometry
// letter. Blank when there is none.
DataName gpkgTableSource(int gisID, std::size_t number = 1);

// Keeps what was written to an output so far, without bringing its index up to date.
void gisCommitTransaction(int gisID);
// Brings the indexes of all GeoPackage outputs up to date and keeps what was written.
void gisWriteSpatialIndexes();

}  // namespace vortan
