// What the writer writes is read by resultcast itself.
#include "library/resultcast/results_writer.h"

#include <gtest/gtest.h>

#include "common/files/run.h"
#include "support/layers.h"
#include "tools/resultcast/support.h"
#include "tools/resultcast/xmdf/xmdf.h"

namespace vortan::test {
namespace {

using namespace resultcast;
using Lines = std::vector<std::string>;

class ResultsWriter : public testing::Test, protected Resultcast {
 protected:
  void write(const std::string& name, ResultsHeader header,
             const std::vector<MESH_RESULT_TYPE>& datasets) const {
    header.values = meshNodes;
    header.cells = meshCells;
    const auto out = results_writer_open(folder.path(name), header);
    for (const MESH_RESULT_TYPE& dataset : datasets) out->results_writer_write_step(dataset);
    out->results_writer_close();
  }
  const std::vector<float> x{3, 0, 0, 0, 0, 0, 0, 0, -1}, y{4, 0, 0, 0, 0, 0, 0, 0, 0};
};

TEST_F(ResultsWriter, WritesDatFiles) {
  write("x_d.dat", {},
        {scalars(1, x, {1, 0, 0}), scalars(-1, x, {1, 1, 1}), scalars(-99999, x, {1, 1, 1})});
  const std::string name = std::string(42, 'n') + " end";
  EXPECT_EQ(folder.read("x_d.dat").substr(52, 40), "x_d" + std::string(37, ' '));
  ASSERT_EQ(run({"-mif", "x_d.dat"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("x_d_t1.0000.mif")), Lines{"3|POINT (0 0)"});
  EXPECT_TRUE(folder.has("x_d_MaxValue.mif"));
  EXPECT_TRUE(folder.has("x_dMin.mif"));

  write("x_V.dat", {.datasetName = name, .isVector = true}, {vectors(1, x, y, {1, 0, 1})});
  EXPECT_EQ(folder.read("x_V.dat").substr(52, 40), name.substr(6));
  ASSERT_EQ(run({"-mif", "x_V.dat"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("x_V_t1.0000.mif")).front(), "5|53.1|POINT (0 0)");
}

TEST_F(ResultsWriter, WritesVectorsAndTheirLengthsIntoXmdfFiles) {
  const MESH_RESULT_TYPE flow = vectors(1, x, y, {1, 0, 1});
  write("x.xmdf", {.datasetName = "Vector Velocity", .isVector = true}, {flow, flow});
  EXPECT_EQ(flow.values, x);
  const XFTWRAPPER file = xft_open_file(folder.path("x.xmdf"), true);
  const XmdfDataset speeds(file, "run/Temporal/Velocity");
  std::vector<float> speed(2);
  speeds.readValues({1, 1}, {0, 2}, speed);
  EXPECT_EQ(speed, (std::vector<float>{5, 0}));
  ASSERT_EQ(run({"-mif", "-v1", "-t1", "x.xmdf"}).status, 0);
  EXPECT_EQ(featuresOf(folder.path("x_vvec_t1.0000.mif")).back(), "1|180|POINT (40 0)");
}

TEST_F(ResultsWriter, ClosesOnce) {
  for (const char* name : {"x_d.dat", "x.xmdf"}) {
    const auto out = results_writer_open(folder.path(name), {.values = 1, .cells = 1});
    out->results_writer_write_step(scalars(1, {1}, {1}));
    out->results_writer_close();
    const std::string whole = folder.read(name);
    out->results_writer_close();
    EXPECT_THROW(out->results_writer_write_step(scalars(2, {1}, {1})), RunEnd);
    EXPECT_EQ(folder.read(name), whole);
  }
}

TEST_F(ResultsWriter, LeavesOlderFilesWhenItFails) {
  for (const char* name : {"x_d.dat", "x.xmdf"}) {
    folder.write(name, "older");
    EXPECT_THROW(write(name, {}, {scalars(1, {1, 2}, {1})}), RunEnd);
    EXPECT_EQ(folder.read(name), "older");
  }
  EXPECT_THROW(write("x.txt", {}, {}), RunEnd);
}

}  // namespace
}  // namespace vortan::test
