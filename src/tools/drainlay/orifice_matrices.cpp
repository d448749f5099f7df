// Bottom orifices have no counterpart among the model's channels. Each becomes a matrix channel:
// one table of flows and one of areas for pairs of water levels above its crest.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/drainlay/outputs.h"
#include "tools/drainlay/shapes.h"

namespace vortan::drainlay {
namespace {

struct Level {
  double value;
  std::string text;
};

struct Opening {
  double area, perimeter;
};

Opening openingOf(const SWMM_XSECTION_TYPE& section) {
  const double height = section.geom1, width = section.geom2;
  if (section.shape->isRound())
    return {std::numbers::pi * height * height / 4, std::numbers::pi * height};
  return {width * height, (width + height) * 2};
}

// The flow of a weir along the opening's edge until the one through the opening is smaller.
class OrificeFlow {
 public:
  OrificeFlow(const SWMM_ORIFICE_TYPE& orifice, Opening opening, bool isMetric)
      : isGated_(orifice.gated),
        weirFactor_(opening.perimeter * (isMetric ? 1.84 : 3.33)),
        orificeFactor_(orifice.cd * opening.area * std::sqrt(isMetric ? 19.62 : 64.34)),
        transition_(orificeFactor_ / weirFactor_) {}

  // The head at which both are equal.
  double transition() const { return transition_; }

  // Positive when the column's level is the higher one. A gate lets nothing back.
  double between(double row, double column) const {
    if (column >= row) return under(column, row);
    return isGated_ ? 0 : -under(row, column);
  }

 private:
  double under(double head, double tail) const {
    if (head == tail) return 0;
    if (head >= transition_) return orificeFactor_ * std::sqrt(head - std::max(tail, 0.0));
    const double submerged = tail > 0 ? std::pow(1 - std::pow(tail / head, 1.5), 0.385) : 1;
    return weirFactor_ * std::pow(head, 1.5) * submerged;
  }

  bool isGated_;
  double weirFactor_, orificeFactor_, transition_;
};

// The usual levels and, between them, those at which the flow changes its character. One that looks
// like its neighbour is left out.
std::vector<Level> levelsWith(std::initializer_list<double> changes) {
  std::vector<Level> levels;
  const auto add = [&](double value) {
    std::string text;
    appendFixed(text, value, 5, 2);
    const bool isThere = std::ranges::find(levels, text, &Level::text) != levels.end();
    if (!isThere) levels.push_back({value, text});
  };
  for (int tenths = 0; tenths < 10; ++tenths) add(tenths / 10.0);
  for (int whole = 1; whole < 10; ++whole) add(whole);
  for (const double change : changes)
    if (change > 0 && change < 9) add(change);
  std::ranges::sort(levels, {}, &Level::value);
  return levels;
}

// A row for each level with value(row's level, column's level) in each column.
template <typename Value>
void writeMatrix(const SectionTable& table, std::string heading, std::string_view corner,
                 const std::vector<Level>& levels, int decimals, const Value& value) {
  heading.append("\n").append(corner);
  for (const Level& column : levels) heading.append(",").append(column.text);
  writeSectionTable(table.file, heading, levels.size(), [&](std::string& text, std::size_t row) {
    text += levels[row].text;
    for (const Level& column : levels)
      appendFixed(text += ',', value(levels[row].value, column.value), 10, decimals);
  });
}

void writeMatrices(const SwmmModel& model, const SWMM_ORIFICE_TYPE& orifice) {
  const std::optional<float> downstream = model.invertOf(orifice.node2);
  if (!downstream)
    failRun(joined("ERROR - Unable to find Downstream Junction data for Orifice: ", orifice.name));
  const Opening opening = openingOf(*model.xsections.find(orifice.name));
  const int decimals = opening.area < 1 ? 4 : 2;  // two show too little of a small one's flows
  const OrificeFlow flow(orifice, opening, model.isMetric);
  const double crestDrop = *model.levelAt(orifice.node1, orifice.offset) - *downstream;
  const std::vector<Level> levels = levelsWith({flow.transition(), crestDrop});
  writeMatrix(orifice.flows, orifice.heading("Flow"), "1", levels, decimals,
              [&](double row, double column) { return flow.between(row, column); });
  writeMatrix(orifice.areas, orifice.heading("Area"), "", levels, decimals,
              [&](double, double) { return opening.area; });
}

}  // namespace

void writeOrificeMatrices(const Conversion& conversion) {
  const SwmmModel& model = conversion.model;
  const auto count = std::ranges::count_if(model.orifices, &SWMM_ORIFICE_TYPE::hasMatrices);
  if (count == 0) return;
  printLine("\nOutputting bottom ORIFICE data... found ", strFromInt(count),
            " bottom ORIFICES(s).");
  conversion.makeFolder("matrix_flow",
                        "ERROR 0005 - Could not make the output folder: matrix_flow.");
  for (const SWMM_ORIFICE_TYPE& orifice : model.orifices)
    if (orifice.hasMatrices()) writeMatrices(model, orifice);
}

}  // namespace vortan::drainlay
