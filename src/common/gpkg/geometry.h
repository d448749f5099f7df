// Geometry blobs of a GeoPackage: a short header with the bounding box, then the geometry in
// Well-Known Binary.
//
//   0  "GP"                      8  box: min x, max x, min y, max y, then the ranges of Z and M
//   2  version 0                    the flags say which of them are there
//   3  flags                     .  byte order of the rest, type, counts and coordinates
//   4  SRS id
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "common/gis/layer.h"

namespace vortan {

using GPKG_BLOB = std::span<const std::byte>;

// Types without their forms for Z and M, as numbered in the blob.
enum class GpkgType {
  geometry,  // any
  point,
  lineString,
  polygon,
  multiPoint,
  multiLineString,
  multiPolygon
};
// "POINT", as in the tables of the file. The number may be one of the types that aren't read.
std::string_view gpkgTypeName(int type);
inline std::string_view gpkgTypeName(GpkgType type) { return gpkgTypeName(static_cast<int>(type)); }

// Writes an object that has a geometry into the blob, whose memory is reused. Rings that lie in no
// other ring start a polygon; two or more of them make a multi-polygon. Gives the object's box and
// widens the layer's extent.
GpkgType gpkgEncodeGeometry(const GIS_OBJECT_TYPE& object, int srsId, std::vector<std::byte>& blob,
                            Box& box, Box& extent);

struct GpkgDecoded {
  enum class Result { read, empty, invalid, unsupported } result;
  int type = 0;         // the base type; above 6 it is unsupported
  bool isWhole = true;  // else parts with too few points were left out
  bool hasHeights = false, hasMeasures = false;
};
// Reads the geometry with every part; Z and M are passed over. A geometry of one member becomes
// that member. Whatever the bytes are, none past their end is read.
GpkgDecoded gpkgDecodeGeometry(GPKG_BLOB blob, GIS_OBJECT_TYPE& object);

// The type as numbered in the blob: 1000 more than the base type with Z, 2000 with M, 3000 with
// both. 0 when there is no geometry.
int gpkgBlobGeometryType(GPKG_BLOB blob);
bool gpkgBlobHasZ(GPKG_BLOB blob);
bool gpkgBlobHasM(GPKG_BLOB blob);

// The bounding box, from the header where it is there. False: empty, or no geometry that can be
// read.
bool gpkgBlobBox(GPKG_BLOB blob, Box& box);

}  // namespace vortan
