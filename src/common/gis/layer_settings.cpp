#include "common/gis/layer_settings.h"

#include "common/gis/projection_template.h"

namespace vortan {

void settleLayers(LayerSettings& settings, const InputRequest& request) {
  if (settings.toMif && settings.toShapefile)
    failRun("ERROR - Both mif and shp outputs specified, please use only one.");
  settings.input = settleInput(settings.input, request);
  const GisFormat format = settings.toMif ? GisFormat::mif : GisFormat::shapefile;
  const bool isAskedFor = settings.toMif || settings.toShapefile;
  if (isAskedFor || !findProjectionTemplate(settings.input, format).empty())
    takeProjectionBeside(settings.input, format, MissingTemplate::endsTheRun);
}

}  // namespace vortan
