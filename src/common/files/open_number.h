// What is open under a number, such as a GIS layer or a grid, and its owner. It stands for the
// number where a routine takes one.
//
//   const OpenGrid grid = gridOpenLayer(name, LayerMode::input);
//   const GridHeader header = gridReadHeader(grid);
//
// An input closes with it. An output has close(); what isn't closed is closed at the end of the
// run.
#pragma once

#include <utility>

namespace vortan {

template <bool (*isInput)(int), void (*closeNumber)(int&)>
class OpenNumber {
 public:
  OpenNumber(int number) : number_(number) {}
  OpenNumber(OpenNumber&& other) noexcept : number_(std::exchange(other.number_, 0)) {}
  ~OpenNumber() {
    if (isInput(number_)) closeNumber(number_);
  }
  operator int() const { return number_; }
  void close() { closeNumber(number_); }

 private:
  int number_;
};

}  // namespace vortan
