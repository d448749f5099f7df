/*
 * Writes the nodes and elements of a mesh and the values of its datasets for EnSight Gold. Both
 * functions send their lines and numbers through EnsightFile, which turns them into text or binary
 * records. A variable's file carries no node or element numbers, so its values belong to the
 * geometry only by their place. Both therefore take nodes in the mesh's order and elements through
 * forEachKind, and a change of order in one has to be made in the other.
 */
#include "library/resultcast/ensight.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "common/files/binary_values.h"
#include "common/files/open_file.h"
#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::resultcast {
namespace {

void append(std::string& row, std::int32_t value) { appendFixed(row, value, 10); }

// 12 characters with 6 digits: " 1.23456E+04".
void append(std::string& row, float value) {
  std::array<char, 32> text;
  char* end = std::to_chars(text.begin(), text.end(), value, std::chars_format::scientific, 5).ptr;
  std::replace(text.begin(), end, 'e', 'E');
  // 12345.6 gives 11 characters and one blank, -12345.6 has 12 and none. Without max, a longer
  // text would turn into a huge count of blanks.
  row.append(static_cast<std::size_t>(std::max<std::ptrdiff_t>(12 - (end - text.begin()), 0)), ' ');
  row.append(text.begin(), end);
}

class EnsightFile {
 public:
  EnsightFile(const std::string& name, EnsightForm form)
      : isBinary_(form == EnsightForm::binary),
        file_(isBinary_ ? "BO" : "O ", claimOutputName(name)) {}
  void close() { file_.close(); }

  void write(std::string_view line) {
    if (!isBinary_) return file_->writeLine(line);
    std::string record(line);
    // A binary line is a record of exactly 80 characters; a longer one is cut.
    record.resize(80, ' ');
    file_->write(record);
  }
  // The numbers valueAt(0), valueAt(1) and so on: whole ones or reals.
  template <typename ValueAt>
  void write(std::size_t count, ValueAt valueAt, std::size_t inALine = 1) {
    using Value = decltype(valueAt(0));
    // Only text uses inALine, and count must be a multiple of it, as the rest would be dropped.
    // Six extents with 2 in a line give 3 lines. The type that valueAt returns picks the append
    // and the size of the binary number.
    if (!isBinary_)
      return writeRows(*file_, count / inALine, [&](std::string& row, std::size_t line) {
        for (std::size_t i = line * inALine; i < (line + 1) * inALine; ++i) append(row, valueAt(i));
      });
    std::vector<Value> values;
    values.reserve(count);
    for (std::size_t i = 0; i < count; ++i) values.push_back(valueAt(i));
    writeValues(*file_, std::span<const Value>(values));
  }
  void write(std::size_t number) {
    write(1, [=](std::size_t) { return static_cast<std::int32_t>(number); });
  }

 private:
  // Stays before file_, whose initialiser reads it: members are set up in the order of their
  // declaration.
  bool isBinary_;
  OpenFile file_;
};

struct Kind {
  int nodes;              // of an element
  std::string_view name;  // of its type
  std::size_t written;    // the centre node of nine has no place there
  std::string_view shown;
};
constexpr Kind kinds[] = {{3, "tria3", 3, "triangles"},
                          {4, "quad4", 4, "four node quadrilaterals"},
                          {9, "quad8", 8, "eight node quadrilaterals"}};

// Calls write(kind, elements) for each kind that the mesh has.
template <typename Write>
void forEachKind(const MESH_2DM_TYPE& mesh, Write write) {
  for (const Kind& kind : kinds) {
    std::vector<std::size_t> elements;
    for (std::size_t i = 0; i < mesh.elements.size(); ++i)
      if (mesh.elements[i].kind == kind.nodes) elements.push_back(i);
    if (elements.empty()) continue;
    printLine("\nWriting ", kind.shown, " (", kind.name, ")...");
    write(kind, elements);
  }
}

// The files count from 1, the mesh from 0.
std::int32_t numberOf(std::size_t place) { return static_cast<std::int32_t>(place + 1); }

void writeShift(const std::string& name, Point shift) {
  OutputText log(name);
  log->writeLine("Conversion Log File.");
  for (const auto& [text, value] :
       {std::pair("Shifted x coords by: ", shift.x), std::pair("Shifted y coords by: ", shift.y)}) {
    std::string line = text;
    appendFixed(line, value, 15, 5);
    log->writeLine(line);
  }
  log->writeLine("No Z shift applied.");
  log.close();
}

}  // namespace

void ensight_write_geometry(const MESH_2DM_TYPE& mesh, const std::string& name, EnsightForm form) {
  const bool isBinary = form == EnsightForm::binary;
  printLine("\nCreating Ensight Gold Geometry File", isBinary ? " (Binary)" : "", ": ", name);
  // Has to come before range, which dereferences the iterators of minmax_element; without nodes
  // these would be the end.
  if (mesh.nodes.empty()) failRun("ERROR - The mesh has no nodes.");
  const auto range = [&](auto coordinate) {
    const auto [least, greatest] = std::ranges::minmax_element(mesh.nodes, {}, coordinate);
    return std::array{std::invoke(coordinate, *least), std::invoke(coordinate, *greatest)};
  };
  const std::array x = range(&MESH_NODE_TYPE::x), y = range(&MESH_NODE_TYPE::y);
  const std::array z = range(&MESH_NODE_TYPE::z);
  const std::array extents{
      0.0F, static_cast<float>(x[1] - x[0]), 0.0F, static_cast<float>(y[1] - y[0]), z[0], z[1]};
  writeShift(name + ".log", {x[0], y[0]});

  EnsightFile file(name, form);
  // A reader recognises the binary form by this first record.
  if (isBinary) file.write("C Binary");
  file.write(isBinary ? "Converted from VORTAN output" : "Converted from VORTAN .2dm file.");
  file.write(mesh.highResolution ? "High Resolution Output" : "Standard Resolution Output");
  // These two lines promise the lists of numbers that follow the counts of nodes and elements
  // below.
  file.write("node id given");
  file.write("element id given");
  file.write("extents");
  file.write(
      6, [&](std::size_t i) { return extents[i]; }, 2);
  file.write("part");
  file.write(1);
  file.write(isBinary ? "VORTAN" : "2D VORTAN Elements");

  const std::size_t count = mesh.nodes.size();
  printLine("\nWriting coordinates...");
  file.write("coordinates");
  file.write(count);
  file.write(count, numberOf);
  // The least comes off before the cast: near 6000000 neighbouring floats lie 0.5 apart, so
  // casting first would lose anything finer.
  file.write(count, [&](std::size_t i) { return static_cast<float>(mesh.nodes[i].x - x[0]); });
  file.write(count, [&](std::size_t i) { return static_cast<float>(mesh.nodes[i].y - y[0]); });
  file.write(count, [&](std::size_t i) { return mesh.nodes[i].z; });
  forEachKind(mesh, [&](const Kind& kind, const std::vector<std::size_t>& elements) {
    file.write(kind.name);
    file.write(elements.size());
    file.write(elements.size(), [&](std::size_t i) { return numberOf(elements[i]); });
    // Anticlockwise: the mesh holds elements of three and four nodes the other way round.
    const auto corner = [&](std::size_t i) {
      // i runs through the corners of all elements of the kind. With four nodes, i = 5 is place 1
      // of element 1 and takes node 4 - 1 = 3, so 0 1 2 3 is written as 0 3 2 1. Place 0 stays, as
      // 4 - 0 is no corner. Of nine nodes the first eight keep their order.
      const std::size_t place = i % kind.written;
      const bool isTurned = kind.nodes != 9 && place > 0;
      return mesh.elements[elements[i / kind.written]]
                 .nodes[isTurned ? kind.written - place : place] +
             1;
    };
    file.write(elements.size() * kind.written, corner, kind.written);
  });
  file.close();
}

void ensight_write_variable(const MESH_2DM_TYPE& mesh, const MESH_RESULT_TYPE& dataset,
                            const std::string& name, std::string_view description,
                            EnsightForm form) {
  // Values have to be at the nodes even where one for each element is written, since that is
  // worked out from its nodes.
  if (dataset.values.size() != mesh.nodes.size() || dataset.active.size() != mesh.elements.size())
    failRun("ERROR - The dataset has no value for each node of the mesh.");
  // EnSight expects three components of a vector, so z is written as 0. components points to this
  // vector, which must live until the last write.
  const std::vector<float> zeros(dataset.isVector ? mesh.nodes.size() : 0);
  std::vector<const std::vector<float>*> components{&dataset.values};
  if (dataset.isVector) components.insert(components.end(), {&dataset.yValues, &zeros});

  EnsightFile file(name, form);
  file.write(strLeft(description, 80));
  file.write("part");
  file.write(1);
  if (!mesh.highResolution) {
    const std::vector<bool> wet = wetNodes(mesh, dataset);
    printLine("\nWriting per node dataset...");
    file.write("coordinates");
    // All x values come first, then all y and all z, not one node after the other.
    for (const std::vector<float>* values : components)
      file.write(mesh.nodes.size(), [&](std::size_t i) { return wet[i] ? (*values)[i] : 0.0F; });
    return file.close();
  }
  forEachKind(mesh, [&](const Kind& kind, const std::vector<std::size_t>& elements) {
    file.write(kind.name);
    for (const std::vector<float>* values : components)
      file.write(elements.size(), [&](std::size_t i) {
        // An inactive element keeps its place with 0; leaving it out would shift the values behind
        // it.
        if (dataset.active[elements[i]] == 0) return 0.0F;
        return elementValue(mesh.elements[elements[i]], [&](std::int32_t node) {
          return (*values)[static_cast<std::size_t>(node)];
        });
      });
  });
  file.close();
}

}  // namespace vortan::resultcast
