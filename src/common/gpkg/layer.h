// What GeoPackage layers can do beyond the interface that all formats share.
#pragma once

namespace vortan {

// Keeps what was written to an output so far, without bringing its index up to date.
void gisCommitTransaction(int gisID);
// Brings the indexes of all GeoPackage outputs up to date and keeps what was written.
void gisWriteSpatialIndexes();

}  // namespace vortan
