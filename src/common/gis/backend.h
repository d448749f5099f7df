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

// A backend that only reads or only writes leaves the other half as it is.
class LayerBackend {
 public:
  // Without close(), an output is given up.
  virtual ~LayerBackend() = default;

  // ---- Input
  virtual void readHeader(GisHeader&) { failMode(); }
  // Completes `letters` and the widths of the fields from the data, by reading all of it, and
  // rewinds. A format whose header says everything needs no such pass.
  virtual void measure(GisHeader& header);
  virtual std::int64_t recordCount() { failMode(); }
  virtual void rewind() { failMode(); }
  // The object was reset before. Objects without usable geometry are passed over here, with their
  // records. False: the end.
  virtual bool nextObject(GIS_OBJECT_TYPE&) { failMode(); }
  // The record of the last object, or the next of a table. The line is empty before.
  virtual bool readRecord(std::string&) { failMode(); }
  virtual bool atEnd() { failMode(); }

  // ---- Output
  virtual void writeHeader(const GisHeader&) { failMode(); }
  // An object without geometry goes to every file or table of the layer.
  virtual void writeObject(const GIS_OBJECT_TYPE&) { failMode(); }
  // The next record for an object of that kind.
  virtual void writeRecord(GisKind, std::string_view) { failMode(); }
  virtual void setStyle(std::string_view, std::string_view) {}
  virtual void flush() {}

  virtual void close() = 0;

 private:
  [[noreturn]] static void failMode();  // written to an input, or read from an output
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
std::unique_ptr<LayerBackend> openGeoPackageLayer(const LayerRequest& request);

// On the console and, when there is one, in the log of the layers.
void gisEcho(std::string_view line);

// The open layer behind a handle; null when the handle is free.
LayerBackend* gisBackend(int gisID);

}  // namespace vortan
