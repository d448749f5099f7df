// Projections as records of their names and numbers, for comparing them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vortan {

// One node of a WKT text: a name and numbers.
struct PRJPARAM {
  std::string name = "NONE";
  std::vector<double> values;
  bool loaded = false;
};

// What decides whether two layers have the same projection.
struct PRJFILE {
  std::string projcsName = "NONE";
  std::string geogcsName = "NONE";
  std::string datumName = "NONE";
  PRJPARAM spheroid, primem, angularUnit, projection, linearUnit;
  std::vector<PRJPARAM> params;
  bool loaded = false;  // there is a projected system; a geographic one alone doesn't count
};

// False after an ERROR message: a node is there twice.
bool prjFileParse(std::string_view text, PRJFILE& record);
bool prjFileEqual(const PRJFILE& a, const PRJFILE& b);

}  // namespace vortan
