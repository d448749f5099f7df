#include "common/files/open.h"

#include <filesystem>

#include "common/files/claims.h"
#include "common/files/copy_tree.h"
#include "common/files/embedding.h"
#include "common/files/paths.h"
#include "common/files/questions.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

namespace {

using Access = FileUnit::Access;

struct Mode {
  std::string_view code;
  Access access;
  bool mustExist = false;
};
constexpr Mode modes[] = {
    {"I ", Access::read},       {"UI", Access::read},       {"BI", Access::read},
    {"BE", Access::read},       {"DI", Access::read},       {"DE", Access::read},
    {"SI", Access::read},       {"O ", Access::replace},    {"F ", Access::replace},
    {"UO", Access::replace},    {"BO", Access::replace},    {"BN", Access::replace},
    {"SO", Access::replace},    {"LL", Access::replace},    {"A ", Access::append},
    {"AB", Access::append},     {"S ", Access::sequential}, {"SB", Access::sequential},
    {"SE", Access::sequential}, {"IO", Access::sequential}, {"DX", Access::update, true},
};

const Mode* findMode(std::string_view code) {
  for (const Mode& mode : modes) {
    if (strTrimRight(mode.code) == strTrimRight(code)) return &mode;
  }
  return nullptr;
}

using Kind = Question::Kind;

// What became of one attempt. The last happens only inside an embedding program that keeps the run
// alive when the user wants to end it.
enum class Outcome { open, again, givenUp };

Outcome afterwards(Reply reply) { return reply == Reply::end ? Outcome::givenUp : Outcome::again; }

void echo(std::string_view text) {
  if (entexRegistry().echoAll || entexRegistry().echoToConsole) print(text);
}

void showSuccess(int unit) {
  std::string text = "OK.  File Unit:";
  appendFixed(text, unit, 4);
  echo(text + "\n");
  noteInLog(text);
}

void prepareName(std::string& name, Access access) {
  name = pathCollapseDoubledSeparators(strTrimRight(name));
  const std::string extension = pathExtension(name);
  if (extension == ".log") return;
  const bool usesInputDrive = access == Access::read || extension.starts_with(".xf");
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  pathSetDrive(name, usesInputDrive ? registry.inputDrive : registry.outputDrive);
}

Outcome askForName(std::string& name, std::string_view label) {
  const std::string prompt =
      label.empty() ? "\nCheck file exists and press enter or enter another file name: "
                    : joined("What is the ", label, " file name? ");
  std::string answer;
  const Reply reply = ask(
      {.kind = Kind::text,
       .console = prompt,
       .nobody = joined("File or path does not exist or could not be accessed: ", name),
       .box = joined(entexRegistry().programName, " FILE and/or path\n", name, "\ndoes not exist."),
       .style = BoxStyle::retryCancel,
       .caption = caption()},
      &answer);
  if (!strIsBlank(answer)) {
    name = strTrim(answer);
  } else if (!entexRegistry().messageBoxMode) {
    printLine("\nNo file name entered.  Trying file again...");
  }
  return afterwards(reply);
}

constexpr std::string_view noSuchPlace =
    "This is a place on a Windows drive or server, which this system doesn't have.";

// ---- Input

// The file as it is called on the disk; "" when there is none.
std::string findNamedInput(const std::string& name) {
  std::string found = findExactFile(name);
  if (!found.empty() || !entexRegistry().checkInputCase) return found;
  printLine();
  announce(joined("Searching for case-insensitive match: ", name));
  const int count = VNFINDFILENOCASE(name, found);
  if (count == 1) return findInputFile(name);  // says so
  if (count < 0)
    failRun("ERROR 0124 - Issue encountered looking for case insensitive file matches.");
  if (count > 1)
    failRun(joined("ERROR 0126 - For file ", name, " there are ", strFromInt(count),
                   " case insensitive matches."));
  announce("   None found.");
  return {};
}

// The start of the first line, in whole characters.
std::string firstText(FileUnit& file) {
  std::string text(4096, '\0');
  text.resize(file.read(text.data(), text.size()));
  const std::size_t lineEnd = text.find('\n');
  if (lineEnd == text.npos && text.size() == 4096)
    while (strHasNonAscii({&text.back(), 1})) text.pop_back();
  return text.substr(0, lineEnd);
}

void settleEncoding(FileUnit& file) {
  const std::string extension = pathExtension(file.name());
  if (file.decodeUtf16()) {
    if (extension != ".12da" && extension != ".4da")  // 12d writes them so
      msgWrite(
          1,
          "WARNING 0629 - File contains non ANSI characters.  Ensure that file is saved in ANSI "
          "encoding not some version of UTF.");
  } else if (extension != ".mid" && !isUtf8(firstText(file))) {  // its .mif names a charset
    msgWrite(1,
             "WARNING 0629 - File contains characters that are not UTF-8.  They are taken for "
             "ANSI (Latin-1).");
  }
  file.rewind();
}

Outcome openInput(FileUnit& file, int unit, std::string& name, const Mode& mode,
                  std::string_view label) {
  const std::string found = findNamedInput(name);
  if (!found.empty() && file.open(found, Access::read)) {
    name = found;
    noteInput({found, ""});
    showSuccess(unit);
    if (mode.code == "I ") settleEncoding(file);
    if (entexRegistry().copyInputs) copyInputFile(found);
    return Outcome::open;
  }
  printLine();
  announce(joined("ERROR 0008 - \"", name, "\" cannot be found or opened."));
  if (!found.empty()) announce(joined("             ", file.error(), "."));
  if (pathIsOnWindows(name)) announce(joined("             ", noSuchPlace));
  if (strHasNonAscii(name)) {
    printLine();
    announce(
        "If there are special characters in the file path, please ensure you are using UTF-8 "
        "encoding.");
  }
  return askForName(name, label);
}

// ---- Output

Outcome askToCloseOther(int other, std::string& name, std::string_view label) {
  const Reply reply = ask(
      {.kind = Kind::yesOrNo,
       .console = joined("\n", name, " is already open, close it? "),
       .nobody = joined("File is already open and could not be accessed: ", name),
       .box = joined(entexRegistry().programName, " file\n", name, "\nis already open.  Close it?"),
       .style = BoxStyle::yesNo,
       .caption = caption()});
  if (reply == Reply::no) return askForName(name, label);
  if (reply == Reply::yes) ENTEX_CLOSE_UNIT(other);
  return afterwards(reply);
}

Outcome provideFolder(const std::string& name, const std::string& folder) {
  const ENTEX_UNIT_REGISTRY& registry = entexRegistry();
  std::string message;
  if (!registry.autoCreateFolders) {
    const std::string missing = joined("Folder does not exist: ", folder);
    Reply reply = ask(
        {.kind = Kind::retry,
         .console = joined("Can't open: \n", name, "\n", missing, "\n\nPress Enter to Continue\n"),
         .nobody = missing,
         .box = joined("Above folder does not exist!  Create?\n", folder,
                       "\nEither create the folder yourself and press No,\n"
                       "or press Yes to have the folder created for you."),
         .style = BoxStyle::yesNoCancel,
         .caption = caption()});
    // At a console the person makes the folder; only a message box offers to have it made.
    if (!registry.messageBoxMode) return afterwards(reply);
    while (reply == Reply::no && !pathCreateFolder(folder, false, message)) {
      reply = ask({.kind = Kind::yesOrNo,
                   .console = "",
                   .nobody = missing,
                   .box = joined("Create folder below?\n", folder),
                   .style = BoxStyle::yesNoCancel,
                   .caption = caption()});
    }
    if (reply == Reply::end) return Outcome::givenUp;
  }
  if (pathCreateFolder(folder, true, message)) return Outcome::open;
  const std::string failed = joined("Could not create folder: ", folder, "\n", message,
                                    "\nCheck folder name, permissions and disk space.");
  return afterwards(ask({.kind = Kind::retry,
                         .console = joined("\n", failed, "\n\nPress Enter to Continue\n"),
                         .nobody = failed,
                         .box = failed,
                         .style = BoxStyle::retryCancel,
                         .caption = caption()}));
}

// Trying again wouldn't help, so nobody is asked.
void refuseLongPath(const std::string& name) {
  std::error_code failure;
  if (std::filesystem::exists(name, failure) || failure != std::errc::filename_too_long) return;
  printLine();
  announce(joined("Error opening file: ", name));
  failRunAtOnce(
      "ERROR 0624 - File path is too long (>4096 characters, or >255 in one of its names)");
}

Outcome openOutput(FileUnit& file, int unit, std::string& name, const Mode& mode,
                   std::string_view label) {
  name = pathNativeSeparators(name);
  if (name.find(">>") != std::string::npos) shouldNotBeHere("output should not be gpkg");
  std::string target = name;
  if (entexRegistry().redirectOutputs) ENTEX_COPY_DESTINATION(target);
  if (const int other = openUnit(target, true); other != 0 && mode.access == Access::replace) {
    return askToCloseOther(other, name, label);
  }
  refuseLongPath(target);
  if (pathIsOnWindows(target))
    failRun(joined("ERROR - File \"", target, "\" can't be written."),
            joined("        ", noSuchPlace));
  entexRegistry().lastOutputName = target;
  const std::string folder = pathFolder(target);
  if (std::string message; !folder.empty() && !pathCreateFolder(folder, false, message)) {
    const Outcome outcome = provideFolder(target, folder);
    if (outcome != Outcome::open) return outcome;
  }
  std::string reason = "No such file or directory";
  if (!mode.mustExist || !findExactFile(target).empty()) {
    if (file.open(target, mode.access)) {
      name = target;
      showSuccess(unit);
      return Outcome::open;
    }
    reason = file.error();
  }
  echo(joined("Can't Open: ", target, "\n"));
  return afterwards(askToFreeFile(target, reason));
}

}  // namespace

void ENTEX_OPEN(int& unit, std::string& name, std::string_view code, std::string_view label) {
  const Mode* mode = findMode(code);
  if (!mode) {
    if (code == "LO") {
      announce(joined("Should not be here [entex - lo]. Please contact ", supportAddress));
      do_exit();
    }
    printLine("  Unrecognised file type ", code, " file ", name);
    unit = 0;
    return;
  }
  FileUnit& file = closedFileUnit(unit);
  Outcome outcome = Outcome::again;
  while (outcome == Outcome::again) {
    if (strIsBlank(name)) {
      outcome = askForName(name, label);
      continue;
    }
    prepareName(name, mode->access);
    const std::string attempt =
        joined("Trying to open (", mode->code, ") file ", pathNativeSeparators(name), "...");
    echo("\n" + attempt);
    noteInLog(attempt);
    ENTEX_LIST_FILE(name, mode->code);
    entexRegistry().lastFileName = name;
    outcome = mode->access == Access::read ? openInput(file, unit, name, *mode, label)
                                           : openOutput(file, unit, name, *mode, label);
  }
  if (outcome == Outcome::givenUp) {
    announce("FAILED.  No File Unit allocated.");
    unit = 0;
  }
}

}  // namespace vortan
