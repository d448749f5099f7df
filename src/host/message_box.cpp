#include "host/message_box.h"

#include <cctype>
#include <string>

#include "host/console.h"

namespace vortan {

namespace {

constexpr struct {
  std::string_view prompt;
  std::string_view letters;
  Button buttons[3];
} boxes[] = {
    {"Press Enter for OK: ", "", {Button::ok}},
    {"(R)etry or (C)ancel: ", "rc", {Button::retry, Button::cancel}},
    {"(Y)es or (N)o: ", "yn", {Button::yes, Button::no}},
    {"(Y)es, (N)o or (C)ancel: ", "ync", {Button::yes, Button::no, Button::cancel}},
};

}  // namespace

Button VNMESSAGEBOX(std::string_view text, std::string_view caption, BoxStyle style) {
  const auto& box = boxes[static_cast<int>(style)];
  printLine("\n", caption, "\n", text);
  std::string answer;
  for (;;) {
    print(box.prompt);
    const bool answered = consoleReadLine(answer);
    if (style == BoxStyle::ok) return Button::ok;
    if (!answered) return Button::cancel;
    const auto letter = static_cast<unsigned char>(answer.empty() ? ' ' : answer.front());
    const std::size_t pressed = box.letters.find(static_cast<char>(std::tolower(letter)));
    if (pressed != std::string_view::npos) return box.buttons[pressed];
  }
}

}  // namespace vortan
