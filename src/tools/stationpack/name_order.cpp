#include "tools/stationpack/name_order.h"

#include <algorithm>
#include <numeric>

#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::stationpack {
namespace {

constexpr std::size_t digitsOfNumbers = 20;

std::string keyOf(const std::string& name) {
  if (!strIsDigits(name)) return strUpper(strTrim(strRemoveTabs(name)));
  std::string digits(strTrim(name));
  digits.erase(0, digits.find_first_not_of('0'));
  return std::string(digitsOfNumbers - std::min(digitsOfNumbers, digits.size()), '0') + digits;
}

// Each pass takes a name one place forward as long as a greater one stands before it. So a name is
// moved in as many passes as it has greater ones before it, which a tree of counts tells.
void showSwapsOfPasses(const std::vector<std::size_t>& order) {
  const std::size_t count = order.size();
  std::vector<std::size_t> rank(count), tree(count + 1), movedIn(count + 1);
  for (std::size_t i = 0; i < count; ++i) rank[order[i]] = i;
  for (std::size_t i = 0; i < count; ++i) {
    std::size_t smaller = 0;
    for (std::size_t at = rank[i]; at > 0; at &= at - 1) smaller += tree[at];
    for (std::size_t at = rank[i] + 1; at <= count; at += at & ~(at - 1)) ++tree[at];
    ++movedIn[i - smaller];
  }
  std::size_t swaps = count - (count > 0 ? movedIn[0] : 0);
  for (std::size_t pass = 1; swaps > 0; swaps -= movedIn[pass++])
    print(" ", strFromInt(static_cast<std::int64_t>(swaps)));
}

}  // namespace

std::vector<std::size_t> sort_names_alphanumeric(const std::vector<std::string>& names) {
  print("\nAlphanumerically ordering text data...");
  std::vector<std::string> keys;
  for (const std::string& name : names) keys.push_back(keyOf(name));
  std::vector<std::size_t> order(names.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](std::size_t i) -> const std::string& { return keys[i]; });
  showSwapsOfPasses(order);
  printLine("\n...done");
  return order;
}

}  // namespace vortan::stationpack
