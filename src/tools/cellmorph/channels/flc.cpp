// Regions with form losses, which the channels that begin in them take.
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/polygon.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {

// Adds the form losses of regions to the channels whose first point lies inside them. Each region
// first gathers its channels, then its first attribute is shared among them or repeated for each.
// The result is added to Form_Loss, so overlapping regions and a loss that the channel already has
// sum up.
void xs_read_flc(const std::string& layerName, std::vector<XS_CHANNEL_TYPE>& channels) {
  constexpr float least = 0.0001F;
  printLine("\nOpening FLC file ", layerName);
  FeatureReader regions(layerName, {.noNumber = "ERROR - Reading following line in 1d_FLC file:"});
  printLine("\nLoading FLC polygons from from ", layerName);
  printLine("\nSearching for region objects...\n");
  for (std::int64_t count = 1; regions.next("R"); ++count) {
    printLine("\nRegion ", strFromInt(count), " with ", regions.vertexCount(), " nodes...");
    const float loss = regions.fields().empty() ? 0 : regions.number(0).value_or(0);
    const Polygon polygon{regions.points()};
    std::vector<XS_CHANNEL_TYPE*> inside;
    for (XS_CHANNEL_TYPE& channel : channels)
      if (inside_polygon(channel.line.front(), polygon)) inside.push_back(&channel);
    if (inside.empty()) {
      const Point first = regions.points().front();
      printLine("\nWARNING - No network lines start within region object.");
      printLine("  XY of first polygon vertex is: ", strFromDouble(first.x), ", ",
                strFromDouble(first.y));
    }
    // A missing or blank attribute was read as 0 above, so it ends the run here too, even if no
    // channel starts inside.
    if (std::abs(loss) <= least) failRun("ERROR - No FLC value specified on region.");
    // A positive loss is shared, a negative one holds for each channel.
    const float share = loss > 0 ? loss / static_cast<float>(inside.size()) : -loss;
    for (XS_CHANNEL_TYPE* channel : inside) channel->attributes.Form_Loss += share;
  }
}

}  // namespace vortan::cellmorph
