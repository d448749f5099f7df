// What the program finds in the module that holds GDAL's driver (gdal.cpp loads it).
#pragma once

#include <memory>
#include <string>

#include "common/gis/projection.h"
#include "grid/formats.h"

namespace vortan {

struct GdalModule {
  std::unique_ptr<GridReader> (*openInput)(const std::string& file);
  std::unique_ptr<GridWriter> (*openOutput)(const std::string& file);
  std::string (*translate)(const GridProjection& projection, ProjectionForm form);
  std::string (*readProjection)(const std::string& name);
  bool (*isSame)(const GridProjection& a, const GridProjection& b);
};

}  // namespace vortan

extern "C" const vortan::GdalModule vortanGdalModule;
extern "C" const vortan::OldProjectionReader vortanReadOldProjection;
