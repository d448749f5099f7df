// The names of outputs.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "tools/resultcast/options.h"
#include "tools/resultcast/results.h"

namespace vortan::resultcast {

std::string_view outputExtension(const CAST_OPTIONS& options);  // "" for profiles

// What stands behind -out, with the format's extension. After an XMDF file that of another format
// gives way to it.
std::string typedOutputName(const CAST_OPTIONS& options);
// Of the mesh itself: "x.2dm_g005.asc".
std::string meshOutputName(const CAST_OPTIONS& options);
// Of the table when there is one only: "x_h.txt".
std::string tableName(const CAST_OPTIONS& options);
// In names after .dat files, and as exactly as their times are looked for.
int timeDecimals(const CAST_OPTIONS& options);

// Of results: layers, grids, tables and profiles.
class OutputNames {
 public:
  OutputNames(const CAST_OPTIONS& options, const ResultSeries& series);
  void give(MESH_RESULT_TYPE& result) const;

 private:
  std::string build_output_name(const MESH_RESULT_TYPE& result) const;
  std::string xmdf_output_name(const MESH_RESULT_TYPE& result) const;
  std::string timeText(const ResultTime& time) const;   // after a .dat file
  std::string timeLabel(const ResultTime& time) const;  // of a profile

  const CAST_OPTIONS& options_;
  std::string base_;                      // what they begin with: the input's name, or that of -out
  bool isWhole_ = false;                  // the one output has the name of -out
  std::map<std::string, int> timesLike_;  // how many times have the same label
  bool hasSeveralTables_ = false;
};

// Of the outputs of -cp and -lp.
struct ProfileNames {
  std::string resultName;  // in the headings of tables: "x_h"
  std::string calibrationLayer;
  std::string resultColumn, differenceColumn;  // its columns behind those of the input
  std::string markerLayer;                     // chainages along the lines
  std::string tableStem, tableEnd;             // of the tables' names: "stem_<line><end>.csv"
};
ProfileNames profileNames(const CAST_OPTIONS& options, const MESH_RESULT_TYPE& result);

}  // namespace vortan::resultcast
