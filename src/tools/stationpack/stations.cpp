/*
 * Merges the location names of all kinds into one sorted list of stations, and rearranges the
 * values of each kind to fit it. The constructor fixes the place of every station;
 * valuesOfStations() then uses find() to learn which location feeds which station.
 */
#include "tools/stationpack/stations.h"

#include <algorithm>

#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/stationpack/name_order.h"

namespace vortan::stationpack {
namespace {

constexpr std::size_t none = static_cast<std::size_t>(-1);

}  // namespace

Stations::Stations(const std::vector<Names>& locations) {
  // Keeps the first spelling of each name. The 0 only holds the place in the map until the order
  // is known.
  Names found;
  for (const Names& names : locations)
    for (const std::string& name : names)
      if (places_.emplace(strKeyNoCase(name), 0).second) found.push_back(name);
  printLine("\nFound a total of ", strFromInt(std::ssize(found)), " unique station names.");
  // The sort gives indexes into `found`, not names; the map gets the final places in the same
  // pass.
  for (const std::size_t place : sort_names_alphanumeric(found)) {
    places_[strKeyNoCase(found[place])] = names_.size();
    names_.push_back(found[place]);
  }
}

// at() throws for a name that the constructor wasn't given.
std::size_t Stations::find(const std::string& name) const { return places_.at(strKeyNoCase(name)); }

UnsetVector<float> valuesOfStations(const Stations& stations, const Names& locations,
                                    const UnsetVector<float>& values, std::string_view word) {
  const std::size_t stationCount = stations.names().size();
  std::vector<std::size_t> locationOf(stationCount, none);
  for (std::size_t i = 0; i < locations.size(); ++i) {
    std::size_t& location = locationOf[stations.find(locations[i])];
    if (location != none)
      msgWrite(1, joined("WARNING - Several ", word, " locations have the name \"", locations[i],
                         "\": the last one counts."));
    location = i;
  }
  // Needs at least one location. With 2 locations and 3 times, location 1 starts at values[3]; if
  // it feeds station 1 of 2, that value goes to turned[1].
  const std::size_t times = values.size() / locations.size();
  UnsetVector<float> turned(times * stationCount);
  // In blocks of stations, so that their values stay at hand for the next times.
  constexpr std::size_t blockSize = 64;
  forRanges(static_cast<std::int64_t>(times), [&](std::int64_t from, std::int64_t to) {
    for (std::size_t first = 0; first < stationCount; first += blockSize)
      for (auto t = static_cast<std::size_t>(from); t < static_cast<std::size_t>(to); ++t)
        for (std::size_t s = first; s < std::min(first + blockSize, stationCount); ++s)
          turned[t * stationCount + s] =
              locationOf[s] == none ? missing : values[locationOf[s] * times + t];
  });
  return turned;
}

}  // namespace vortan::stationpack
