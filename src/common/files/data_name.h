// The name of a layer, a grid or a table: which file holds it and, in formats that hold several,
// under which name.
//
//   depth.asc                the file
//   results.gpkg             its layer "results"
//   results.gpkg >> depth    its layer "depth"
//
// It is taken apart once, when it is read. What follows the last dot is the extension, whether a
// format has it or not: "depth_cd0.1" has ".1".
#pragma once

#include <concepts>
#include <string>
#include <string_view>

namespace vortan {

struct DataName {            // "out/run.nc >> depth"
  std::string stem;          // "out/run"
  std::string extension;     // ".nc", as typed
  std::string layer;         // "depth"; blank in formats without layers
  bool isWholeFile = false;  // only the file was named, which has layers: "out/run.nc"

  DataName() = default;
  DataName(std::string_view file, std::string_view ofLayer);
  // Implicit, as that of std::filesystem::path. Ends the run when the name isn't understood.
  template <std::convertible_to<std::string_view> Text>
  DataName(const Text& typed) : DataName(understood(typed)) {}
  // The same, but the error is handed back; blank when there is none.
  static DataName read(std::string_view typed, std::string& error);

  bool empty() const { return stem.empty() && extension.empty(); }
  std::string file() const { return stem + extension; }
  std::string text() const;    // "out/run.nc >> depth"
  std::string format() const;  // ".nc", in lower case
  bool isOwnLayer() const;     // the layer is named as its file
  // The same text for all names that lead to it.
  std::string place() const;
  bool operator==(const DataName& other) const { return place() == other.place(); }

  // As a part of the names of other files: "out/run_depth", "run_depth". A layer that is named as
  // its file adds nothing.
  std::string base() const, baseName() const;

  // What goes with it: "depth_src.asc", "run.nc >> depth_src";
  DataName with(std::string_view suffix) const;
  // the same layer in another file: "run_stats.nc >> depth"; other formats have it in one;
  DataName inFile(std::string_view suffix) const;
  // a file of its own, with its extension in lower case as layers are written: "roads_check.shp",
  // "run_check.gpkg >> roads_check".
  DataName beside(std::string_view suffix) const;

 private:
  static DataName understood(std::string_view typed);
};

// An input as it is called on the disk, with its layer as it was typed, so that outputs named after
// it lie beside it. "" where there is no such file.
std::string findInputLayer(std::string_view typed);

}  // namespace vortan
