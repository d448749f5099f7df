/*
 * Compares the save times of two files, prints the outcome and, if a message unit is given, writes
 * problems there too. isError decides whether a problem is a warning or an error. When the second
 * file is later and that is an error, the user is asked to act and the caller gets false, to begin
 * anew.
 */
#include "library/files/save_date.h"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <system_error>

#include "common/files/questions.h"
#include "common/files/registry.h"
#include "common/files/run.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

// Seconds: the files of one copied set differ by less.
std::optional<std::int64_t> saveTime(std::string_view name) {
  std::error_code failure;
  const auto time = std::filesystem::last_write_time(name, failure).time_since_epoch();
  if (failure) return {};
  // Rounded down, so 10.2 and 10.9 seconds both give 10 and count as equal.
  return std::chrono::floor<std::chrono::seconds>(time).count();
}

}  // namespace

bool ENTEX_CHECK_SAVE_DATE(std::string_view first, std::string_view second, bool isError,
                           int messageUnit, int& firstUnit, int& secondUnit) {
  const auto report = [messageUnit](std::string_view line) {
    printLine(line);
    if (messageUnit >= 1) fileUnit(messageUnit).writeLine(line);
  };
  print("Checking save date is later than that of ", second, "...");
  const std::string_view kind = isError ? "ERROR 0004" : "WARNING 0004";
  const auto firstTime = saveTime(first);
  const auto secondTime = saveTime(second);
  // Tested first because an empty secondTime would pass the comparison below. An empty firstTime
  // is less than a time, so it counts as older.
  if (!secondTime) {
    printLine("NOT OK");
    report(joined(kind, " - Could not access save date of \"", first, "\" to check with \"", second,
                  "\""));
    if (isError) failRun();
    return true;
  }
  if (firstTime >= secondTime) {
    printLine("OK");
    return true;
  }
  printLine("NOT OK");
  const std::string late =
      joined(kind, " - Save date of \"", second, "\" file is later than that of \"", first, "\"");
  report(late);
  if (!isError) return true;

  // Closed before the question so that the file can be replaced while it waits for an answer.
  ENTEX_CLOSE_UNIT(firstUnit);
  ENTEX_CLOSE_UNIT(secondUnit);
  const std::string_view advice =
      "Re-export mif file, or use CHECK MI SAVE DATE == WARNING or OFF to suppress check.";
  report(advice);
  const std::string both = joined(late, "\n", advice);
  // The reply isn't used: false is returned either way.
  ask({Question::Kind::retry, "Re-export mif file and press Enter, or close window. ", both, both,
       BoxStyle::retryCancel});
  return false;
}

}  // namespace vortan
