/*
 * Lists the groups and data variables of a netCDF file that the caller does not know yet, as one
 * text separated by commas. Groups come first, then the variables that are neither axes nor named
 * by the attributes of others; `isKnown` is asked last, for both kinds.
 */
#include "grid/netcdf/contents.h"

#include <netcdf.h>

#include <array>
#include <set>
#include <vector>

#include "common/netcdf/file.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// The variables that others name: "crs: x y" is a projection and its axes.
std::set<std::string> findHelpers(const NetcdfFile& file, std::size_t variables) {
  std::set<std::string> helpers;
  // Variables are numbered from 0 without gaps, so their count is enough to visit them all.
  for (int id = 0; id < static_cast<int>(variables); ++id) {
    for (const char* link : {"bounds", "climatology", "coordinates", "grid_mapping"}) {
      if (!file.hasAttribute(id, link)) continue;
      const std::string names = file.text(id, link);
      for (std::size_t at = 0; (at = names.find_first_not_of(": ", at)) != names.npos;) {
        // The last name has no separator after it, so its end is the end of the text. "crs: x y"
        // gives "crs", "x" and "y".
        const std::size_t end = std::min(names.find_first_of(": ", at), names.size());
        helpers.insert(names.substr(at, end - at));
        at = end;
      }
    }
  }
  return helpers;
}

std::vector<std::string> groupsOf(const NetcdfFile& file) {
  int count = 0;
  // The first call only counts, which gives the size of the array that the second one fills.
  ncCall("nf90_inq_grps", nc_inq_grps, file, &count, nullptr);
  std::vector<int> ids(static_cast<std::size_t>(count));
  ncCall("nf90_inq_grps", nc_inq_grps, file, &count, ids.data());
  std::vector<std::string> names;
  for (const int id : ids) {
    std::array<char, NC_MAX_NAME + 1> name{};
    ncCall("nf90_inq_grpname", nc_inq_grpname, id, name.data());
    names.emplace_back(name.data());
  }
  return names;
}

}  // namespace

std::string ncListContents(const std::string& name,
                           const std::function<bool(const std::string& name)>& isKnown) {
  const NetcdfFile file = NetcdfFile::open(name);
  const std::vector<NetcdfDimension> dimensions = file.dimensions();
  const std::vector<NetcdfVariable> variables = file.variables();
  const std::set<std::string> helpers = findHelpers(file, variables.size());
  std::vector<std::string> names = groupsOf(file);
  for (const NetcdfVariable& variable : variables) {
    const std::vector<int>& along = variable.dimensions;
    // An axis has one dimension of its own name, such as "time" along "time". The size is tested
    // first, as a variable without dimensions has no `along[0]`.
    const bool isAxis =
        along.size() == 1 && dimensions[static_cast<std::size_t>(along[0])].name == variable.name;
    if (!isAxis && !helpers.contains(variable.name)) names.push_back(variable.name);
  }
  std::string list;
  for (const std::string& each : names)
    if (!isKnown(each)) list += joined(list.empty() ? "" : ", ", each);
  return list;
}

}  // namespace vortan
