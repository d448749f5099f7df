// Runs main routines as a program of its own, so that a test sees its console and its status.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "support/program.h"

namespace vortan::test {

// The routine runs in `folder`; `input` is what the user types.
ProgramResult session(const TemporaryFolder& folder, const std::function<void()>& mainRoutine,
                      std::string_view input = {});
// One run after the other. The status is that of the last one.
ProgramResult session(const TemporaryFolder& folder, const std::vector<std::function<void()>>& runs,
                      std::string_view input = {});

}  // namespace vortan::test
