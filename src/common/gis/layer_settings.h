// The command line of a program that turns one file into layers, shapefiles or MIF.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "common/control/command_line.h"
#include "common/files/questions.h"
#include "common/text/text.h"

namespace vortan {

struct LayerSettings {
  std::string input;
  bool toShapefile = false, toMif = false;

  std::string_view extension() const { return toMif ? ".mif" : ".shp"; }  // of the layers
};

// Settles the input. Layers take their projection from a file beside it, which has to be there when
// their format was asked for.
void settleLayers(LayerSettings& settings, const InputRequest& request);

// Settings may hold more than LayerSettings.
template <typename Settings, std::size_t count>
Settings readLayerSettings(const Arguments& arguments, const Option<Settings> (&options)[count],
                           const InputRequest& request) {
  Settings settings;
  for (CommandLine line(arguments); line.next();) {
    if (!line.isOption())
      takeInputName(settings.input, line.argument());
    else if (line.apply(options, settings) != OptionResult::applied)
      failRun(joined("ERROR - Unknown option: ", line.argument()));
  }
  settleLayers(settings, request);
  return settings;
}

}  // namespace vortan
