// The text of a written table without its first line, which names the program's own path.
#pragma once

#include <string>

#include "support/program.h"

namespace vortan::test {

inline std::string tableOf(const TemporaryFolder& folder, const std::string& name) {
  const std::string text = folder.read(name);
  return text.substr(text.find('\n') + 1);
}

}  // namespace vortan::test
