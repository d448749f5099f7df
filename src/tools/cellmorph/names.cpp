#include "tools/cellmorph/names.h"

#include "common/gis/formats.h"
#include "common/text/text.h"
#include "grid/layers.h"
#include "host/console.h"

namespace vortan::cellmorph {

bool has_file_extension(const DataName& name) { return gridFormatFromName(name) > 0; }

std::string withoutFullStop(std::string name) {
  while (name.ends_with('.')) name.pop_back();
  return name;
}

DataName inFormat(const DataName& name, const GridFormat& format) {
  if (name.format() == format.extension()) return name;
  return joined(has_file_extension(name) ? name.base() : name.file(), format.extension());
}

std::string specifiedLayer(const std::string& typed, const DataName& input) {
  printLine("\nUsing specified output file: ", typed);
  std::string layer = givenLayerName(typed, input);
  if (layer != typed) printLine("   Appending file extension - revised file: ", layer);
  return layer;
}

}  // namespace vortan::cellmorph
