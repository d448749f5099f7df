// The table of classes that -classify and -histogram read: a heading line, then the upper limit and
// the name of each class, and with -RGB its colour.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace vortan::cellmorph {

struct GridClass {
  float limit = 0.0F;  // the class holds values up to and including it
  std::string name;
  std::array<int, 3> colour{};  // red, green, blue
};

// The lines of such a table without its heading and blank ones. Ends the run with the message when
// there are more than a hundred.
constexpr std::size_t mostClasses = 100;
std::vector<std::string> readClassLines(const std::string& fileName, std::string_view tooMany);

// How an operation speaks of its classes.
struct ClassWords {
  std::string_view source;   // "classifications"
  std::string_view classes;  // "classes"
  std::string_view Classes;  // "Classes"
};

std::vector<GridClass> readClasses(const std::string& fileName, bool colours,
                                   const ClassWords& words);

// The 0-based number of the class that holds the value; the count of classes when it lies above.
std::size_t classOf(const std::vector<GridClass>& classes, float value);

}  // namespace vortan::cellmorph
