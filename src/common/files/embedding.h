// For programs that embed this library and go on when a run of it ends. They catch RunEnd (run.h).
#pragma once

#include <cstdint>

namespace vortan {

// Ends the run with the stored status, 1 unless it was changed.
[[noreturn]] void ENTEX_EXITS();
// Does the same until the exit flag is installed: then it only raises the flag and returns.
void do_exit();
void ENTEX_EXIT_WITH_CODE(int status);
void ENTEX_INSTALL_EXIT_FLAG();
bool exitRequested();

// The program's own variable that receives -66871011 when the run fails.
void ENTEX_SET_HOST_STATUS_POINTER(std::int64_t* status);
void ENTEX_SET_HOST_STATUS(std::int64_t value);
void ENTEX_PRINT_HOST_STATUS();

}  // namespace vortan
