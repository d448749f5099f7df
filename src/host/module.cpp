#include "host/module.h"

#include <dlfcn.h>
#include <stdlib.h>

namespace vortan {

const void* findInModule(const char* module, const char* name, std::string& reason) {
  void* const handle = dlopen(module, RTLD_NOW | RTLD_LOCAL);
  const void* const found = handle ? dlsym(handle, name) : nullptr;
  if (!found) reason = dlerror();
  return found;
}

void removeVariable(const char* name) { unsetenv(name); }

}  // namespace vortan
