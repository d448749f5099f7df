#include "common/netcdf/calls.h"

#include <netcdf.h>

#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

NetcdfError::NetcdfError(std::string_view failed, const std::string& why)
    : std::runtime_error(
          joined("ERROR 2720 - With NETCDF call ", failed, "\n    Netcdf error message: ", why)),
      call(failed),
      reason(why) {}

void ncCheckStatus(int status, std::string_view call) {
  if (status != NC_NOERR) throw NetcdfError(call, nc_strerror(status));
}

std::recursive_mutex& ncLock() {
  static std::recursive_mutex lock;
  return lock;
}

void ncSyncChecked(int file) { ncCall("nf90_sync", nc_sync, file); }

void ncPrintLibraryVersion() {
  printLine("Checking netcdf version: ");
  printLine(" ", nc_inq_libvers());
}

}  // namespace vortan
