#include "common/gpkg/geometry.h"

#include <gtest/gtest.h>
#include <ogr_geometry.h>

#include <limits>
#include <random>

#include "common/text/bytes.h"

namespace vortan {
namespace {

constexpr std::size_t headSize = 40;

std::string wktOf(GPKG_BLOB blob) {
  OGRGeometry* geometry = nullptr;
  if (OGRGeometryFactory::createFromWkb(blob.data() + headSize, nullptr, &geometry,
                                        blob.size() - headSize) != OGRERR_NONE)
    return "unreadable";
  const std::string text = geometry->exportToWkt();
  OGRGeometryFactory::destroyGeometry(geometry);
  return text;
}

std::vector<std::byte> encoded(const GIS_OBJECT_TYPE& object) {
  std::vector<std::byte> blob;
  Box box, extent;
  gpkgEncodeGeometry(object, 4326, blob, box, extent);
  return blob;
}

// A geometry as other programs write it: `flags` choose the header, and the body stands in the
// given byte order.
std::vector<std::byte> foreignBlob(const char* wkt, int flags, OGRwkbByteOrder order) {
  OGRGeometry* geometry = nullptr;
  OGRGeometryFactory::createFromWkt(wkt, nullptr, &geometry);
  constexpr std::size_t boxSizes[] = {0, 32, 48, 48, 64};
  const std::size_t head = 8 + boxSizes[(flags >> 1) & 7];
  std::vector<std::byte> blob(head + static_cast<std::size_t>(geometry->WkbSize()));
  blob[0] = std::byte{'G'};
  blob[1] = std::byte{'P'};
  blob[3] = static_cast<std::byte>(flags);
  geometry->exportToWkb(order, reinterpret_cast<unsigned char*>(blob.data() + head), wkbVariantIso);
  OGRGeometryFactory::destroyGeometry(geometry);
  return blob;
}

GIS_OBJECT_TYPE object(GisKind kind, std::vector<Point> points,
                       std::vector<std::size_t> partStarts = {}) {
  GIS_OBJECT_TYPE result;
  result.kind = kind;
  result.points = std::move(points);
  result.partStarts = std::move(partStarts);
  return result;
}

std::vector<Point> square(double x, double y, double size) {
  return {{x, y}, {x, y + size}, {x + size, y + size}, {x + size, y}, {x, y}};
}

std::vector<Point> operator+(std::vector<Point> a, const std::vector<Point>& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

}  // namespace

TEST(GpkgGeometry, WritesHeaderAndPoint) {
  const auto blob = encoded(object(GisKind::point, {{1.5, -2}}));
  ASSERT_EQ(blob.size(), 61u);
  EXPECT_EQ(fromBytes<std::uint32_t>(blob.data(), ByteOrder::little), 0x03005047u);  // GP, 0, flags
  EXPECT_EQ(fromBytes<std::int32_t>(&blob[4], ByteOrder::little), 4326);
  const double box[] = {1.5, 1.5, -2, -2};
  for (std::size_t i = 0; i < 4; ++i)
    EXPECT_EQ(fromBytes<double>(&blob[8 + 8 * i], ByteOrder::little), box[i]);
  EXPECT_EQ(wktOf(blob), "POINT (1.5 -2)");
}

TEST(GpkgGeometry, WritesEveryKindAsOthersReadIt) {
  const auto outer = square(0, 0, 10), hole = square(2, 2, 6), island = square(4, 4, 1);
  const auto beside = square(20, 0, 1), touching = square(0, 4, 2);
  const struct {
    GIS_OBJECT_TYPE object;
    const char* wkt;
  } cases[] = {
      {object(GisKind::text, {{1, 2}, {0, 0}, {5, 5}}), "POINT (1 2)"},
      {object(GisKind::multipoint, {{1, 2}, {3, 4}}), "MULTIPOINT (1 2,3 4)"},
      {object(GisKind::line, {{1, 2}, {3, 4}}), "LINESTRING (1 2,3 4)"},
      {object(GisKind::multiPolyline, {{1, 2}, {3, 4}, {5, 6}, {7, 8}, {9, 9}}, {0, 2}),
       "MULTILINESTRING ((1 2,3 4),(5 6,7 8,9 9))"},
      {object(GisKind::region, beside), "POLYGON ((20 0,20 1,21 1,21 0,20 0))"},
      // Whatever the order of the rings: a hole belongs to the ring around it, an island in it is a
      // polygon of its own.
      {object(GisKind::region, hole + beside + island + outer, {0, 5, 10, 15}),
       "MULTIPOLYGON (((20 0,20 1,21 1,21 0,20 0)),((4 4,4 5,5 5,5 4,4 4)),"
       "((0 0,0 10,10 10,10 0,0 0),(2 2,2 8,8 8,8 2,2 2)))"},
      // A hole may touch the ring around it.
      {object(GisKind::region, outer + touching, {0, 5}),
       "POLYGON ((0 0,0 10,10 10,10 0,0 0),(0 4,0 6,2 6,2 4,0 4))"},
  };
  for (const auto& test : cases) EXPECT_EQ(wktOf(encoded(test.object)), test.wkt);
}

TEST(GpkgGeometry, ReadsWhatItWrote) {
  const GIS_OBJECT_TYPE objects[] = {
      object(GisKind::point, {{1, 2}}), object(GisKind::multipoint, {{1, 2}, {3, 4}}),
      object(GisKind::polyline, {{1, 2}, {3, 4}, {5, 6}}),
      object(GisKind::multiPolyline, {{1, 2}, {3, 4}, {5, 6}, {7, 8}}, {0, 2}),
      object(GisKind::region, square(0, 0, 9) + square(1, 1, 2) + square(20, 0, 5), {0, 5, 10})};
  for (const GIS_OBJECT_TYPE& written : objects) {
    GIS_OBJECT_TYPE read;
    ASSERT_EQ(gpkgDecodeGeometry(encoded(written), read).result, GpkgDecoded::Result::read);
    EXPECT_EQ(read.kind, written.kind);
    EXPECT_EQ(read.points, written.points);
    EXPECT_EQ(read.partStarts, written.partStarts);
  }
}

TEST(GpkgGeometry, ReadsWhatOthersWrite) {
  using Result = GpkgDecoded::Result;
  const struct {
    const char* wkt;
    int flags;
    Result result;
    GisKind kind;
    std::vector<Point> points;
    std::vector<std::size_t> partStarts;
  } cases[] = {
      {"POINT Z (1 2 3)", 0x00, Result::read, GisKind::point, {{1, 2}}, {}},
      {"POINT M (1 2 3)", 0x07, Result::read, GisKind::point, {{1, 2}}, {}},
      {"POINT ZM (1 2 3 4)", 0x09, Result::read, GisKind::point, {{1, 2}}, {}},
      {"LINESTRING Z (1 2 9,3 4 9)", 0x05, Result::read, GisKind::polyline, {{1, 2}, {3, 4}}, {}},
      {"MULTIPOLYGON (((0 0,1 0,1 1,0 0)),((5 5,6 5,6 6,5 5)))",
       0x01,
       Result::read,
       GisKind::region,
       {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {5, 5}, {6, 5}, {6, 6}, {5, 5}},
       {0, 4}},
      {"MULTIPOINT (1 2,3 4)", 0x01, Result::read, GisKind::multipoint, {{1, 2}, {3, 4}}, {}},
      {"MULTIPOINT (1 2)", 0x01, Result::read, GisKind::point, {{1, 2}}, {}},
      {"MULTILINESTRING ((1 2,3 4))", 0x01, Result::read, GisKind::polyline, {{1, 2}, {3, 4}}, {}},
      {"POINT EMPTY", 0x01, Result::empty, GisKind::none, {}, {}},
      {"POLYGON EMPTY", 0x11, Result::empty, GisKind::none, {}, {}},
      {"GEOMETRYCOLLECTION (POINT (1 2))", 0x01, Result::unsupported, GisKind::none, {}, {}},
      {"LINESTRING (1 2)", 0x01, Result::invalid, GisKind::none, {}, {}},
      {"POINT (1 2)", 0x0B, Result::invalid, GisKind::none, {}, {}},  // no such envelope
  };
  for (const auto& test : cases) {
    for (const OGRwkbByteOrder order : {wkbNDR, wkbXDR}) {
      if ((test.flags >> 1 & 7) == 5) continue;
      GIS_OBJECT_TYPE read;
      EXPECT_EQ(gpkgDecodeGeometry(foreignBlob(test.wkt, test.flags, order), read).result,
                test.result)
          << test.wkt;
      if (test.result != Result::read) continue;
      EXPECT_EQ(read.kind, test.kind) << test.wkt;
      EXPECT_EQ(read.points, test.points) << test.wkt;
      EXPECT_EQ(read.partStarts, test.partStarts) << test.wkt;
    }
  }
}

TEST(GpkgGeometry, LeavesOutPartsThatCantBeUsed) {
  const struct {
    const char* wkt;
    std::vector<Point> points;
  } cases[] = {
      {"POLYGON ((0 0,0 9,9 9,0 0),(1 1,2 2))", {{0, 0}, {0, 9}, {9, 9}, {0, 0}}},
      // Without its outer ring a hole means nothing.
      {"MULTIPOLYGON (((1 1,2 2),(3 3,3 4,4 4,3 3)),((0 0,0 9,9 9,0 0)))",
       {{0, 0}, {0, 9}, {9, 9}, {0, 0}}},
      {"MULTILINESTRING ((5 5),(1 2,3 4))", {{1, 2}, {3, 4}}},
  };
  for (const auto& test : cases) {
    GIS_OBJECT_TYPE read;
    const GpkgDecoded decoded = gpkgDecodeGeometry(foreignBlob(test.wkt, 0x01, wkbNDR), read);
    EXPECT_EQ(decoded.result, GpkgDecoded::Result::read) << test.wkt;
    EXPECT_FALSE(decoded.isWhole) << test.wkt;
    EXPECT_EQ(read.points, test.points) << test.wkt;
  }
}

TEST(GpkgGeometry, TellsOfZAndM) {
  const struct {
    const char* wkt;
    int type;
    bool hasZ, hasM;
  } cases[] = {{"POINT (1 2)", 1, false, false},
               {"POLYGON Z ((0 0 1,1 0 1,1 1 1,0 0 1))", 1003, true, false},
               {"LINESTRING M (1 2 3,4 5 6)", 2002, false, true},
               {"MULTIPOINT ZM (1 2 3 4)", 3004, true, true}};
  for (const auto& test : cases) {
    const std::vector<std::byte> blob = foreignBlob(test.wkt, 0x05, wkbXDR);
    EXPECT_EQ(gpkgBlobGeometryType(blob), test.type);
    EXPECT_EQ(gpkgBlobHasZ(blob), test.hasZ) << test.wkt;
    EXPECT_EQ(gpkgBlobHasM(blob), test.hasM) << test.wkt;
  }
  EXPECT_EQ(gpkgBlobGeometryType({}), 0);
}

TEST(GpkgGeometry, FindsTheBoxOfABlobWithoutOne) {
  Box box;
  ASSERT_TRUE(gpkgBlobBox(foreignBlob("LINESTRING (1 8,3 4)", 0x01, wkbXDR), box));
  EXPECT_EQ(box.minX, 1);
  EXPECT_EQ(box.maxX, 3);
  EXPECT_EQ(box.minY, 4);
  EXPECT_EQ(box.maxY, 8);
  EXPECT_FALSE(gpkgBlobBox({}, box));
}

TEST(GpkgGeometry, LeavesTheLabelOfATextOutOfItsBox) {
  Box box;
  ASSERT_TRUE(gpkgBlobBox(encoded(object(GisKind::text, {{1, 2}, {0, 0}, {5, 5}})), box));
  EXPECT_EQ(box.minX, 1);
  EXPECT_EQ(box.maxX, 1);
}

// Coordinates that are no numbers become 0, in the box too, and don't widen the extent.
TEST(GpkgGeometry, KeepsNanOutOfTheExtent) {
  constexpr double nan = std::numeric_limits<double>::quiet_NaN();
  std::vector<std::byte> blob;
  Box box, extent;
  gpkgEncodeGeometry(object(GisKind::line, {{nan, 5}, {nan, 7}}), -1, blob, box, extent);
  EXPECT_EQ(wktOf(blob), "LINESTRING (0 5,0 7)");
  EXPECT_EQ(fromBytes<double>(&blob[8]), 0);
  EXPECT_EQ(extent.minX, std::numeric_limits<double>::infinity());
  EXPECT_EQ(extent.maxY, 7);
}

// Damaged blobs may read as anything, but nothing past their end.
TEST(GpkgGeometry, SurvivesDamage) {
  const auto whole = foreignBlob(
      "MULTIPOLYGON (((0 0,1 0,1 1,0 0),(0 0,1 0,1 1,0 0)),((5 5,6 5,6 6,5 5)))", 0x01, wkbNDR);
  GIS_OBJECT_TYPE read;
  Box box;
  for (std::size_t size = 0; size < whole.size(); ++size) {
    const std::vector<std::byte> cut(whole.begin(),
                                     whole.begin() + static_cast<std::ptrdiff_t>(size));
    EXPECT_EQ(gpkgDecodeGeometry(cut, read).result, GpkgDecoded::Result::invalid) << size;
    gpkgBlobBox(cut, box);
  }
  std::mt19937 random(7);
  for (int i = 0; i < 20'000; ++i) {
    std::vector<std::byte> changed = whole;
    for (int j = 0; j < 3; ++j)
      changed[random() % changed.size()] = static_cast<std::byte>(random() % 4 ? 0xFF : random());
    gpkgDecodeGeometry(changed, read);
  }
}

}  // namespace vortan
