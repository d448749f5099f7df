// The terminal window and the user's folders, for programs that care about them.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

// Lets go of the console: what is written from then on goes nowhere, and input has ended.
void VNFREECONSOLE();
// Both return true when there is no terminal to obey. Positions and sizes are in characters.
bool VNSETCONSOLETITLE(std::string_view title);
bool VNSETCONSOLEWINDOW(int top, int left, int bottom, int right);

// The suite's folder for data that all users share, below $PROGRAMDATA. False, with a WARNING, when
// that isn't set.
bool VNDATAFOLDER(std::string& folder);
// The folder in it for this user's logs; "Do not use" when there is none. Neither is created.
bool VNUSERLOGFOLDER(std::string& folder);

}  // namespace vortan
