/*
 * Translates between objects and GeoPackage geometry blobs. Encoding works out the box, widens the
 * layer's extent, writes the header and then lets putGeometry() append the Well-Known Binary in
 * the machine's byte order. Decoding goes through a BlobReader, whose `good` flag turns false at
 * the first fault and makes later reads give 0, so callers can check it after several reads. The
 * functions that ask only for the type or the box share the same header parser.
 */
#include "common/gpkg/geometry.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <tuple>

#include "common/gis/rings.h"
#include "common/text/bytes.h"

namespace vortan {
namespace {

constexpr std::byte magic[] = {std::byte{'G'}, std::byte{'P'}};
// hasBox is the value 1 in the three bits that hold the kind of box: only the ranges of x and y
// follow.
constexpr std::uint8_t isLittleEndian = 0x01, hasBox = 0x02, isEmpty = 0x10;
constexpr std::uint8_t machineOrderCode = machineByteOrder == ByteOrder::little ? 1 : 0;

// ---- Writing

class BlobWriter {
 public:
  explicit BlobWriter(std::vector<std::byte>& blob) : blob_(blob) {}

  template <typename Value>
  void put(const Value& value) {
    // The bytes are copied as they lie in memory. That is why the header and the head of each
    // geometry state the machine's byte order.
    const auto* bytes = reinterpret_cast<const std::byte*>(&value);
    blob_.insert(blob_.end(), bytes, bytes + sizeof value);
  }
  void putCount(std::size_t count) { put(static_cast<std::uint32_t>(count)); }
  void beginGeometry(GpkgType type) {
    put(machineOrderCode);
    put(static_cast<std::uint32_t>(type));
  }
  void putPoints(std::span<const Point> points) {
    // This relies on a Point being exactly two doubles, x before y, which is also their layout in
    // the blob.
    const auto bytes = std::as_bytes(points);
    blob_.insert(blob_.end(), bytes.begin(), bytes.end());
  }
  void putPart(std::span<const Point> points) {
    putCount(points.size());
    putPoints(points);
  }

 private:
  std::vector<std::byte>& blob_;
};

// owners[i] is the ring that ring i belongs to; an outer ring is its own owner. One polygon is
// written plainly, several as a multi-polygon.
GpkgType putRegion(BlobWriter& writer, const GIS_OBJECT_TYPE& object) {
  const std::vector<std::size_t> owners = outerRings(object);
  // Each polygon's rings together, its outer one first.
  std::vector<std::size_t> order(owners.size());
  std::iota(order.begin(), order.end(), std::size_t{0});
  // Sorts by owner, then the outer ring before its holes, then by position. Owners {1, 1, 2}
  // describe a hole stored before its outer ring and a second polygon; the order becomes 1, 0, 2.
  std::sort(order.begin(), order.end(), [&](std::size_t a, std::size_t b) {
    return std::tuple(owners[a], owners[a] != a, a) < std::tuple(owners[b], owners[b] != b, b);
  });
  const auto polygonEnd = [&](std::size_t begin) {
    std::size_t end = begin;
    while (end < order.size() && owners[order[end]] == owners[order[begin]]) ++end;
    return end;
  };

  // If the first group doesn't reach the end, there is a second polygon.
  const bool isMulti = polygonEnd(0) < order.size();
  if (isMulti) {
    writer.beginGeometry(GpkgType::multiPolygon);
    std::size_t polygons = 0;
    // Each polygon has exactly one ring that owns itself, so counting those gives the number that
    // must stand before the members.
    for (std::size_t i = 0; i < owners.size(); ++i) polygons += owners[i] == i;
    writer.putCount(polygons);
  }
  for (std::size_t begin = 0; begin < order.size();) {
    const std::size_t end = polygonEnd(begin);
    writer.beginGeometry(GpkgType::polygon);
    writer.putCount(end - begin);
    // The inner loop moves `begin` on to the next polygon, which is why the outer loop has no step
    // of its own.
    for (; begin < end; ++begin) writer.putPart(object.partPoints(order[begin]));
  }
  return isMulti ? GpkgType::multiPolygon : GpkgType::polygon;
}

// Appends the geometry and returns the type it was written as. Members of a multi-geometry carry
// their own byte order and type, hence the repeated beginGeometry().
GpkgType putGeometry(BlobWriter& writer, const GIS_OBJECT_TYPE& object) {
  switch (object.kind) {
    case GisKind::multipoint:
      writer.beginGeometry(GpkgType::multiPoint);
      writer.putCount(object.points.size());
      for (const Point& point : object.points) {
        writer.beginGeometry(GpkgType::point);
        writer.put(point);
      }
      return GpkgType::multiPoint;
    case GisKind::line:
    case GisKind::polyline:
      writer.beginGeometry(GpkgType::lineString);
      writer.putPart(object.points);
      return GpkgType::lineString;
    case GisKind::multiPolyline:
      writer.beginGeometry(GpkgType::multiLineString);
      writer.putCount(object.partCount());
      for (std::size_t part = 0; part < object.partCount(); ++part) {
        writer.beginGeometry(GpkgType::lineString);
        writer.putPart(object.partPoints(part));
      }
      return GpkgType::multiLineString;
    case GisKind::region:
      return putRegion(writer, object);
    default:  // a point, or a text's position
      writer.beginGeometry(GpkgType::point);
      // Needs at least one point; the writer calls the encoder only for objects that have some.
      writer.put(object.points.front());
      return GpkgType::point;
  }
}

// A side of the box that no finite coordinate gives is written as 0 and doesn't widen the extent.
bool settleSide(double& side, double& extent,
                const double& (*further)(const double&, const double&)) {
  if (!std::isfinite(side)) {
    side = 0;
    return false;
  }
  // `further` is std::min for the lower sides and std::max for the upper ones.
  extent = further(extent, side);
  return true;
}

// ---- Reading

// Behind the end of the bytes everything is 0 and `good` false.
class BlobReader {
 public:
  explicit BlobReader(GPKG_BLOB blob) : rest_(blob) {}

  bool good = true;
  ByteOrder order = machineByteOrder;

  template <typename Value>
  Value next() {
    // After a failure has() gives false for good, so this returns 0 without touching the bytes.
    if (!has(sizeof(Value))) return Value{};
    const Value value = fromBytes<Value>(rest_.data(), order);
    rest_ = rest_.subspan(sizeof(Value));
    return value;
  }
  void skip(std::size_t count) {
    if (has(count)) rest_ = rest_.subspan(count);
  }

  std::uint32_t type = 0;  // of the last geometry; its thousands tell of Z and M
  // The head of a geometry: its byte order and type.
  int beginGeometry() {
    // The order is a single byte, so it can be read whatever order was set before. It then holds
    // for the type, the counts and the coordinates that follow.
    order = next<std::uint8_t>() == 1 ? ByteOrder::little : ByteOrder::big;
    type = next<std::uint32_t>();
    const auto dimensions = type / 1000;
    if (dimensions > 3) good = false;
    // A type of 1003 is a polygon with Z: 24 bytes per point, and 3 is returned. With 3001 a point
    // takes 32 bytes and the result is 1.
    pointSize_ = 16 + (dimensions == 0 ? 0u : dimensions == 3 ? 16u : 8u);
    return good ? static_cast<int>(type % 1000) : 0;
  }
  void takePoints(std::size_t count, std::vector<Point>& points) {
    if (count == 0) return;
    // Dividing avoids the overflow that multiplying a huge count could cause, and checking first
    // keeps a false count from claiming memory. With 100 bytes left and 24 per point, up to 4
    // points are accepted.
    if (count > rest_.size() / pointSize_) {
      good = false;
      return;
    }
    const std::size_t begin = points.size();
    points.resize(begin + count);
    // Points can be copied in one go only if they have no Z or M and the byte order is the
    // machine's.
    if (pointSize_ == sizeof(Point) && order == machineByteOrder) {
      std::memcpy(points.data() + begin, rest_.data(), count * sizeof(Point));
    } else {
      for (std::size_t i = 0; i < count; ++i) {
        const std::byte* bytes = rest_.data() + i * pointSize_;
        // x and y come first in each point; the step of pointSize_ passes over Z and M.
        points[begin + i] = {fromBytes<double>(bytes, order), fromBytes<double>(bytes + 8, order)};
      }
    }
    rest_ = rest_.subspan(count * pointSize_);
  }

 private:
  // Returns `good` and not just the comparison, so that a fault found elsewhere, such as a wrong
  // type, stops further reading too.
  bool has(std::size_t count) {
    if (count > rest_.size()) {
      good = false;
      rest_ = {};
    }
    return good;
  }

  GPKG_BLOB rest_;
  std::size_t pointSize_ = sizeof(Point);
};

struct GPKG_BLOB_HEADER {
  bool isEmpty = false;
  bool hasBox = false;
  Box box;
};

// Leaves the reader at the geometry.
GPKG_BLOB_HEADER ParseGpkgBlobHeader(BlobReader& reader) {
  // Bytes of the box by its kind: none, x and y, one further range, the other further range, both.
  // Kinds 5 to 7 are refused below.
  constexpr std::array<std::size_t, 8> boxSizes = {0, 32, 48, 48, 64, 0, 0, 0};
  GPKG_BLOB_HEADER header;
  const bool isBlob = reader.next<std::byte>() == magic[0] && reader.next<std::byte>() == magic[1];
  reader.skip(1);
  const auto flags = reader.next<std::uint8_t>();
  // Flags of 0x03 mean little-endian and kind 1, a box of 32 bytes.
  const std::size_t boxKind = (flags >> 1) & 7;
  if (!isBlob || boxKind > 4) reader.good = false;
  // Must be set before the box is read, because its numbers follow the order given in the flags.
  reader.order = flags & isLittleEndian ? ByteOrder::little : ByteOrder::big;
  reader.skip(4);
  header.isEmpty = flags & isEmpty;
  header.hasBox = boxKind > 0;
  if (header.hasBox) {
    for (double* side : {&header.box.minX, &header.box.maxX, &header.box.minY, &header.box.maxY})
      *side = reader.next<double>();
    // Passes over the ranges of Z and M, so that the reader stands at the geometry: 48 - 32 = 16
    // bytes for kind 2.
    reader.skip(boxSizes[boxKind] - 32);
  }
  return header;
}

// One point, line or polygon. Parts without points are left out. So are those with too few of them
// and the holes of such a ring; the result is then false.
bool readSimple(BlobReader& reader, GpkgType type, GIS_OBJECT_TYPE& object) {
  if (type == GpkgType::point) {
    reader.takePoints(1, object.points);
    // This is how an empty point is written.
    if (reader.good && std::isnan(object.points.back().x)) object.points.pop_back();
    return true;
  }
  const bool isPolygon = type == GpkgType::polygon;
  // A polygon gives the number of its rings, while a line is a single part without such a number.
  const std::size_t parts = isPolygon ? reader.next<std::uint32_t>() : 1;
  bool isWhole = true, hasOuterRing = true;
  for (std::size_t part = 0; part < parts && reader.good; ++part) {
    const std::size_t begin = object.points.size();
    const auto count = reader.next<std::uint32_t>();
    reader.takePoints(count, object.points);
    // A line needs two points, a ring three. A ring that isn't closed gets its first point again
    // at the end, so three distinct points become four.
    if (count >= (isPolygon ? 3 : 2) && hasOuterRing) {
      object.partStarts.push_back(begin);
      if (isPolygon && reader.good && object.points.back() != object.points[begin])
        object.points.push_back(object.points[begin]);
    } else if (reader.good) {
      // Takes the part's points out again. If the first ring is dropped, the holes after it go
      // too; a dropped hole affects no other ring. With rings of 5, 2 and 4 points, the first and
      // the last stay and isWhole becomes false. An empty part alone doesn't make it false.
      object.points.resize(begin);
      hasOuterRing = part > 0 && hasOuterRing;
      isWhole = isWhole && count == 0;
    }
  }
  return isWhole;
}

// Indexed by GpkgType. Polygon and multi-polygon are both regions, since a region may hold several
// outer rings.
constexpr std::array<GisKind, 7> kinds = {
    GisKind::none,       GisKind::point,         GisKind::polyline, GisKind::region,
    GisKind::multipoint, GisKind::multiPolyline, GisKind::region};

constexpr std::string_view typeNames[] = {"GEOMETRY",
                                          "POINT",
                                          "LINESTRING",
                                          "POLYGON",
                                          "MULTIPOINT",
                                          "MULTILINESTRING",
                                          "MULTIPOLYGON",
                                          "GEOMETRYCOLLECTION",
                                          "CIRCULARSTRING",
                                          "COMPOUNDCURVE",
                                          "CURVEPOLYGON",
                                          "MULTICURVE",
                                          "MULTISURFACE",
                                          "CURVE",
                                          "SURFACE",
                                          "POLYHEDRALSURFACE",
                                          "TIN",
                                          "TRIANGLE"};

}  // namespace

std::string_view gpkgTypeName(int type) {
  // A negative number becomes a huge index and so gives "unknown" as well.
  const auto index = static_cast<std::size_t>(type);
  return index < std::size(typeNames) ? typeNames[index] : "unknown";
}

GpkgType gpkgEncodeGeometry(const GIS_OBJECT_TYPE& object, int srsId, std::vector<std::byte>& blob,
                            Box& box, Box& extent) {
  box = {};
  if (object.kind == GisKind::text)
    box.add(object.points.front());  // the others are the corners of the label
  else
    for (const Point& point : object.points) box.add(point);
  // The single & is on purpose: && would stop at the first side that isn't finite and leave the
  // others unsettled.
  const bool isFinite = settleSide(box.minX, extent.minX, std::min<double>) &
                        settleSide(box.maxX, extent.maxX, std::max<double>) &
                        settleSide(box.minY, extent.minY, std::min<double>) &
                        settleSide(box.maxY, extent.maxY, std::max<double>);

  blob.assign(std::begin(magic), std::end(magic));
  BlobWriter writer(blob);
  writer.put(std::uint8_t{0});
  writer.put(static_cast<std::uint8_t>(hasBox | machineOrderCode));
  writer.put(static_cast<std::int32_t>(srsId));
  writer.put(std::array{box.minX, box.maxX, box.minY, box.maxY});
  if (isFinite) return putGeometry(writer, object);

  // The object is const, so the numbers are replaced in a copy, made only when a side of the box
  // isn't finite. NaN has to go, because readSimple() takes a point with NaN as x for an empty
  // one. Infinite coordinates stay.
  GIS_OBJECT_TYPE numbers = object;
  for (Point& point : numbers.points) {
    if (std::isnan(point.x)) point.x = 0;
    if (std::isnan(point.y)) point.y = 0;
  }
  return putGeometry(writer, numbers);
}

// Clears the points and parts before it reads, so an object can be used again. Its kind is set
// only when the result is `read`.
GpkgDecoded gpkgDecodeGeometry(GPKG_BLOB blob, GIS_OBJECT_TYPE& object) {
  using Result = GpkgDecoded::Result;
  object.points.clear();
  object.partStarts.clear();
  BlobReader reader(blob);
  if (ParseGpkgBlobHeader(reader).isEmpty) return {reader.good ? Result::empty : Result::invalid};
  const int type = reader.beginGeometry();
  if (!reader.good) return {Result::invalid};
  if (type < 1 || type > 6) return {Result::unsupported, type};

  bool isWhole = true;
  const bool isMulti = type > 3;
  // Multi-types lie 3 above their members: 6, a multi-polygon, has members of type 3.
  const auto memberType = static_cast<GpkgType>(isMulti ? type - 3 : type);
  // The number comes from the blob and may be too large; the loop ends as soon as the bytes run
  // out.
  const std::size_t members = isMulti ? reader.next<std::uint32_t>() : 1;
  for (std::size_t i = 0; i < members && reader.good; ++i) {
    // A member of another type than the multi-geometry calls for makes the whole blob invalid.
    if (isMulti && reader.beginGeometry() != type - 3) reader.good = false;
    isWhole = readSimple(reader, memberType, object) && isWhole;
  }
  if (!reader.good) return {Result::invalid, type};
  if (object.points.empty()) return {isWhole ? Result::empty : Result::invalid, type};
  // An object of one part keeps no list of parts.
  if (object.partStarts.size() == 1) object.partStarts.clear();
  // A geometry of one member is the same as that member.
  const bool isSingle =
      object.partStarts.empty() && (memberType != GpkgType::point || object.points.size() == 1);
  // A multi-point with one point becomes a point, and a multi-line with one line a polyline.
  object.kind = kinds[static_cast<std::size_t>(isSingle ? memberType : GpkgType{type})];
  // The thousands are 1 for Z, 2 for M and 3 for both, so an odd number means heights and 2 or
  // more means measures. They come from the last head read, in a multi-geometry that of its last
  // member.
  const auto dimensions = reader.type / 1000;
  return {Result::read, type, isWhole, dimensions % 2 == 1, dimensions >= 2};
}

int gpkgBlobGeometryType(GPKG_BLOB blob) {
  BlobReader reader(blob);
  ParseGpkgBlobHeader(reader);
  reader.beginGeometry();
  return reader.good ? static_cast<int>(reader.type) : 0;
}

bool gpkgBlobHasZ(GPKG_BLOB blob) { return gpkgBlobGeometryType(blob) / 1000 % 2 == 1; }

bool gpkgBlobHasM(GPKG_BLOB blob) { return gpkgBlobGeometryType(blob) / 1000 >= 2; }

// With a box in the header the geometry itself isn't looked at. Otherwise it is decoded in full
// and the box is built from its points.
bool gpkgBlobBox(GPKG_BLOB blob, Box& box) {
  BlobReader reader(blob);
  const GPKG_BLOB_HEADER header = ParseGpkgBlobHeader(reader);
  if (!reader.good || header.isEmpty) return false;
  box = header.box;
  if (header.hasBox) return true;
  GIS_OBJECT_TYPE object;
  if (gpkgDecodeGeometry(blob, object).result != GpkgDecoded::Result::read) return false;
  for (const Point& point : object.points) box.add(point);
  return true;
}

}  // namespace vortan
