// GDAL, ready for use, and what it has to say.
#pragma once

#include <gdal_priv.h>

#include <string>
#include <string_view>
#include <vector>

#include "common/messages/result.h"

namespace vortan {

// Comes before any other use. GDAL's data lie in share/gdal and share/proj below the folder.
// Without one, those of the program count when it has them; GDAL knows where others are.
RESULT_T gdal_startup(std::string_view folder = {});

// Collects GDAL's messages in this thread while it exists.
class GdalMessages {
 public:
  GdalMessages() : handler_(gdal_error_handler, this) {}
  GdalMessages(const GdalMessages&) = delete;
  GdalMessages& operator=(const GdalMessages&) = delete;

  std::vector<std::string> warnings() const;
  // Throws a GridError when the result isn't good or GDAL has reported an error: the text, and what
  // GDAL said.
  void check(bool isGood, std::string_view text) const;

 private:
  static void CPL_STDCALL gdal_error_handler(CPLErr kind, CPLErrorNum number, const char* message);

  CPLErrorHandlerPusher handler_;
  std::vector<std::string> warnings_;  // their details
  std::string error_;                  // that of the first one
};

}  // namespace vortan
