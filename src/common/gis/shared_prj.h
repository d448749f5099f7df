// All files of one name lie where its .prj file says: "site.shp", "site.bil", "site.asc". An output
// that lies elsewhere leaves the file as it is.
#pragma once

#include <functional>
#include <string>

namespace vortan {

// Whether both texts are the same system.
using SameSystem = std::function<bool(const std::string& a, const std::string& b)>;

// For a KeepRule: why an output with this projection can't have the name of a grid that the run
// reads. "" when it can.
std::string whyInputLiesElsewhere(const std::string& output, const std::string& projection,
                                  const SameSystem& isSame);
// True when the file must stay: the output has no projection, which the user may have given there,
// or the file is that of others, too. A WARNING says when the output may lie elsewhere.
bool mustLeavePrj(const std::string& output, const std::string& projection,
                  const SameSystem& isSame = std::equal_to<std::string>());

std::string prjNameFor(const std::string& file);
std::string readPrjOf(const std::string& file);  // "" when there is none

}  // namespace vortan
