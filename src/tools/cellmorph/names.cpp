/*
 * Builds output names from input names, and decides by the known grid formats whether a name has
 * an extension.
 */
#include "tools/cellmorph/names.h"

#include "common/files/paths.h"
#include "common/gis/formats.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"

namespace vortan::cellmorph {

bool has_file_extension(const DataName& name) { return gridFormatFromName(name) > 0; }

// Removes every full stop at the end, so "depth..." gives "depth"; an empty name stays empty.
std::string withoutFullStop(std::string name) {
  while (name.ends_with('.')) name.pop_back();
  return name;
}

// A known extension is replaced and other endings are kept: for ".asc", "depth.flt" gives
// "depth.asc" but "depth_cd0.1" gives "depth_cd0.1.asc".
DataName inFormat(const DataName& name, const GridFormat& format) {
  if (name.format() == format.extension()) return name;
  return joined(has_file_extension(name) ? name.base() : name.file(), format.extension());
}

// "_conv" keeps a copy in the same format from taking the name of its input.
std::string copyName(const DataName& input, std::string_view extension) {
  if (!input.layer.empty() && !input.isOwnLayer())
    return joined(input.format() == ".nc" ? input.stem : pathFolder(input.stem),
                  asFileName(input.layer));
  // One in the format already: a grid's text may say more than the copy's decimals.
  return joined(input.stem, input.format() == extension ? "_conv" : "");
}

std::string specifiedLayer(const std::string& typed, const DataName& input) {
  printLine("\nUsing specified output file: ", typed);
  std::string layer = givenLayerName(typed, input);
  if (layer != typed) printLine("   Appending file extension - revised file: ", layer);
  return layer;
}

}  // namespace vortan::cellmorph
