// A .2dm file in one pass. Line 1 tells which of three forms it has:
//   MESH2D                                                     of a finite-volume model
//   MESH2D    7 numbers                                        before 2005
//   MESH2D    7 numbers and an offset of levels, 83 characters or more
// The lines that follow it are nodes (ND), elements of 3, 4 or 9 nodes (E3T, E4Q, E9Q) and names of
// the mesh parts to which the next elements belong (MESHPART).
#include <algorithm>
#include <numeric>

#include "common/files/registry.h"
#include "common/files/rows.h"
#include "common/files/run.h"
#include "common/files/text_files.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/resultcast/mesh.h"

namespace vortan::resultcast {
namespace {

enum class Form { finiteVolume, before2005, full };

constexpr std::string_view magic = "MESH2D";
constexpr std::size_t finiteVolumeLength = 9;  // of line 1, at most
constexpr std::size_t fullLength = 83;         // at least

struct FirstLine {
  Form form = Form::full;
  double cellSize = 0;
  float levelOffset = 0;
};

[[noreturn]] void endForLine(std::string_view line) {
  failRun("ERROR - Reading .2dm file from following line in .2dm file",
          joined("\n", strTrim(line), "\n"));
}

FirstLine readFirstLine(std::string_view line) {
  line = strTrimRight(line);
  if (!line.starts_with(magic))
    failRun(joined("ERROR - Did not find \"", magic, "\" in first 6 characters of first line"),
            joined("Found: ", strTrim(line)));
  if (line.size() <= finiteVolumeLength) {
    printLine("\nNo VORTAN geo-referencing information - assume VORTAN FV mesh...");
    return {.form = Form::finiteVolume};
  }
  printLine(" Reading geo-referencing information...");
  // Origin, angle, two counts of cells, then their sizes: the first of these is the model's.
  // Numbers that are left out are 0.
  std::array<double, 8> numbers{};
  FreeFormatReader reader(line.substr(std::min<std::size_t>(line.size(), 10)));
  const bool isFull = line.size() >= fullLength;
  for (std::size_t i = 0; i < (isFull ? 8 : 7); ++i)
    if (reader.next(numbers[i]) == FreeValue::error) endForLine(line);
  if (!isFull) printLine("\nDetected pre 2005 .2dm format.");
  return {isFull ? Form::full : Form::before2005, numbers[5], static_cast<float>(numbers[7])};
}

struct Card {
  std::string_view keyword;
  int kind;
  std::array<std::size_t, 9> slots;  // of the nodes in the order of the line
};
constexpr Card cards[] = {
    {"E3T", 3, {0, 2, 1}}, {"E4Q", 4, {0, 3, 2, 1}}, {"E9Q", 9, {0, 4, 1, 5, 2, 6, 3, 7, 8}}};

bool readNode(std::string_view line, const FirstLine& first, int& number, MESH_NODE_TYPE& node) {
  line.remove_prefix(2);
  if (first.form != Form::full) return readFree(line, number, node.x, node.y, node.z);
  int flag = 0;
  if (!readFree(line, number, node.x, node.y, node.z, flag, node.levels[0], node.levels[1],
                node.levels[2]))
    return false;
  if (flag == 1) node.z -= first.levelOffset;
  return true;
}

bool readElement(std::string_view line, const FirstLine& first, int& number,
                 MESH_ELEMENT_TYPE& element) {
  const Card& card = *std::ranges::find_if(
      cards, [line](const Card& row) { return line.starts_with(row.keyword); });
  const auto isRead = [](FreeValue value) {
    return value == FreeValue::read || value == FreeValue::empty;
  };
  FreeFormatReader reader(line.substr(3));
  element.kind = card.kind;
  bool good = isRead(reader.next(number));
  for (int i = 0; i < card.kind; ++i) {
    std::int32_t& node = element.nodes[card.slots[static_cast<std::size_t>(i)]];
    good = good && isRead(reader.next(node));
    --node;
  }
  good = good && isRead(reader.next(element.material));
  if (first.form == Form::finiteVolume) return good;
  for (int& part : element.gridReference) good = good && isRead(reader.next(part));
  if (first.form == Form::before2005) return good;
  int unused = 0;
  good = good && isRead(reader.next(unused));
  if (card.kind != 3 || !good) return good;
  std::string code;
  good = isRead(reader.next(code));
  std::copy_n(code.begin(), std::min<std::size_t>(code.size(), 2), element.code.begin());
  return good;
}

// Lines of one kind, read by several threads. Each entry has its number in the file.
template <typename Entry>
class Table {
 public:
  using Read = bool (*)(std::string_view line, const FirstLine& first, int& number, Entry& entry);
  Table(Read read, const FirstLine& first, std::int64_t fileSize)
      : rows_([=, this](std::size_t i, std::string_view line) {
          return read(line, first, numbers_[i], entries_[i]);
        }) {
    // Of a node and an element. Room that stays empty takes no memory.
    constexpr std::int64_t leastBytes = 40;
    const auto mostEntries = static_cast<std::size_t>(fileSize / leastBytes);
    entries_.reserve(mostEntries);
    numbers_.reserve(mostEntries);
  }
  Table(const Table&) = delete;
  Table& operator=(const Table&) = delete;

  void add(std::string_view line, const Entry& entry = {}) {
    entries_.push_back(entry);
    numbers_.push_back(0);
    rows_.add(line);
  }
  std::size_t size() const { return entries_.size(); }
  std::size_t finish() { return rows_.finish(); }  // rows before the first bad one

  // In the order of their numbers. False unless these are those from 1 to their count.
  bool moveTo(std::vector<Entry>& sorted) {
    std::vector<int> inOrder(numbers_.size());
    std::iota(inOrder.begin(), inOrder.end(), 1);
    if (numbers_ != inOrder) {
      std::vector<Entry> given = entries_;
      for (std::size_t i = 0; i < given.size(); ++i) {
        const std::size_t place = static_cast<std::size_t>(numbers_[i]) - 1;
        if (place >= given.size() || inOrder[place] == 0) return false;
        inOrder[place] = 0;
        entries_[place] = given[i];
      }
    }
    sorted = std::move(entries_);
    return true;
  }

 private:
  std::vector<Entry> entries_;
  std::vector<int> numbers_;
  RowReader rows_;
};

bool isNode(std::string_view line) { return line.starts_with("ND"); }
bool isElement(std::string_view line) {
  return std::ranges::any_of(cards,
                             [line](const Card& card) { return line.starts_with(card.keyword); });
}

// Ends the run with the line behind the good ones.
template <typename Entry>
void checkRows(FileUnit& file, Table<Entry>& table, bool (*belongs)(std::string_view line)) {
  std::size_t good = table.finish();
  if (good == table.size()) return;
  file.rewind();
  std::string_view line;
  while (file.readLine(line))
    if (belongs(line) && good-- == 0) endForLine(line);
}

void showCounts(const MESH_2DM_TYPE& mesh) {
  std::array<std::int64_t, 10> count{};  // of elements with so many nodes
  for (const MESH_ELEMENT_TYPE& element : mesh.elements)
    ++count[static_cast<std::size_t>(element.kind)];
  const auto show = [](std::string line, std::int64_t number) {
    appendFixed(line, number, 20);
    printLine(line);
  };
  printLine("\nFinished Scanning .2dm file");
  show("Number of nodes:          ", std::ssize(mesh.nodes));
  show("Number of triangles:      ", count[3]);
  show("Number of 4-node quads:   ", count[4]);
  show("Number of 9-node quads:   ", count[9]);
  show("Total number of elements: ", std::ssize(mesh.elements));
  if (!mesh.highResolution) return;
  printLine("\nDetected High Resolution Output");
  if (count[4] == 0) return;
  printLine(
      "\nWARNING - Both 4 and 9 node quadrilateral elements detected.  This may cause issues");
  ENTEX_PAUSE();
}

// A node takes the type that its last element gives it.
void settleNodes(MESH_2DM_TYPE& mesh) {
  using enum PointType;
  constexpr PointType ofQuadrilateral[] = {corner, corner, corner, corner, side,
                                           side,   side,   side,   centre};
  const auto nodeCount = static_cast<std::uint32_t>(mesh.nodes.size());
  for (std::size_t e = 0; e < mesh.elements.size(); ++e) {
    const std::span<const std::int32_t> nodes = mesh.elements[e].allNodes();
    for (std::size_t i = 0; i < nodes.size(); ++i) {
      if (static_cast<std::uint32_t>(nodes[i]) >= nodeCount)
        failRun(joined("ERROR - Element ", strFromInt(static_cast<std::int64_t>(e) + 1),
                       " of the .2dm file names node ", strFromInt(nodes[i] + 1),
                       ", which isn't there."));
      mesh.nodes[static_cast<std::size_t>(nodes[i])].type =
          nodes.size() == 3 ? triangle : ofQuadrilateral[i];
    }
  }
  if (!mesh.isFiniteVolume) return;
  for (MESH_NODE_TYPE& node : mesh.nodes) node.type = finiteVolume;
}

}  // namespace

std::string_view pointTypeText(PointType type) {
  constexpr std::string_view texts[] = {"", "H", "UV", "C", "T", "FV"};
  return texts[static_cast<std::size_t>(type)];
}

MESH_2DM_TYPE mesh_2dm_read(const std::string& name, std::span<const std::string> removedParts) {
  InputText file(name);
  printLine("\nScanning ", name, "...");
  std::string_view line;
  const FirstLine first = readFirstLine(file->readLine(line) ? line : "");

  Table<MESH_NODE_TYPE> nodes(readNode, first, file->size());
  Table<MESH_ELEMENT_TYPE> elements(readElement, first, file->size());
  std::vector<bool> found(removedParts.size());
  MESH_ELEMENT_TYPE next;  // what the mesh part says of the elements that follow
  while (file->readLine(line)) {
    if (isNode(line)) {
      nodes.add(line);
    } else if (isElement(line)) {
      if (line.starts_with("E9Q") && first.form != Form::full)
        failRun("ERROR - Unexpected 9 point quad in FV or pre 2005 mesh.");
      elements.add(line, next);
    } else if (line.starts_with("MESHPART")) {
      std::string part;
      readFree(line.substr(std::min<std::size_t>(line.size(), 9)), part);
      const auto removed = std::ranges::find_if(
          removedParts, [&](const std::string& each) { return strEqualNoCase(part, each); });
      next.removed = removed != removedParts.end();
      if (next.removed) found[static_cast<std::size_t>(removed - removedParts.begin())] = true;
    }
  }
  checkRows(*file, nodes, isNode);
  checkRows(*file, elements, isElement);
  file.close();

  MESH_2DM_TYPE mesh;
  const auto endForCount = [](std::string_view what, std::size_t count) {
    std::string text = joined("ERROR - Number of ", what,
                              " does not match results file. Expecting number of ", what, ": ");
    appendFixed(text, static_cast<std::int64_t>(count), 12);
    failRun(text, "        They must be numbered from 1, each once.");
  };
  if (!elements.moveTo(mesh.elements)) endForCount("cells", elements.size());
  if (!nodes.moveTo(mesh.nodes)) endForCount("nodes", nodes.size());
  mesh.highResolution =
      std::ranges::find(mesh.elements, 9, &MESH_ELEMENT_TYPE::kind) != mesh.elements.end();
  mesh.isFiniteVolume = first.form == Form::finiteVolume;
  mesh.cellSize = first.cellSize;
  settleNodes(mesh);
  showCounts(mesh);
  for (std::size_t i = 0; i < removedParts.size(); ++i) {
    if (found[i]) continue;
    printLine("\nWARNING - Meshpart \"", strTrim(removedParts[i]),
              "\" was not found in .2dm file and cannot be removed.");
    ENTEX_PAUSE();
  }
  return mesh;
}

void elementRing(const MESH_2DM_TYPE& mesh, const MESH_ELEMENT_TYPE& element,
                 std::vector<Point>& ring) {
  ring.clear();
  for (const std::int32_t node : element.corners())
    ring.push_back(mesh.nodes[static_cast<std::size_t>(node)].point());
  ring.push_back(ring.front());
}

}  // namespace vortan::resultcast
