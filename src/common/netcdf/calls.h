// Calls of the netCDF library. It can't be used by two threads at once, so each call goes through
// ncCall, which also tests its status:
//
//   int x = 0;
//   ncCall("nf90_def_dim(x)", nc_def_dim, file, "x", columns, &x);
#pragma once

#include <mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

namespace vortan {

// Its text is the whole message: unless it is caught, the run ends with it.
struct NetcdfError : std::runtime_error {
  NetcdfError(std::string_view call, const std::string& why);
  std::string call, reason;
};

// A NetcdfError when the status isn't 0. The name says which call it was and what it was about.
void ncCheckStatus(int status, std::string_view call);

std::recursive_mutex& ncLock();

template <typename Function, typename... Arguments>
void ncCall(std::string_view name, Function function, Arguments&&... arguments) {
  const std::scoped_lock lock(ncLock());
  ncCheckStatus(function(std::forward<Arguments>(arguments)...), name);
}

void ncSyncChecked(int file);  // what was written so far can be read
void ncPrintLibraryVersion();

}  // namespace vortan
