// Cuts branches into channels where cross-sections meet them.
#include <algorithm>
#include <cmath>

#include "common/geometry/measures.h"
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

}  // namespace

std::vector<XS_CHANNEL_TYPE> xs_split_network(RiverLines& lines) {
  printLine("\nAllocating memory for storing 1d_nwk data...\n    Done.");
  printLine("\nAllocating memory for storing 1d_nwk coordinates...\n    Done.");
  printLine("\nSplitting branch data into network...");
  std::vector<XS_CHANNEL_TYPE> channels;
  std::vector<std::string> branches;
  std::vector<ChannelName> names;
  for (XS_BRANCH_TYPE& branch : lines.branches) {
    std::vector<Piece> pieces = cut(branch);
    std::erase_if(pieces, [](const Piece& piece) { return piece.line.size() < 2; });
    const auto count = static_cast<float>(pieces.size());
    // A positive loss is shared, a negative one holds for each piece.
    const float loss = branch.form_loss > 0 ? branch.form_loss / count : std::abs(branch.form_loss);
    for (Piece& piece : pieces) {
      names.push_back({branches.size(), std::move(piece.ending)});
      channels.push_back({{.Type = branch.channel_type,
                           .UCS = branch.ucs,
                           .n_or_n_F = branch.roughness,
                           .Form_Loss = loss},
                          branch.file_index,
                          std::move(piece.line),
                          branch.step});
    }
    branches.push_back(branch.name);
  }
  std::vector<std::string> ids = channelIds(branches, names);
  for (std::size_t i = 0; i < ids.size(); ++i) channels[i].attributes.ID = std::move(ids[i]);
  printLine("    Finished splitting branch data into network.");

  printLine("\nWriting \"X\" connectors.");
  for (const XS_CONNECTOR_TYPE& connector : lines.connectors)
    channels.push_back({{.Type = "X", .UCS = "F"}, connector.file_index, connector.line});
  printLine("    Finished writing connectors");
  return channels;
}

}  // namespace vortan::cellmorph
