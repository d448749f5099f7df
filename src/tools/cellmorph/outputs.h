// The one way out: names the grids of an operation, chooses their format and writes them.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "grid/grid.h"
#include "tools/cellmorph/settings.h"

namespace vortan::cellmorph {

// How an operation speaks of its output.
struct OutputWords {
  enum class Name {
    outSwitch,  // Using output file name specified with -out switch: "name"
    specified,  // Using specified output file name: "name"
    silent
  };
  Name name = Name::outSwitch;
  bool formatAdvice = true;  // "... To set use -asc or -flt."
  int usualFormat = 0;       // of a name without extension; 0: that of the first input
};

// One grid to write: its header is the one that the outputs were made with.
struct OutputLayer {
  std::string_view text;    // of the line "Writing <text> to: <name>"
  std::string_view suffix;  // behind the common name: "", "_src", "_Min_Val"
  const std::vector<float>& values;
};

class GridOutputs {
 public:
  // `name` is the name without -out: no extension. The format is settled here, and shown.
  GridOutputs(const Settings& settings, const GridHeader& header, std::string name,
              const OutputWords& words = {});
  GridOutputs(const GridOutputs&) = delete;
  GridOutputs& operator=(const GridOutputs&) = delete;
  ~GridOutputs();

  void write(std::string_view text, const std::vector<float>& values) {
    write({{text, "", values}});
  }
  // Grids that belong together: files side by side, or layers of one file where the format has
  // them.
  void write(std::initializer_list<OutputLayer> layers);

  // The common name; formats with layers keep their extension in it.
  const std::string& name() const { return name_; }
  int format() const { return format_; }

 private:
  const Settings& settings_;
  GridHeader header_;
  std::string name_;
  int format_ = 0;
  int openFile_ = 0;  // a file of several layers stays open until all are written
};

// The table that tells which input a number in a source grid stands for.
void writeSourceLegend(const std::string& name, const std::vector<std::string>& inputFiles);

}  // namespace vortan::cellmorph
