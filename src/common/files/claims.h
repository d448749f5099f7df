// Who reads and who writes: the names of a run's inputs and outputs.
//
// A name that the user typed whole may replace anything. One that a program makes up replaces an
// earlier run's output, but neither what this run reads, nor what somebody else has made: then it
// gets a number, and a WARNING tells why. So a command that is repeated gives the same names.
//
//   noteTypedOutput(settings.output);  // when the options are read
//   std::string name = claimOutputName(pathStripExtension(input) + ".ts1");  // "a.ts1", "a_2.ts1"
#pragma once

#include <functional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "common/files/data_name.h"

namespace vortan {

// What the run reads. The openers of files, layers and grids note it; call it for names that are
// known before they are opened. What a program opens only to look at it is no input.
void noteInput(const DataName& name);
bool isInput(std::string_view file);
void forgetInput(const DataName& name);  // an opener noted it, but it was only looked at
// The name after -out, with the extension that it gets. "run.nc" is the whole file and
// "run.nc >> wet" the layer, but a GeoPackage's name is never that of its layers.
void noteTypedOutput(const DataName& name);

// Why what has that name stays: "is a layer of another kind". "" when it may be replaced, or when
// there is nothing. It isn't asked about typed names, but for tables of GeoPackages.
using KeepRule = std::function<std::string(const std::string& name)>;

// The name under which this run may write: the given one, else the first free one of "name_2.ext",
// "name_3.ext" and so on, with a WARNING. The number stands before the letter of a shapefile's
// geometry: "roads_2_L.shp". Tables are named as "out.gpkg >> roads_L". For a set of files (.shp,
// .dbf, ...) claim the main one and derive the others from the answer. A caller that claims many
// may warn of them together.
std::string claimOutputName(std::string_view name, const KeepRule& keeps = {}, bool warns = true);
// Whether it would be the given one.
bool isFreeForOutput(std::string_view name, const KeepRule& keeps = {});

// Whether a layer of the file was typed, "run.nc >> wet", and not the file: then its other layers
// aren't to be lost.
bool isTypedByLayer(std::string_view file);

void forgetClaims();  // a new run begins

// Takes the ending off the name. "#" in it stands for a number of these digits. False when the name
// has another end.
bool takeOffEnding(std::string& name, std::string_view ending,
                   std::string_view digits = "0123456789");

// The names that a run gives to its outputs, before it claims them. What a wildcard finds of them
// was written by an earlier run and is no input; so is what it wrote with a number behind a name
// that it made up.
class OwnNames {
 public:
  // What stands behind each name: "", "_src", "_Rank#_Val". "#" is a number.
  explicit OwnNames(std::vector<std::string_view> endings = {""}) : endings_(std::move(endings)) {}

  void add(const DataName& name, bool isTyped = false);
  // A typed name with a number may as well be that of the user's own file.
  bool hold(const DataName& name, bool isTyped = false) const;

 private:
  bool holdAsMade(const DataName& name, bool hasNumber) const;

  std::vector<std::string_view> endings_;
  std::set<std::string> typed_, madeUp_;  // by their places
};

}  // namespace vortan
