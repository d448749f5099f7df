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
#include <string>
#include <string_view>

#include "common/files/data_name.h"

namespace vortan {

// What the run reads. The openers of files, layers and grids note it; call it for names that are
// known before they are opened. What a program opens only to look at it is no input.
void noteInput(const DataName& name);
bool isInput(std::string_view name);
void forgetInput(const DataName& name);  // an opener noted it, but it was only looked at
// The name after -out, with the extension that it gets. "run.nc >> wet" stands for the file, too,
// but "run.gpkg >> wet" for the layer alone.
void noteTypedOutput(const DataName& name);
bool isTypedOutput(const DataName& name);
// A file that the run will write later: no other output takes its name by getting a number.
void reserveOutput(const DataName& name);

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

// Layers that the run may write, and those that the same command has written for other inputs: a
// netCDF file that holds no others is replaced as a whole.
void noteOwnLayers(std::function<bool(const DataName& layer)> isOwn);
bool isOwnLayer(const DataName& layer);

void forgetClaims();  // a new run begins

}  // namespace vortan
