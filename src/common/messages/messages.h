// The numbered messages: "ERROR 0060 - ...". A caller fills the shared record, then writes it.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vortan {

enum class MessageKind { none, error, warning, check, unstable, information };

struct MessageRecord {
  std::string text;   // the message line
  std::string line2;  // follow-on lines
  std::string line3;
  std::array<std::string, 3> composition;  // details, joined with "; " into a last line
  std::string identifier;                  // set for messages that have a location
  MessageKind kind = MessageKind::none;
  int number = 0;
  std::string link;
  double x = -99999.0;
  double y = -99999.0;
  bool oneLine = false;

  bool hasPlace() const { return x != -99999.0 || y != -99999.0; }
  std::vector<std::string> detailLines() const;  // what stands below the text
};
MessageRecord& messageRecord();

// Writes the record and clears it. n >= 0: n empty lines before it on the console; -1: log unit
// only; below: neither. ERROR and UNSTABLE also go to standard error.
void msgWrite(int emptyLines);
// The usual way: a text with up to two follow-on lines.
void msgWrite(int emptyLines, std::string_view text, std::string_view line2 = {},
              std::string_view line3 = {});
void msgReset();
void msgResetCounts();
void msgEcho(std::string_view line);
void msgSeparator();

struct MessageCounts {
  int errors = 0, warnings = 0, checks = 0;                    // written by msgWrite
  int placedErrors = 0, placedWarnings = 0, placedChecks = 0;  // placed in message layers
};
MessageCounts& messageCounts();

// Where messages are repeated: a log as the console shows them, and a file of records.
using WriteLine = std::function<void(std::string_view line)>;
void msgSetLog(WriteLine write);
void msgSetFile(WriteLine write);
// Gets every message before it is shown, and may change it. It throws nothing.
using MessageListener = std::function<void(MessageRecord& message)>;
void msgAddListener(MessageListener listener);

}  // namespace vortan
