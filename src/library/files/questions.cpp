/*
 * Asks the user a question or for letters that switch on debug flags, and reads texts from a file
 * unit.
 */
#include "library/files/questions.h"

#include "common/files/questions.h"
#include "common/files/registry.h"
#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {

bool ENTEX_ASK_YES_NO(std::string_view question) {
  const std::string text = joined(question, "? ");
  // Cancel counts as no.
  return ask({Question::Kind::yesOrNo, text, text, text, BoxStyle::yesNoCancel}) == Reply::yes;
}

void ENTEX_READ_FLAGS() {
  std::string answer;
  ask({Question::Kind::text, "Set flags: ", "Set flags: "}, &answer);
  for (const char flag : strLower(answer)) {
    // Other characters are skipped; "c" sets flag 2, and no flag is cleared.
    if (flag >= 'a' && flag <= 'z') {
      entexRegistry().debugFlags[static_cast<std::size_t>(flag - 'a')] = true;
    }
  }
}

bool strReadTextEof(int unit, std::string& text) {
  FileUnit& file = fileUnit(unit);
  std::string_view line;
  FreeValue result = FreeValue::end;
  // A line without a text gives `end`, which moves on to the next line; an error stops the search
  // and counts as none.
  while (result == FreeValue::end && file.readLine(line)) {
    result = FreeFormatReader(line).next(text);
  }
  return result == FreeValue::end || result == FreeValue::error;
}

}  // namespace vortan
