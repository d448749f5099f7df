// A .2dm file. Line 1 tells which of three forms it has:
//   MESH2D                                                     of a finite-volume model
//   MESH2D    7 numbers                                        before 2005
//   MESH2D    7 numbers and an offset of levels, 83 characters or more
// The lines that follow it are nodes (ND), elements of 3, 4 or 9 nodes (E3T, E4Q, E9Q) and names of
// the mesh parts to which the next elements belong (MESHPART).
//
// Threads share the lines out among them: first they count, then they read each node and element
// into its place.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <functional>
#include <numeric>
#include <optional>
#include <stdexcept>

#include "common/files/line_piece.h"
#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/text/encodings.h"
#include "common/text/free_format.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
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

struct Card {
  std::string_view keyword;
  std::size_t nodes;
  std::array<std::size_t, 9> slots{};  // of the nodes in the order of the line

  bool isRefused() const { return nodes == 6 || nodes == 8; }
};
constexpr Card cards[] = {{"E3T", 3, {0, 2, 1}},
                          {"E4Q", 4, {0, 3, 2, 1}},
                          {"E9Q", 9, {0, 4, 1, 5, 2, 6, 3, 7, 8}},
                          {"E6T", 6},
                          {"E8Q", 8}};

// nullptr for a line that is no element.
const Card* cardOf(std::string_view line) {
  for (const Card& card : cards)
    if (line.starts_with(card.keyword)) return &card;
  return nullptr;
}

[[noreturn]] void endForLine(std::string_view line, Form form) {
  constexpr int mostShown = 200;
  const Card* card = cardOf(line);
  if (card && card->isRefused())
    failRun(joined("ERROR - Elements of ", strFromInt(static_cast<std::int64_t>(card->nodes)),
                   " nodes (", card->keyword, ") can't be read."),
            "        Save the mesh with elements of 3 or 4 nodes.");
  if (card && card->nodes == 9 && form != Form::full)
    failRun("ERROR - Unexpected 9 point quad in FV or pre 2005 mesh.");
  failRun("ERROR - Reading .2dm file from following line in .2dm file",
          joined("\n", strLeft(strTrim(line), mostShown), "\n"));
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
    if (reader.next(numbers[i]) == FreeValue::error) endForLine(line, Form::full);
  if (!isFull) printLine("\nDetected pre 2005 .2dm format.");
  return {isFull ? Form::full : Form::before2005, numbers[5], static_cast<float>(numbers[7])};
}

bool readNode(std::string_view line, const FirstLine& first, int& number, MESH_NODE_TYPE& node) {
  line.remove_prefix(2);
  int flag = 0;
  std::span<float> levels(node.levels);
  const bool isRead = first.form == Form::full
                          ? readFree(line, number, node.x, node.y, node.z, flag, levels)
                          : readFree(line, number, node.x, node.y, node.z);
  if (flag == 1) node.z -= first.levelOffset;
  return isRead && std::isfinite(node.x) && std::isfinite(node.y);
}

bool readElement(std::string_view line, const Card& card, Form form, int& number,
                 MESH_ELEMENT_TYPE& element) {
  if (card.isRefused() || (card.nodes == 9 && form != Form::full)) return false;
  element.kind = static_cast<int>(card.nodes);
  FreeFormatReader reader(line.substr(card.keyword.size()));
  std::array<int, 10> numbers{};  // its own, then those of its nodes
  if (!reader.nextAll(std::span(numbers).first(card.nodes + 1))) return false;
  number = numbers[0];
  for (std::size_t i = 0; i < card.nodes; ++i) {
    if (numbers[i + 1] < 1) return false;
    element.nodes[card.slots[i]] = numbers[i + 1] - 1;
  }
  // What only fills a column may be missing.
  int unused = 0;
  for (int* value :
       {&element.material, &element.gridReference[0], &element.gridReference[1], &unused}) {
    if (reader.next(*value) == FreeValue::error) return false;
    if (form == Form::finiteVolume) return true;
  }
  if (form != Form::full || card.nodes != 3) return true;
  std::string code;
  const FreeValue isRead = reader.next(code);
  std::copy_n(code.begin(), std::min<std::size_t>(code.size(), 2), element.code.begin());
  return isRead == FreeValue::read || isRead == FreeValue::empty;
}

// Entries in the order of their numbers, which count from 1. Several threads may set them.
template <typename Entry>
class Table {
 public:
  explicit Table(std::size_t count) : entries_(count), isSet_(count) {}

  void set(int number, const Entry& entry) {
    const std::size_t place = static_cast<std::size_t>(number) - 1;
    if (place < entries_.size() && !isSet_[place].exchange(true, std::memory_order_relaxed))
      entries_[place] = entry;
    else
      hasWrongNumbers_ = true;
  }

  UnsetVector<Entry> take(std::string_view what) {
    if (!hasWrongNumbers_) return std::move(entries_);
    std::string text = joined("ERROR - Number of ", what,
                              " does not match results file. Expecting number of ", what, ": ");
    appendFixed(text, std::ssize(entries_), 12);
    failRun(text, "        They must be numbered from 1, each once.");
  }

 private:
  UnsetVector<Entry> entries_;
  std::vector<std::atomic<bool>> isSet_;
  std::atomic<bool> hasWrongNumbers_ = false;
};

// What stands in a share of the lines.
struct Share {
  std::size_t nodes = 0;
  std::array<std::size_t, 10> elements{};  // by the number of their nodes
  // Whether the mesh part to which its first elements belong is to be left out, and the last one
  // that begins in it.
  bool beginsRemoved = false;
  std::optional<bool> endsRemoved{};
  std::string badLine{};

  std::size_t elementCount() const {
    return std::accumulate(elements.begin(), elements.end(), std::size_t{0});
  }
};

// Calls work(share, lines) for all lines from the file's position on, in threads.
template <typename Work>
void forEachShare(FileUnit& file, std::vector<Share>& shares, Work work) {
  constexpr std::int64_t shareSize = 1 << 20;  // bytes
  const std::int64_t begin = file.position(), end = file.size();
  shares.resize(static_cast<std::size_t>((end - begin + shareSize - 1) / shareSize));
  const auto readShare = [&](LinePiece& lines, std::int64_t number) {
    const std::int64_t from = begin + number * shareSize;
    if (!lines.read(from, std::min(from + shareSize, end), number == 0))
      throw std::runtime_error(joined("ERROR - ", file.name(), " can't be read to its end."));
    work(shares[static_cast<std::size_t>(number)], lines);
  };
  const auto newPiece = [&] { return LinePiece(file); };
  inAnyOrder(std::ssize(shares), newPiece, readShare);
}

// The mesh parts that are to be left out.
class RemovedParts {
 public:
  explicit RemovedParts(std::span<const std::string> names)
      : names_(names), isFound_(names.size()) {}

  // Whether the line begins one of them. Several threads may ask.
  bool hold(std::string_view line) {
    std::string name;
    readFree(line.substr(std::min<std::size_t>(line.size(), 9)), name);
    windowsLatin1ToUtf8(name);
    const auto found = std::ranges::find_if(
        names_, [&](const std::string& each) { return strEqualNoCase(name, each); });
    if (found == names_.end()) return false;
    return isFound_[static_cast<std::size_t>(found - names_.begin())] = true;
  }
  void warnOfMissing() const {
    for (std::size_t i = 0; i < names_.size(); ++i) {
      if (isFound_[i]) continue;
      printLine("\nWARNING - Meshpart \"", strTrim(names_[i]),
                "\" was not found in .2dm file and cannot be removed.");
      ENTEX_PAUSE();
    }
  }

 private:
  std::span<const std::string> names_;
  std::vector<std::atomic<bool>> isFound_;
};

bool isNode(std::string_view line) { return line.starts_with("ND"); }
bool isMeshPart(std::string_view line) { return line.starts_with("MESHPART"); }

// Counts what the shares hold, and tells each in which kind of mesh part it begins.
Share countLines(FileUnit& file, std::vector<Share>& shares, RemovedParts& parts) {
  forEachShare(file, shares, [&](Share& share, const LinePiece& lines) {
    for (std::int64_t i = 0; i < lines.lineCount(); ++i) {
      const std::string_view line = lines.line(i);
      if (const Card* card = cardOf(line))
        ++share.elements[card->nodes];
      else if (isNode(line))
        ++share.nodes;
      else if (isMeshPart(line))
        share.endsRemoved = parts.hold(line);
    }
  });
  Share all{.endsRemoved = false};
  for (Share& share : shares) {
    all.nodes += share.nodes;
    std::ranges::transform(all.elements, share.elements, all.elements.begin(), std::plus<>());
    share.beginsRemoved = *all.endsRemoved;
    if (share.endsRemoved) all.endsRemoved = share.endsRemoved;
  }
  return all;
}

void showCounts(const Share& count) {
  const auto show = [](std::string line, std::size_t number) {
    appendFixed(line, static_cast<std::int64_t>(number), 20);
    printLine(line);
  };
  printLine("\nFinished Scanning .2dm file");
  show("Number of nodes:          ", count.nodes);
  show("Number of triangles:      ", count.elements[3]);
  show("Number of 4-node quads:   ", count.elements[4]);
  show("Number of 9-node quads:   ", count.elements[9]);
  show("Total number of elements: ", count.elementCount());
  if (count.elements[9] == 0) return;
  printLine("\nDetected High Resolution Output");
  if (count.elements[4] == 0) return;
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
                       " of the .2dm file names node ", strFromInt(std::int64_t{nodes[i]} + 1),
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
  std::vector<Share> shares;
  RemovedParts parts(removedParts);
  const Share count = countLines(*file, shares, parts);
  if (count.elementCount() == 0)
    failRun(joined("ERROR - ", name, " has no elements of 3, 4 or 9 nodes."));

  Table<MESH_NODE_TYPE> nodes(count.nodes);
  Table<MESH_ELEMENT_TYPE> elements(count.elementCount());
  forEachShare(*file, shares, [&](Share& share, const LinePiece& lines) {
    bool isRemoved = share.beginsRemoved;
    const auto read = [&](std::string_view text) {
      int number = 0;
      if (isNode(text)) {
        MESH_NODE_TYPE node;
        if (!readNode(text, first, number, node)) return false;
        nodes.set(number, node);
      } else if (const Card* card = cardOf(text)) {
        MESH_ELEMENT_TYPE element{.removed = isRemoved};
        if (!readElement(text, *card, first.form, number, element)) return false;
        elements.set(number, element);
      } else if (isMeshPart(text)) {
        isRemoved = parts.hold(text);
      }
      return true;
    };
    for (std::int64_t i = 0; i < lines.lineCount() && share.badLine.empty(); ++i)
      if (!read(lines.line(i))) share.badLine = lines.line(i);
  });
  file.close();
  for (const Share& share : shares)
    if (!share.badLine.empty()) endForLine(share.badLine, first.form);

  MESH_2DM_TYPE mesh{.nodes = nodes.take("nodes"),
                     .elements = elements.take("cells"),
                     .highResolution = count.elements[9] > 0,
                     .isFiniteVolume = first.form == Form::finiteVolume,
                     .cellSize = first.cellSize};
  settleNodes(mesh);
  showCounts(count);
  parts.warnOfMissing();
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
