#include "common/files/questions.h"

#include "common/files/claims.h"
#include "common/files/embedding.h"
#include "common/files/paths.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/file.h"

namespace vortan {

namespace {

struct Person {
  virtual ~Person() = default;
  virtual Reply ask(const Question& question, std::string& text) const = 0;
};

struct Nobody : Person {
  Reply ask(const Question& question, std::string&) const override {
    announceLoudly(question.nobody);
    throw RunEnd{1};
  }
};

// Nothing is read, and nothing waits.
struct InScript : Person {
  Reply ask(const Question& question, std::string& text) const override {
    if (question.kind != Question::Kind::pause) return Nobody().ask(question, text);
    print(question.console);
    return Reply::yes;
  }
};

struct AtConsole : Person {
  Reply ask(const Question& question, std::string& text) const override {
    using Kind = Question::Kind;
    print(question.console);
    const bool answered = consoleReadLine(text);
    if (question.kind == Kind::pause) return Reply::yes;
    if (!answered) {
      printLine("\n\nNo answer: the input has ended.");
      return Nobody().ask(question, text);
    }
    const bool isNo =
        question.kind == Kind::yesOrNo && !text.starts_with('Y') && !text.starts_with('y');
    return isNo ? Reply::no : Reply::yes;
  }
};

struct AtMessageBoxes : Person {
  Reply ask(const Question& question, std::string&) const override {
    ENTEX_UNIT_REGISTRY& registry = entexRegistry();
    const std::string& caption = question.caption.empty() ? registry.programName : question.caption;
    const Button pressed = VNMESSAGEBOX(question.box, caption, question.style);
    registry.messageBoxResult = static_cast<int>(pressed);
    const bool isNo = pressed == Button::no && question.style == BoxStyle::yesNoCancel;
    if (isNo) return Reply::no;
    if (pressed != Button::no && pressed != Button::cancel) return Reply::yes;
    do_exit();
    return Reply::end;
  }
};

const Person& whoAnswers() {
  static const Nobody nobody;
  static const InScript inScript;
  static const AtConsole atConsole;
  static const AtMessageBoxes atMessageBoxes;
  if (entexRegistry().messageBoxMode) return atMessageBoxes;
  if (entexRegistry().noConsoleMode) return nobody;
  if (entexRegistry().batch && !consoleHasKeyboard()) return inScript;
  return atConsole;
}

}  // namespace

Reply ask(const Question& question, std::string* text) {
  std::string ignored;
  return whoAnswers().ask(question, text ? *text : ignored);
}

std::string caption() {
  return joined(entexRegistry().programName, " ", entexRegistry().simulationName);
}

Reply askToFreeFile(const std::string& name, const std::string& reason) {
  const bool exists = !findExactFile(name).empty();
  return ask(
      {.kind = Question::Kind::retry,
       .console = joined("Can't open: \n", name, "\n", reason,
                         "\nAnother application or user maybe using it,\n"
                         "   or the file's folder does not exist.\n"
                         "If so, close the file or create file path.\n\nPress Enter to Continue\n"),
       .nobody = joined(exists ? "File is locked by another application and could not be accessed: "
                               : "File or path does not exist or could not be accessed: ",
                        name, " (", reason, ")"),
       .box = "Above file is locked by another application.\n\n"
              "Close the file in the other application and press Retry.",
       .style = BoxStyle::retryCancel,
       .caption = caption()});
}

std::string settleInput(std::string name, const InputRequest& request) {
  while (true) {
    const bool isNamed = !strIsBlank(name);
    const std::string found = isNamed ? findInputLayer(name) : "";
    const bool isReadable = !found.empty() && mayRead(DataName(found).file());
    const std::string reason = isReadable || found.empty() ? "" : systemReason();
    if (isReadable) {
      noteInput(found);
      return found;
    }
    if (!reason.empty())
      printLine(" WARNING - File ", name, " can't be read: ", reason);
    else if (isNamed)
      printLine(" ", strReplaceNoCase(request.warning, "*", name));
    ask({.kind = Question::Kind::text,
         .console = joined(" ", request.question),
         .nobody = isNamed ? joined("ERROR - File ", name,
                                    reason.empty() ? " does not exist." : " can't be read.",
                                    request.advice)
                           : "ERROR - No input file was named."},
        &name);
    name = strTrim(name);
    if (name.empty() && request.blankEnds) failRun();
    if (!name.empty() && !request.extension.empty()) name = withExtension(name, request.extension);
  }
}

void takeInputName(std::string& input, std::string_view argument) {
  if (!input.empty()) entexRegistry().inputsLeftOut.push_back(input);
  input = strTrimRight(argument);
}

void noteInLog(std::string_view line) {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  if (registry.logUnit >= 1 && (registry.echoAll || registry.echoToLog)) {
    fileUnit(registry.logUnit).writeLine(line);
  }
}

void announce(std::string_view line) {
  printLine(line);
  noteInLog(line);
}

void announceLoudly(std::string_view line) {
  announce(line);
  msgEcho(line);
}

}  // namespace vortan
