// Cuts branches into channels where cross-sections meet them.
#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {
namespace {

struct Piece {
  std::string ending;  // of its ID, behind the branch's name
  std::vector<Point> line{};

  void add(Point p) {  // no vertex stands twice
    if (line.empty() || point_distance(line.back(), p) > 0) line.push_back(p);
  }
};

bool isAtEnd(const Meeting& split, const XS_BRANCH_TYPE& branch) {
  return split.chainage == 0 || split.chainage == static_cast<float>(branch.distance.back());
}

// The pieces are named after the split before them, but the last one after the last split, also
// when that stands at the branch's end.
std::vector<Piece> cut(XS_BRANCH_TYPE& branch) {
  std::vector<Meeting>& splits = branch.splits;
  if (splits.size() <= 2 &&
      std::ranges::all_of(splits, [&](const Meeting& split) { return isAtEnd(split, branch); }))
    return {{"", branch.line}};

  std::ranges::stable_sort(splits, {}, &Meeting::chainage);
  std::vector<Piece> pieces{{"_0"}};
  std::size_t next = 0;  // vertex of the branch
  for (const Meeting& split : splits) {
    const std::string ending =
        joined("_", strFromIntPadded(static_cast<std::int64_t>(split.chainage), 5));
    if (!split.isCrossing && split.branchVertex + 1 == branch.line.size()) {
      pieces.back().ending = ending;
      continue;
    }
    for (; next < split.branchVertex; ++next) pieces.back().add(branch.line[next]);
    pieces.back().add(split.position);
    pieces.push_back({ending, {split.position}});
    if (!split.isCrossing) next = split.branchVertex + 1;
  }
  for (; next < branch.line.size(); ++next) pieces.back().add(branch.line[next]);
  return pieces;
}

std::vector<std::string> partsOfIds(const std::vector<XS_BRANCH_TYPE>& branches,
                                    const std::vector<std::vector<Piece>>& pieces) {
  std::vector<std::string> names;
  std::vector<std::size_t> longest;
  for (std::size_t b = 0; b < branches.size(); ++b) {
    std::size_t ending = 0;
    for (const Piece& piece : pieces[b]) ending = std::max(ending, piece.ending.size());
    names.push_back(branches[b].name);
    longest.push_back(longestId - std::min(longestId, ending));
  }
  return networkIds(names, longest);
}

// Branches may have the same name, and sections may lie closer together than a metre.
void numberEqualIds(std::vector<XS_CHANNEL_TYPE>& channels) {
  std::vector<std::string> ids;
  for (const XS_CHANNEL_TYPE& channel : channels) ids.push_back(channel.attributes.ID);
  strMakeUnique(ids, longestId);
  for (std::size_t i = 0; i < ids.size(); ++i) {
    std::string& id = channels[i].attributes.ID;
    if (id == ids[i]) continue;
    msgWrite(1, joined("WARNING - There is a channel \"", id, "\" already. The ID is now \"",
                       ids[i], "\"."));
    id = ids[i];
  }
}

}  // namespace

std::vector<XS_CHANNEL_TYPE> xs_split_network(RiverLines& lines) {
  printLine("\nAllocating memory for storing 1d_nwk data...\n    Done.");
  printLine("\nAllocating memory for storing 1d_nwk coordinates...\n    Done.");
  printLine("\nSplitting branch data into network...");
  std::vector<std::vector<Piece>> pieces;
  for (XS_BRANCH_TYPE& branch : lines.branches) {
    pieces.push_back(cut(branch));
    std::erase_if(pieces.back(), [](const Piece& piece) { return piece.line.size() < 2; });
  }
  const std::vector<std::string> names = partsOfIds(lines.branches, pieces);

  std::vector<XS_CHANNEL_TYPE> channels;
  for (std::size_t b = 0; b < pieces.size(); ++b) {
    const XS_BRANCH_TYPE& branch = lines.branches[b];
    const auto count = static_cast<float>(pieces[b].size());
    // A positive loss is shared, a negative one holds for each piece.
    const float loss = branch.form_loss > 0 ? branch.form_loss / count : std::abs(branch.form_loss);
    for (Piece& piece : pieces[b])
      channels.push_back({{.ID = names[b] + piece.ending,
                           .Type = branch.channel_type,
                           .UCS = branch.ucs,
                           .n_or_n_F = branch.roughness,
                           .Form_Loss = loss},
                          branch.file_index,
                          std::move(piece.line),
                          branch.step});
  }
  numberEqualIds(channels);
  printLine("    Finished splitting branch data into network.");

  printLine("\nWriting \"X\" connectors.");
  for (const XS_CONNECTOR_TYPE& connector : lines.connectors)
    channels.push_back({{.Type = "X", .UCS = "F"}, connector.file_index, connector.line});
  printLine("    Finished writing connectors");
  return channels;
}

}  // namespace vortan::cellmorph
