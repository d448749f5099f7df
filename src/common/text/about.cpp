#include "common/text/about.h"

namespace vortan {

const std::string_view versionText = VORTAN_VERSION;
const std::string_view supportAddress = VORTAN_SUPPORT_ADDRESS;
const std::string_view manualAddress = VORTAN_MESSAGE_BASE_ADDRESS;

}  // namespace vortan
