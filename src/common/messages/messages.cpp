/*
 * Passes messages on to listeners, a message file, the console and the log. They all work from one
 * shared record, which callers fill piece by piece or through the msgWrite() that takes texts. The
 * opening word of a text decides its kind, its number and which counter goes up. After the output
 * the record is cleared for the next message, except for kind and number.
 */
#include "common/messages/messages.h"

#include <utility>
#include <vector>

#include "common/text/about.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

namespace {

WriteLine writeToLog, writeToFile;
std::vector<MessageListener> listeners;

struct Prefix {
  std::string_view text;
  MessageKind kind;
  // Null for a kind that is not counted.
  int MessageCounts::*counter;
  bool numbered;
};
constexpr Prefix prefixes[] = {
    {"ERROR", MessageKind::error, &MessageCounts::errors, true},
    {"WARNING", MessageKind::warning, &MessageCounts::warnings, true},
    {"CHECK", MessageKind::check, &MessageCounts::checks, true},
    {"UNSTABLE", MessageKind::unstable, nullptr, true},
    {"INFORMATION:", MessageKind::information, nullptr, false},
};

// The first prefix that fits decides. A text without one gets kind none, which keeps it out of the
// message file.
void classify(MessageRecord& message) {
  message.kind = MessageKind::none;
  message.number = 0;
  message.link.clear();
  for (const Prefix& prefix : prefixes) {
    if (!message.text.starts_with(prefix.text)) continue;
    message.kind = prefix.kind;
    if (prefix.counter) ++(messageCounts().*prefix.counter);
    const std::string_view rest = std::string_view(message.text).substr(prefix.text.size());
    // Six characters hold a blank, four digits and a blank: "ERROR 0636 - " gives 636. In "WARNING
    // - The layer" they hold no number, so it is 0 and there is no link.
    if (prefix.numbered && !strReadInt(rest.substr(0, 6), message.number)) message.number = 0;
    break;
  }
  if (message.number >= 1) {
    message.link = joined(manualAddress, "VORTAN_Message_", strFromIntPadded(message.number, 4));
  }
}

std::string headLine(const MessageRecord& message) {
  if (strIsBlank(message.identifier)) return std::string(strTrimRight(message.text));
  return joined(strTrimRight(message.identifier), " ", strTrimRight(message.text));
}

// What the console shows; the log adds the link.
std::string shownText(const MessageRecord& message, int emptyLines, std::string_view link = {}) {
  // A negative count, which msgWrite() uses to choose the outputs, must not reach the conversion
  // to an unsigned size.
  std::string text(static_cast<std::size_t>(emptyLines > 0 ? emptyLines : 0), '\n');
  text += headLine(message);
  const std::string_view separator = message.oneLine ? "  " : "\n";
  for (const std::string& line : message.detailLines()) text.append(separator).append(line);
  if (!link.empty()) {
    text.append(separator).append(message.oneLine ? "" : "Wiki Link: ").append(link);
  }
  return text;
}

// One line of the message file: number, kind, x, y, the text with its follow-on lines, the three
// composition lines and the link.
std::string fileRecord(const MessageRecord& message) {
  // Number 636 becomes " 0636,", five characters before the comma.
  std::string record = strPadLeft(strFromIntPadded(message.number, 4), 5, ' ') + ",";
  appendFixed(record, static_cast<int>(message.kind), 2);
  for (const double coordinate : {message.x, message.y}) {
    record += ",";
    appendFixed(record, coordinate, 16, 3);
  }
  const std::string text = joined(strTrimRight(message.text), "  ", strTrim(message.line2), "  ",
                                  strTrim(message.line3));
  // Blank fields are written as well, as a pair of quotes, so the columns stay in place.
  for (const std::string& field : {text, message.composition[0], message.composition[1],
                                   message.composition[2], message.link}) {
    record += joined(",\"", strDoubleQuotes(strTrimRight(field)), "\"");
  }
  return record;
}

}  // namespace

std::vector<std::string> MessageRecord::detailLines() const {
  std::string details;
  // Blank parts leave no separator behind: "a", "" and "c" become "a; c".
  for (const std::string& part : composition)
    if (!strIsBlank(part)) details += joined(details.empty() ? "" : "; ", strTrimRight(part));
  std::vector<std::string> lines;
  for (const std::string& line : {line2, line3, details})
    if (!strIsBlank(line)) lines.emplace_back(strTrimRight(line));
  return lines;
}

MessageRecord& messageRecord() {
  static MessageRecord record;
  return record;
}

MessageCounts& messageCounts() {
  static MessageCounts counts;
  return counts;
}

// From 0 up the message goes to the console and the log, with that many empty lines before it; -1
// leaves out the console, and anything lower the log as well. Listeners, the message file and the
// echo of errors don't depend on it.
void msgWrite(int emptyLines) {
  MessageRecord& message = messageRecord();
  // With an identifier the text is not examined: kind and number stay as they are in the record,
  // and no counter goes up.
  if (strIsBlank(message.identifier)) classify(message);
  // Listeners get the shared record itself. One that wrote a message of its own would overwrite
  // and clear it before the outputs below have used it.
  for (const MessageListener& listener : listeners) listener(message);

  if (writeToFile && message.kind != MessageKind::none) writeToFile(fileRecord(message));
  if (emptyLines >= 0) printLine(shownText(message, emptyLines));
  if (emptyLines >= -1 && writeToLog) writeToLog(shownText(message, emptyLines, message.link));
  if (message.kind == MessageKind::error || message.kind == MessageKind::unstable) {
    msgEcho(headLine(message));
  }
  // Has to come last, because message refers to the record that is cleared here.
  msgReset();
}

void msgWrite(int emptyLines, std::string_view text, std::string_view line2,
              std::string_view line3) {
  MessageRecord& message = messageRecord();
  // Only the three texts are replaced. Coordinates, composition or an identifier set before stay
  // in the record and go out with this message.
  message.text = text;
  message.line2 = line2;
  message.line3 = line3;
  msgWrite(emptyLines);
}

void msgReset() {
  MessageRecord cleared;
  // The kind and the number of the last message stay readable.
  cleared.kind = messageRecord().kind;
  cleared.number = messageRecord().number;
  messageRecord() = std::move(cleared);
}

void msgResetCounts() { messageCounts() = {}; }

void msgEcho(std::string_view line) { consoleError(strTrimRight(line)); }

// Goes to the console and the log directly, so it is neither counted nor shown to listeners.
void msgSeparator() {
  const std::string line = "\n" + std::string(80, '_');
  printLine(line);
  if (writeToLog) writeToLog(line);
}

// An empty function turns the log off, since each use tests for one; the same holds for the
// message file.
void msgSetLog(WriteLine write) { writeToLog = std::move(write); }
void msgSetFile(WriteLine write) { writeToFile = std::move(write); }
// Listeners are called in the order in which they were added.
void msgAddListener(MessageListener listener) { listeners.push_back(std::move(listener)); }

}  // namespace vortan
