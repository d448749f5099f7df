// The entries of a folder, read as fast as the system gives them: folders hold 10^5 files and more.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vortan {

// Calls visit(name, isFolder) for each entry, in no order. False when the folder can't be read.
bool forEachEntry(const std::string& folder,
                  const std::function<void(std::string_view name, bool isFolder)>& visit);

}  // namespace vortan
