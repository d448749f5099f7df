/*
 * Finds near places in one array that serves as a tree without pointers. Building it splits the
 * places around a middle entry, by x and y in turn; a query follows the same splits and skips
 * halves that are out of reach. Both must agree on the middle, the first axis and the size at
 * which splitting stops.
 */
#include "common/geometry/place_index.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace vortan {
namespace {

constexpr std::size_t few = 16;  // are looked at one by one

using Axis = double Point::*;

Axis other(Axis axis) { return axis == &Point::x ? &Point::y : &Point::x; }

template <typename Entry>
void sortHalves(std::span<Entry> entries, Axis axis) {
  if (entries.size() <= few) return;
  const std::size_t middle = entries.size() / 2;
  std::ranges::nth_element(entries, entries.begin() + static_cast<std::ptrdiff_t>(middle), {},
                           [axis](const Entry& entry) { return entry.place.*axis; });
  sortHalves(entries.first(middle), other(axis));
  sortHalves(entries.subspan(middle + 1), other(axis));
}

}  // namespace

struct PlaceIndex::Search {
  Point target;
  double reach;
  const Entry* found = nullptr;
  double distance = std::numeric_limits<double>::infinity();

  void consider(const Entry& entry) {
    const double dx = entry.place.x - target.x, dy = entry.place.y - target.y;
    // Written so that a NaN in the target or the reach fails the test.
    if (!(std::abs(dx) < reach && std::abs(dy) < reach)) return;
    const double away = std::hypot(dx, dy);
    if (away > distance || (away == distance && entry.number > found->number)) return;
    found = &entry;
    distance = away;
  }

  void lookIn(std::span<const Entry> entries, Axis axis) {
    if (entries.size() <= few) {
      for (const Entry& entry : entries) consider(entry);
      return;
    }
    const std::size_t middle = entries.size() / 2;
    consider(entries[middle]);
    // The first half has no larger coordinate than the middle entry, the second no smaller. With
    // the target at 10, the middle at 13 and a reach of 2, the second half is skipped.
    const double behind = entries[middle].place.*axis - target.*axis;
    if (behind > -reach) lookIn(entries.first(middle), other(axis));
    if (behind < reach) lookIn(entries.subspan(middle + 1), other(axis));
  }
};

PlaceIndex::PlaceIndex(std::span<const Point> places) {
  entries_.reserve(places.size());
  // NaN would upset the order that nth_element needs. Skipped places still count, so numbers fit
  // the caller's list.
  for (std::size_t i = 0; i < places.size(); ++i)
    if (std::isfinite(places[i].x) && std::isfinite(places[i].y))
      entries_.push_back({places[i], i});
  sortHalves(std::span(entries_), &Point::x);
}

std::optional<std::size_t> PlaceIndex::nearest(Point p, double reach) const {
  Search search{p, reach};
  search.lookIn(entries_, &Point::x);
  return search.found ? std::optional(search.found->number) : std::nullopt;
}

}  // namespace vortan
