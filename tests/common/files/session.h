// Runs a main routine as a program of its own, so that a test sees its console and its status.
#pragma once

#include <functional>
#include <string_view>

#include "support/program.h"

namespace vortan::test {

// The routine runs in `folder`; `input` is what the user types.
ProgramResult session(const TemporaryFolder& folder, const std::function<void()>& mainRoutine,
                      std::string_view input = {});

}  // namespace vortan::test
