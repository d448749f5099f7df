// Who answers a question: a person at the console, a person at message boxes, or nobody.
//
// The routines that ask hold one flow; the settings of the run decide who is there. With "-b" and
// an input that is no terminal nobody is: a script may keep a list there that it works through.
#pragma once

#include <string>
#include <string_view>

#include "host/message_box.h"

namespace vortan {

struct Question {
  enum class Kind {
    pause,    // waits for Enter; the end of input counts as Enter
    retry,    // Enter tries again
    yesOrNo,  // a letter
    text,     // a line
  };
  Kind kind;
  std::string console;  // shown before the console waits
  std::string nobody;   // the reason that ends the run when nobody can answer
  std::string box = {};
  BoxStyle style = BoxStyle::ok;
  std::string caption = {};  // the program's name when empty
};

enum class Reply {
  yes,  // go on, try again
  no,
  end,  // the person wanted to end the run, but an embedding program keeps it alive
};

// Ends the run with status 1 when an answer is needed and nobody gives one. `text` takes the line
// that was typed.
Reply ask(const Question& question, std::string* text = nullptr);
// The program and the simulation, over a message box.
std::string caption();
// An output can't be opened or replaced: the user may close it elsewhere and have it tried again.
Reply askToFreeFile(const std::string& name, const std::string& reason);

// How a program asks for an input that isn't there.
struct InputRequest {
  std::string_view question = "Please enter the name of the input file -> ";
  std::string_view extension{};  // typed names get it where it is missing
  std::string_view warning = "WARNING - Can''t find file *, try again";  // "*" is the name
  bool blankEnds = false;     // the run; otherwise a blank answer is asked for again
  std::string_view advice{};  // behind the ERROR when nobody answers
};
// An input as it is called on the disk, with its layer as it was typed; while there is none, what
// the user types. Call it after the options are read, before anything is named after the input, and
// go by the answer: its format may be another one.
std::string settleInput(std::string name, const InputRequest& request = {});
// From a command line with several names, the run takes the last one. It names the others at its
// end and gives status 1.
void takeInputName(std::string& input, std::string_view argument);

// A line on the console and, when there is one, in the log.
void announce(std::string_view line);
// The same, and on standard error: the last words of a run that nobody watches.
void announceLoudly(std::string_view line);
void noteInLog(std::string_view line);

}  // namespace vortan
