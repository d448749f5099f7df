// What a format of GIS layers has to do. formats.cpp lists the formats.
//
// The layer routines (layer.h) check handles, count objects and call these in a valid order only:
// a header is read or written before anything else.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "common/gis/layer.h"

namespace vortan {

class LayerBackend {
 public:
  // Without close(), an output is given up.
  virtual ~LayerBackend() = default;

  // ---- Input
  virtual void readHeader(GisHeader& header) = 0;
  // Completes `letters` and the widths of the fields from the data. Rewinds.
  virtual void measure(GisHeader&) {}
  virtual std::int64_t recordCount() = 0;
  virtual void rewind() = 0;
  // The object was reset before. Objects without usable geometry are passed over here, with their
  // records. False: the end.
  virtual bool nextObject(GIS_OBJECT_TYPE& object) = 0;
  // The record of the last object, or the next of a table. The line is empty before.
  virtual bool readRecord(std::string& line) = 0;
  virtual bool atEnd() = 0;

  // ---- Output
  virtual void writeHeader(const GisHeader& header) = 0;
  // An object without geometry goes to every file or table of the layer.
  virtual void writeObject(const GIS_OBJECT_TYPE& object) = 0;
  // The next record for an object of that kind.
  virtual void writeRecord(GisKind kind, std::string_view line) = 0;
  virtual void setStyle(std::string_view, std::string_view) {}
  virtual void flush() {}

  virtual void close() = 0;
};

struct LayerRequest {
  std::string name;
  GisMode mode;
  std::string letters;  // upper case, each once
  bool acceptTables;
};

// One for each format. Null: an input that isn't there, which the caller of gisOpenLayer handles.
using LayerOpener = std::unique_ptr<LayerBackend> (*)(const LayerRequest& request);
std::unique_ptr<LayerBackend> openMifLayer(const LayerRequest& request);
std::unique_ptr<LayerBackend> openShapefileLayer(const LayerRequest& request);
std::unique_ptr<LayerBackend> openCsvLayer(const LayerRequest& request);

// The open layer behind a handle; null when the handle is free.
LayerBackend* gisBackend(int gisID);

}  // namespace vortan
