// Small ESRI ASCII grids as tests write and read them.
#pragma once

#include <sstream>
#include <string>

namespace vortan::test {

// A grid of 2 m cells whose lower-left corner is (10, 20); rows from north to south.
inline std::string grid(int columns, int rows, const std::string& cells) {
  return "ncols " + std::to_string(columns) + "\nnrows " + std::to_string(rows) +
         "\nxllcorner 10\nyllcorner 20\ncellsize 2\nNODATA_value -999\n" + cells;
}

// The numbers behind the six header lines, separated by one blank, rows by "|".
inline std::string asciiCells(const std::string& asc) {
  std::istringstream lines(asc);
  std::string result;
  std::string line;
  for (int number = 0; std::getline(lines, line); ++number) {
    if (number < 6) continue;
    if (!result.empty()) result += "|";
    std::istringstream words(line);
    std::string word;
    for (const char* gap = ""; words >> word; gap = " ") result += gap + word;
  }
  return result;
}

}  // namespace vortan::test
