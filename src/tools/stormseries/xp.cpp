// The flows of an XP/SWMM interface file as series.
#include <algorithm>
#include <cmath>

#include "common/files/run.h"
#include "host/console.h"
#include "tools/stormseries/interface_file.h"
#include "tools/stormseries/models.h"

namespace vortan::stormseries {

// Checks the whole file before the first series goes into the store. The locations and the flows
// are matched by index, so both must be in the same order.
void readXpInterface(HydrologyFile& file, SERIES_STORE& store) {
  printLine("...Reading XP Interface Hydrographs");
  InterfaceFile results = readInterfaceFile(file.name);
  printLine("...Finished Extracting Data");
  checkLimit(results.locationIds.size(), file.model.seriesLimit);
  const auto isFinite = [](const auto& numbers) {
    return std::ranges::all_of(numbers, [](auto number) { return std::isfinite(number); });
  };
  // A single NaN or infinite number among the times or flows ends the run, as does a file without
  // times.
  if (results.times.empty() || !isFinite(results.times) ||
      !std::ranges::all_of(results.flows, isFinite))
    failRun("ERROR - Reading XP interface file.");
  store.shortcoming = results.shortcoming;
  for (double& time : results.times) time /= 60;  // seconds to minutes
  // All series point to this one list of times, so it is converted to minutes once, before it is
  // shared.
  const auto times = std::make_shared<Times>(std::move(results.times));
  for (std::size_t i = 0; i < results.locationIds.size(); ++i)
    store.series.push_back({results.locationIds[i], times, std::move(results.flows[i]), {}});
}

}  // namespace vortan::stormseries
