#include "tools/stormseries/models.h"

#include <limits>

#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan::stormseries {

namespace {

// Most models write the steps of their simulation, however roughly their times are printed.
constexpr double noLimit = std::numeric_limits<double>::infinity();
// Hours with two decimals, for the point and for the step.
constexpr double printedHours = 0.6;
constexpr double exactTimes = 0.001;

constexpr Model models[] = {
    {InputModel::wbnm, readWbnmStorm, findWbnmStorms, Peaks::fromSummary, noLimit,
     "WBNM time-series", "WBNM maximum/minimum records"},
    {InputModel::rafts, readRaftsStorm, findRaftsStorms, Peaks::fromSeries, noLimit,
     "RAFTS time-series", "RAFTS maximum/minimum records"},
    {InputModel::rorb, readRorb, nullptr, Peaks::fromSeries, noLimit, "RORB time-series",
     "RORB maximum/minimum records"},
    {InputModel::urbs, readUrbs, nullptr, Peaks::fromSeries, noLimit, "URBS time-series",
     "URBS maximum/minimum records"},
    {InputModel::xp, readXpInterface, nullptr, Peaks::fromSeries, exactTimes,
     "XP Interface time-series", "XP Interface maximum/minimum records"},
    {InputModel::kavel, readKavel, nullptr, Peaks::fromSeries, printedHours, "",
     "KAVEL FF time-series"},
    {InputModel::rows, readRows, nullptr, Peaks::none, noLimit, "", ""},
};

}  // namespace

const Model& modelOf(InputModel id) { return models[static_cast<std::size_t>(id)]; }

void checkLimit(std::size_t found, std::string_view what) {
  constexpr std::size_t limit = 10000;
  if (found > limit && !what.empty())
    failRun(joined("ERROR - Exceeded maximum number of 10000 ", what, " allowed."));
}

}  // namespace vortan::stormseries
