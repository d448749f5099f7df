// What a format of GIS layers has to do: one class reads, another writes. formats.cpp lists them.
//
// The layer routines (layer.h) check handles and call these in a valid order only: a header is read
// or written before anything else.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common/files/data_name.h"
#include "common/files/output_file.h"
#include "common/gis/layer.h"
#include "host/threads.h"

namespace vortan {

// They would cut records elsewhere: readers replace them by blanks.
constexpr std::string_view lineEndsOfTexts = "line ends in texts";

class LayerInput {
 public:
  virtual ~LayerInput() = default;
  // The file that was opened, where the user may have named another; blank: the one asked for.
  virtual std::string fileName() const { return {}; }
  virtual void readHeader(GisHeader& header) = 0;
  virtual std::int64_t recordCount() = 0;
  virtual void rewind() = 0;
  // The next object with its values, as many as there are fields; both were cleared before. Objects
  // that can't be used are passed over. False: the end.
  virtual bool next(GIS_OBJECT_TYPE& object, GisRecord& record) = 0;
  // The same for measureLayer. A format whose header says which geometry there is may leave the
  // object out.
  virtual bool nextToMeasure(GIS_OBJECT_TYPE& object, GisRecord& record) {
    return next(object, record);
  }
  // What was passed over so far, as GisHeader has it: lineEndsOfTexts, ...
  virtual std::vector<std::string_view> lost() const { return {}; }
  // The caller has no use for the last object, which has no geometry.
  virtual void reportSkipped() {}
  virtual void close() = 0;
};

class LayerOutput {
 public:
  virtual ~LayerOutput() = default;  // without close() the output is given up
  virtual void writeHeader(const GisHeader& header) = 0;
  // An object without geometry goes to every file or table of the layer.
  virtual void write(const GIS_OBJECT_TYPE& object, const GisRecord& record) = 0;
  // For gisWriteObjects. The result is how many objects there were.
  virtual std::int64_t writeAll(std::size_t count, const GisRule& rule) {
    GIS_OBJECT_TYPE object;
    GisRecord record;
    std::int64_t written = 0;
    for (std::size_t i = 0; i < count; ++i) {
      if (!rule(i, object, record)) continue;
      write(object, record);
      ++written;
    }
    return written;
  }
  virtual void setStyle(std::string_view, std::string_view) {}
  virtual void flush() {}
  virtual void close() = 0;
};

// writeAll() in several threads: output.encode(object, record, block) adds an object to a block,
// output.write(block) passes its objects on to the files and empties it.
template <typename Block, typename Output>
std::int64_t writeInBlocks(Output& output, std::size_t count, const GisRule& rule) {
  constexpr std::size_t blockSize = 16384;
  struct State {
    Block block;
    GIS_OBJECT_TYPE object;
    GisRecord record;
    std::int64_t objects;
  };
  std::int64_t written = 0;
  inOrder(
      static_cast<std::int64_t>((count + blockSize - 1) / blockSize), [] { return State(); },
      [&](State& state, std::int64_t number) {
        state.objects = 0;
        const std::size_t begin = static_cast<std::size_t>(number) * blockSize;
        for (std::size_t i = begin; i < std::min(begin + blockSize, count); ++i) {
          if (!rule(i, state.object, state.record)) continue;
          output.encode(state.object, state.record, state.block);
          ++state.objects;
        }
      },
      [&](State& state, std::int64_t) {
        output.write(state.block);
        written += state.objects;
      });
  return written;
}

// For formats that keep each geometry letter in a file or table of its own, which `Writer` writes.
// It is made with its first object.
template <typename Writer>
class LetterOutputs : public LayerOutput {
 public:
  void writeHeader(const GisHeader& header) override {
    for (Writer& writer : writers_) writer.writeHeader(header);
  }
  void write(const GIS_OBJECT_TYPE& object, const GisRecord& record) override {
    for (Writer& writer : writers_)
      if (object.kind == GisKind::none || writer.letter() == gisLetter(object.kind))
        writer.write(object, record);
  }
  void close() override {
    if (!outputsAreGivenUp()) makeEmptyOnes();
    for (Writer& writer : writers_) writer.close();
  }

 protected:
  std::vector<Writer> writers_;

 private:
  // A letter without objects leaves another layer alone, but every output has something to show.
  void makeEmptyOnes() {
    for (Writer& writer : writers_)
      if (!writer.isMade() && writer.mayBeEmpty()) writer.make();
    if (!writers_.empty() && std::ranges::none_of(writers_, &Writer::isMade))
      writers_.front().make();
  }
};

struct LayerRequest {
  DataName name;
  std::string letters;  // upper case, each once
  bool acceptTables;
};

// Null: an input that isn't there, which the caller of gisOpenLayer handles.
std::unique_ptr<LayerInput> openMifInput(const LayerRequest& request);
std::unique_ptr<LayerInput> openCsvInput(const LayerRequest& request);
std::unique_ptr<LayerInput> openShapefileInput(const LayerRequest& request);
std::unique_ptr<LayerInput> openGeoPackageInput(const LayerRequest& request);
std::unique_ptr<LayerOutput> openMifOutput(const LayerRequest& request);
std::unique_ptr<LayerOutput> openShapefileOutput(const LayerRequest& request);
std::unique_ptr<LayerOutput> openGeoPackageOutput(const LayerRequest& request);

// Completes the letters of the geometry and the room that values need by reading the whole layer,
// and rewinds it.
void measureLayer(LayerInput& layer, GisHeader& header);

// Outputs call it for a text in a column of numbers or dates, which can't take it. Warns once for
// each column, unless the text is blank.
void gisReportLostText(std::string_view column, std::string_view text);

// Readers refuse lines of one point, rings of two and, in some formats, regions with fewer vertices
// than a triangle has. The object without such parts, which may leave no geometry; a WARNING says
// so. `rest` holds it when it isn't the given one.
const GIS_OBJECT_TYPE& gisUsableParts(const GIS_OBJECT_TYPE& object, GIS_OBJECT_TYPE& rest,
                                      std::size_t leastRegionVertices = 0);

// ERROR 0350, for kinds that can only be read: "RECT", or "object 2: RECT".
[[noreturn]] void gisFailUnwritable(std::string_view format, std::string_view object);

// What is open behind a handle; null when it is free or open in the other way.
LayerInput* gisInput(int gisID);
LayerOutput* gisOutput(int gisID);

}  // namespace vortan
