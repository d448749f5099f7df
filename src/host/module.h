// Modules: parts of a program that are loaded when a run needs them.
#pragma once

#include <string>

namespace vortan {

// The address of what a module offers under that name. nullptr, with the reason, when it can't be
// loaded. The build says where modules lie; they use the program's own functions.
const void* findInModule(const char* module, const char* name, std::string& reason);

// Its libraries read variables of the environment. For this run, this one was never set.
void removeVariable(const char* name);

}  // namespace vortan
