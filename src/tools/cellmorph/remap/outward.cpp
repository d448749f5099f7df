// Water that runs outward over the ground.
#include <algorithm>
#include <array>
#include <limits>
#include <utility>

#include "host/threads.h"
#include "tools/cellmorph/remap/remap.h"

namespace vortan::cellmorph {
namespace {

// Cells in the order in which a step passes them.
struct Queue {
  std::vector<std::int64_t> cells{};
  std::size_t next = 0;

  std::int64_t head() const {
    return next < cells.size() ? cells[next] : std::numeric_limits<std::int64_t>::max();
  }
};

// Only cells that have got a wet neighbour since they were passed are looked at.
class Front {
 public:
  Front(WetGround& ground, std::int64_t columns) : ground_(ground), columns_(columns) {
    constexpr std::int64_t block = 1 << 20;  // of cells: threads that take turns often only wait
    using Cells = std::vector<std::int64_t>;
    inOrder((cellCount() + block - 1) / block, [] { return Cells(); },
            [&](Cells& cells, std::int64_t number) {
              cells.clear();
              const std::int64_t end = std::min((number + 1) * block, cellCount());
              for (std::int64_t cell = number * block; cell < end; ++cell)
                if (canBecomeWet(cell) && hasWetNeighbour(cell)) cells.push_back(cell);
            },
            [&](const Cells& cells, std::int64_t) {
              west_.cells.insert(west_.cells.end(), cells.begin(), cells.end());
            });
  }

  // How many cells have become wet.
  std::int64_t step() {
    std::array<Queue, 3> queues{std::exchange(west_, {}), std::exchange(south_, {}), {}};
    Queue& north = queues[2];
    std::int64_t count = 0;
    for (;;) {
      Queue& first = *std::ranges::min_element(queues, {}, &Queue::head);
      if (first.next == first.cells.size()) return count;
      std::int64_t cell = first.cells[first.next++];
      // Nothing that waits comes before the cell to the east.
      const std::int64_t end = (cell / columns_ + 1) * columns_;
      for (const std::int64_t begin = end - columns_; cell < end && canBecomeWet(cell); ++cell) {
        ground_.isWet[index(cell)] = true;
        ++count;
        if (cell > begin && canBecomeWet(cell - 1)) west_.cells.push_back(cell - 1);
        if (begin > 0 && canBecomeWet(cell - columns_)) south_.cells.push_back(cell - columns_);
        if (end < cellCount() && canBecomeWet(cell + columns_))
          north.cells.push_back(cell + columns_);
      }
    }
  }

 private:
  static std::size_t index(std::int64_t cell) { return static_cast<std::size_t>(cell); }
  std::int64_t cellCount() const { return std::ssize(ground_.isWet); }

  bool canBecomeWet(std::int64_t cell) const {
    return !ground_.isWet[index(cell)] && hasValue(ground_.levels[index(cell)]);
  }
  bool hasWetNeighbour(std::int64_t cell) const {
    const std::int64_t column = cell % columns_;
    return (column > 0 && ground_.isWet[index(cell - 1)]) ||
           (column + 1 < columns_ && ground_.isWet[index(cell + 1)]) ||
           (cell >= columns_ && ground_.isWet[index(cell - columns_)]) ||
           (cell + columns_ < cellCount() && ground_.isWet[index(cell + columns_)]);
  }

  WetGround& ground_;
  std::int64_t columns_;
  Queue west_, south_;  // for the next step: neighbours that this one has passed already
};

}  // namespace

void runOutward(WetGround& ground, std::int64_t columns, std::int64_t most,
                const std::function<void(std::int64_t, std::int64_t)>& afterStep) {
  Front front(ground, columns);
  std::int64_t count = 1;
  for (std::int64_t step = 1; step <= most && count > 0; ++step) {
    count = front.step();
    afterStep(step, count);
  }
}

}  // namespace vortan::cellmorph
