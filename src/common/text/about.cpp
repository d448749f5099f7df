#include "common/text/about.h"

namespace vortan {

const std::string_view versionText = VORTAN_VERSION;
const std::string_view supportAddress = VORTAN_SUPPORT_ADDRESS;

}  // namespace vortan
