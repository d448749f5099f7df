// Message boxes. A console has none, so the box is shown as text and a letter presses its button.
#pragma once

#include <string_view>

namespace vortan {

enum class BoxStyle { ok, retryCancel, yesNo, yesNoCancel };
enum class Button { ok = 1, cancel = 2, retry = 4, yes = 6, no = 7 };

// The button that was pressed. When input has ended: cancel, or the only button.
Button VNMESSAGEBOX(std::string_view text, std::string_view caption, BoxStyle style);

}  // namespace vortan
