/*
 * Prepares GDAL and turns its messages into results and exceptions. gdal_startup finds the data
 * folders, clears variables that would point elsewhere and registers the drivers. After that, a
 * GdalMessages placed around some calls gathers what GDAL reports through its error handler, and
 * check throws it together with the caller's own text.
 */
#include "grid/gdal/library.h"

#include <cpl_conv.h>
#include <ogr_srs_api.h>

#include <filesystem>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "grid/formats.h"
#include "host/module.h"

namespace vortan {
namespace {

// Sets both folders or neither: everything is checked first, so a failure leaves GDAL's settings
// as they were.
RESULT_T gdal_set_data_folders(std::string_view folder) {
  const std::string proj = joined(pathWithSeparator(folder), "share/proj");
  const std::string gdal = joined(pathWithSeparator(folder), "share/gdal");
  std::string missing;
  if (!std::filesystem::is_directory(proj))
    missing = joined("ERROR 0351 - ERROR PROJ folder does not exist as expected at:", proj, ".");
  else if (!std::filesystem::exists(proj + "/proj.db"))
    missing = joined("ERROR 0351 - ERROR proj.db not found in the PROJ folder: ", proj, ".");
  // Appended, so that one message names both folders when both are missing.
  if (!std::filesystem::is_directory(gdal))
    missing += joined(missing.empty() ? "" : "\n",
                      "ERROR 0352 - ERROR GDAL folder does not exist as expected at:", gdal, ".");
  if (!missing.empty()) return {false, missing};
  const char* const folders[] = {proj.c_str(), nullptr};
  OSRSetPROJSearchPaths(folders);
  CPLSetConfigOption("GDAL_DATA", gdal.c_str());
  return {};
}

}  // namespace

RESULT_T gdal_startup(std::string_view folder) {
  const std::string own = pathFolder(programPath());
  if (!folder.empty()) {
    // A folder that the caller names must be complete, or startup ends before any driver is
    // registered. The program's own is just tried, and its result is ignored.
    if (RESULT_T result = gdal_set_data_folders(folder); !result.success) return result;
  } else if (!own.empty()) {
    gdal_set_data_folders(own);
  }
  // In seconds; keeps a silent server from holding up the run for good.
  CPLSetConfigOption("GDAL_HTTP_TIMEOUT", "120");
  // Other programs set them for all, and GDAL knows no system with data of another version.
  for (const char* variable : {"PROJ_LIB", "PROJ_DATA"}) removeVariable(variable);
  GDALAllRegister();
  return {};
}

// GDAL calls a plain function, so the object comes back through the handler's user data. That
// pointer is why a GdalMessages can't be copied.
void GdalMessages::gdal_error_handler(CPLErr kind, CPLErrorNum number, const char* message) {
  auto& messages = *static_cast<GdalMessages*>(CPLGetErrorHandlerUserData());
  const std::string details = joined(strFromInt(number), ": ", message);
  if (kind == CE_Warning) messages.warnings_.push_back(joined("\n    GDAL Warning #", details));
  // The first error is kept, since later ones often just follow from it.
  if (kind >= CE_Failure && messages.error_.empty())
    messages.error_ = joined("\n    GDAL Error #", details);
}

std::vector<std::string> GdalMessages::warnings() const {
  std::vector<std::string> texts;
  for (const std::string& details : warnings_)
    texts.push_back(joined("WARNING 0353 - Warning from GDAL library", details));
  return texts;
}

void GdalMessages::check(bool isGood, std::string_view text) const {
  // A reported error counts even when the call itself seemed to succeed.
  if (isGood && error_.empty()) return;
  std::string message = joined(text, error_);
  for (const std::string& warning : warnings_) message += warning;  // often the cause
  throw GridError(message);
}

}  // namespace vortan
