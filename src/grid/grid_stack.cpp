#include "grid/grid_stack.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "grid/layers.h"
#include "host/file.h"
#include "host/threads.h"

namespace vortan {
namespace {

constexpr std::size_t otherFiles = 50;  // that may be open beside the grids

}  // namespace

GridStack::GridStack(const std::vector<DataName>& names)
    : areTooMany_(names.size() + otherFiles > mostOpenFiles()) {
  for (const DataName& name : names) {
    Input& input = inputs_.emplace_back();
    input.reader = gridOpenReader(name, input.header);
    if (areTooMany_) input.reader->pause();
  }
  rowsLeft_ = header().rows;
  bandRows_ = gridBandRows(header(), std::ssize(inputs_));
}

bool GridStack::readBand() {
  if (rowsLeft_ == 0) return false;
  const std::int64_t grids = std::ssize(inputs_);
  const std::int64_t rows = std::min(bandRows_, rowsLeft_);
  rowsLeft_ -= rows;
  const auto cells = static_cast<std::size_t>(rows * header().columns);
  const auto read = [&](std::int64_t grid) {
    Input& input = inputs_[static_cast<std::size_t>(grid)];
    input.cells.resize(cells);
    input.reader->readRows(input.cells);
    if (areTooMany_) input.reader->pause();
  };
  try {
    // Few grids are read one by one, each in all threads.
    if (grids < threadCount())
      for (std::int64_t grid = 0; grid < grids; ++grid) read(grid);
    else
      inAnyOrder(grids, read);
  } catch (const std::runtime_error& error) {
    gridFail(error);
  }
  for (const Input& input : inputs_)
    for (const std::string& warning : input.reader->takeWarnings()) msgWrite(1, warning);
  return true;
}

std::span<const float> GridStack::cells(std::size_t grid) const { return inputs_[grid].cells; }

}  // namespace vortan
