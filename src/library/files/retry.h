// Waiting for copies of tables and for XMDF results that another program holds for a while.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// Waits until no other program has a copy of a table open (table_cache.h); goes on when the retries
// are used up.
void wait_for_xf_file(const std::string& name);

// XMDF result files. `text` names the operation in the messages.
//
// Reports a failed operation and waits before the caller tries again; ends the run when the retries
// are used up. Reset the counter after a success.
void xmdfErrorRetry(int errorCode, std::string_view text);
void xmdfRetryCounterReset();
// Waits until no other program has the file open; goes on when the retries are used up.
void xmdfWaitForAccess(const std::string& name);
// Waits until this program has closed the file and it can be written; ends the run when the file
// disappears or the retries are used up.
void xmdfWaitForWrite(const std::string& name, std::string_view text);

}  // namespace vortan
