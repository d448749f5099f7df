// A program that links the suite as others do: it writes a grid in another format.
#include "common/files/run.h"
#include "grid/layers.h"

int main(int argc, char** argv) {
  using namespace vortan;
  return runProgram(argc, argv, [](const Arguments& names) {
    const OpenGrid input = gridOpenLayer(names.at(0), LayerMode::input);
    const GridHeader header = gridReadHeader(input);
    Grid grid = gridRead(input);
    OpenGrid output = gridOpenLayer(names.at(1), LayerMode::output);
    gridWriteHeader(output, header);
    gridWriteFromArray_real4(output, grid.values);
    output.close();
  });
}
