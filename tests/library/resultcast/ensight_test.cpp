/*
 * Writes a small mesh and results on it in EnSight's format and compares the files, as text in
 * full or in part and as binary by size and last bytes. The same places serve two meshes: with
 * four nodes to the quadrilateral, results are written at nodes, and with nine, as one value or
 * vector for each element. The mesh lies far from the origin, so the shift of its coordinates is
 * tested as well.
 */
#include "library/resultcast/ensight.h"

#include <gtest/gtest.h>

#include <cstring>

#include "tools/resultcast/support.h"

namespace vortan::test {
namespace {

using namespace resultcast;

// A triangle, then a quadrilateral of 10 m with four or with nine nodes, in the order of a mesh
// that was read.
MESH_2DM_TYPE ensightMesh(int nodes) {
  MESH_2DM_TYPE mesh;
  const Point places[] = {{0, 0},  {10, 0}, {10, 10}, {0, 10}, {5, 0},
                          {10, 5}, {5, 10}, {0, 5},   {5, 5},  {-12345.6, 5}};
  // The last place is the westernmost, at 300000 - 12345.6 = 287654.4. That is the shift in the
  // log, and it makes the x extent 12345.6 + 10 = 12355.6.
  for (const Point place : places) mesh.nodes.push_back({.x = 3e5 + place.x, .y = place.y, .z = 2});
  // The writer keeps the first corner and reverses the others: 0, 3, 2, 1 is written as 1 2 3 4,
  // counting from 1.
  mesh.elements = {{.kind = 3, .nodes = {0, 3, 9}}, {.kind = 4, .nodes = {0, 3, 2, 1}}};
  // Corners, then middles of sides, then the centre. The file gets the first eight in this order
  // as a quad8, without the centre.
  if (nodes == 9) mesh.elements[1] = {.kind = 9, .nodes = {0, 1, 2, 3, 4, 5, 6, 7, 8}};
  mesh.highResolution = nodes == 9;
  return mesh;
}

TEST(Ensight, WritesMeshesAsTextAndBinary) {
  const TemporaryFolder folder;
  const std::string name = folder.path("mesh.geo");
  ensight_write_geometry(ensightMesh(9), name);
  const std::string text = folder.read("mesh.geo");
  EXPECT_TRUE(text.starts_with(
      "Converted from VORTAN .2dm file.\nHigh Resolution Output\nnode id given\nelement id given\n"
      "extents\n 0.00000E+00 1.23556E+04\n 0.00000E+00 1.00000E+01\n 2.00000E+00 2.00000E+00\n"
      "part\n         1\n2D VORTAN Elements\ncoordinates\n        10\n         1\n"))
      << text;
  EXPECT_TRUE(
      text.ends_with("tria3\n         1\n         1\n         1        10         4\n"
                     "quad8\n         1\n         2\n"
                     "         1         2         3         4         5         6"
                     "         7         8\n"))
      << text;
  EXPECT_EQ(folder.read("mesh.geo.log"),
            "Conversion Log File.\nShifted x coords by:    287654.40000\n"
            "Shifted y coords by:         0.00000\nNo Z shift applied.\n");

  ensight_write_geometry(ensightMesh(4), folder.path("mesh.bin"), EnsightForm::binary);
  const std::string bytes = folder.read("mesh.bin");
  EXPECT_TRUE(bytes.starts_with("C Binary  "));
  // 11 texts of 80 bytes, 6 extents, the part's number and the node count, then a number and three
  // coordinates for each of 10 nodes. Each element block adds its count, one element number and
  // the corners.
  EXPECT_EQ(bytes.size(), 11 * 80 + 6 * 4 + 2 * 4 + 10 * 4 * 4 + (2 + 3) * 4 + (2 + 4) * 4);
  // The quadrilateral is written last, so its corners are the final 16 bytes.
  std::int32_t corners[4];
  std::memcpy(corners, bytes.data() + bytes.size() - sizeof corners, sizeof corners);
  EXPECT_EQ(std::vector(corners, corners + 4), (std::vector{1, 2, 3, 4}));
}

TEST(Ensight, WritesWhatIsWet) {
  const auto variable = [](int nodes, const MESH_RESULT_TYPE& dataset) {
    const TemporaryFolder folder;
    ensight_write_variable(ensightMesh(nodes), dataset, folder.path("depth.txt"), "Depth");
    return folder.read("depth.txt");
  };
  // The 7s lie at nodes whose values must not appear in any of the files below.
  const std::vector<float> values{1, 7, 7, 2, 7, 7, 7, 7, 5, 6};
  const std::string head = "Depth\npart\n         1\n";
  std::string atNodes;
  // Only the triangle is wet, so nodes 0, 3 and 9 keep their 1, 2 and 6 and the others are written
  // as 0.
  for (const char* value : {"1", "0", "0", "2", "0", "0", "0", "0", "0", "6"})
    atNodes += std::string(" ") + value + ".00000E+00\n";
  EXPECT_EQ(variable(4, scalars(0, values, {1, 0})), head + "coordinates\n" + atNodes);
  // The triangle gets the mean of its corners, (1 + 2 + 6) / 3 = 3, and the quadrilateral the
  // value 5 of its centre node.
  EXPECT_EQ(variable(9, scalars(0, values, {1, 1})),
            head + "tria3\n 3.00000E+00\nquad8\n 5.00000E+00\n");
  // The dry triangle is written as zeros rather than left out, and vectors get a third component
  // of 0.
  EXPECT_EQ(variable(9, vectors(0, values, values, {0, 1})),
            head +
                "tria3\n 0.00000E+00\n 0.00000E+00\n 0.00000E+00\n"
                "quad8\n 5.00000E+00\n 5.00000E+00\n 0.00000E+00\n");
}

}  // namespace
}  // namespace vortan::test
