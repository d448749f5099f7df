// The one way out: names the grids of an operation, chooses their format and writes them.
#pragma once

#include <initializer_list>
#include <span>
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
  // In a format with layers and without -out, the name is that of the layers, and the file's is
  // longer by this.
  std::string_view fileSuffix = {};
};

// The format that an option or the extension of -out asks for; 0 without one.
int formatAskedFor(const Settings& settings);
// Ends the run when grids can't be written in that format, or else in the usual one: before a long
// computation, not after it.
void checkOutputFormat(const Settings& settings, int usualFormat = 0);

// One grid into one file, without a word about it. The name needs no extension.
void writeGrid(const Settings& settings, const std::string& name, int format,
               const GridHeader& header, std::span<float> values);

struct OutputLayer {
  std::string_view text;    // of the line "Writing <text> to: <name>"
  std::string_view suffix;  // behind the common name: "", "_src", "_Min_Val"
  std::span<float> values;
};

class GridOutputs {
 public:
  // `name`: without -out, and without extension. All grids are written with this header. Name and
  // format are settled here, and shown.
  GridOutputs(const Settings& settings, const GridHeader& header, std::string name,
              const OutputWords& words = {});
  GridOutputs(const GridOutputs&) = delete;
  GridOutputs& operator=(const GridOutputs&) = delete;

  void write(std::string_view text, std::span<float> values) { write({{text, "", values}}); }
  // Grids that belong together: files side by side, or layers where the format has them. A file of
  // layers stays open for more; runOperation closes it.
  void write(std::initializer_list<OutputLayer> layers);

  // Of a file that goes with the grids: "depth" and "_src_legend.csv" give "depth_src_legend.csv".
  // Beside a layer with a name of its own it may have another suffix.
  std::string companionName(std::string_view suffix, std::string_view ofLayer = {}) const;
  bool hasLayers() const;  // in the format, so that all grids go into one file
  int format() const { return format_; }

 private:
  void chooseFormat(const OutputWords& words);
  void writeLayer(const OutputLayer& layer, const std::string& name);
  void writeIntoNetcdf(std::initializer_list<OutputLayer> layers);

  const Settings& settings_;
  GridHeader header_;
  std::string name_;
  int format_ = 0;
  int netcdfFile_ = 0;
};

// The table that tells which input a number in a source grid stands for.
void writeSourceLegend(const std::string& name, const std::vector<std::string>& inputFiles);

}  // namespace vortan::cellmorph
