#include "common/gis/layer_settings.h"

#include "common/gis/projection_template.h"

namespace vortan {

void settleLayers(LayerSettings& settings, const InputRequest& request) {
  if (settings.toMif && settings.toShapefile)
    failRun("ERROR - Both mif and shp outputs specified, please use only one.");
  settings.input = settleInput(settings.input, request);
  const bool isAskedFor = settings.toMif || settings.toShapefile;
  takeProjectionBeside(settings.input, settings.toMif ? GisFormat::mif : GisFormat::shapefile,
                       isAskedFor ? MissingTemplate::endsTheRun : MissingTemplate::isFine);
}

}  // namespace vortan
