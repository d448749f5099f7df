// Lines of diagnostics that go to a file unit, to the console, into memory, or nowhere.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

class LOGGERTYPE {
 public:
  // A unit of 0 writes to no file.
  void configureLogger(int unit, bool echo, bool keep);
  void setLogUnit(int unit) { unit_ = unit; }
  void flushLine(std::string_view line);
  bool isOnConsole() const { return echo_; }
  // Every line since `keep` was set, each with its line feed.
  const std::string& keptText() const { return keptText_; }

 private:
  int unit_ = 0;
  bool echo_ = false;
  bool keep_ = false;
  std::string keptText_;
};

// For the library's own diagnostics. It is silent until a program configures it.
LOGGERTYPE& sharedLogger();

}  // namespace vortan
