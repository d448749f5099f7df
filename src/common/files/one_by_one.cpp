#include "common/files/one_by_one.h"

#include <algorithm>
#include <filesystem>

#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

std::vector<std::string> OneByOne::findFiles(const std::string& name) {
  std::vector<std::string> files;
  for (const std::string& match : expandWildcards(name)) {
    std::string file = findInputFile(match);
    if (!file.empty()) files.push_back(std::move(file));
  }
  if (files.empty()) noteMissing(name);
  return files;
}

std::vector<std::vector<std::string>> OneByOne::find(const std::vector<std::string>& patterns,
                                                     const OutputNames& outputNames,
                                                     const KeepRule& keeps) {
  std::vector<std::vector<std::string>> groups;
  OwnNames own;
  std::vector<std::string> ownPatterns;
  for (const std::string& pattern : patterns)
    for (const std::string& file : groups.emplace_back(findFiles(pattern)))
      for (const std::string& output : outputNames(file))
        output.find('*') == output.npos ? own.add({output, ""}) : ownPatterns.push_back(output);
  const auto isOwn = [&](const std::string& file) {
    DataName plain(file, "");
    takeOffEnding(plain.stem, "_#");
    return own.hold({file, ""}) || std::ranges::any_of(ownPatterns, [&](std::string_view pattern) {
             return pathMatches(file, pattern) || pathMatches(plain.file(), pattern);
           });
  };
  for (std::vector<std::string>& files : groups) {
    std::erase_if(files, [&](const std::string& file) {
      if (!isOwn(file) || !keeps(file).empty()) return false;
      printLine("   Left out: ", file, ", as this run writes it.");
      return true;
    });
    for (const std::string& file : files) noteInput({file, ""});
  }
  return groups;
}

void OneByOne::convert(const std::string& input, const std::function<void()>& work) {
  std::string reason;
  if (!succeeds(work, reason)) note(input, reason);
}

void OneByOne::note(std::string_view input, std::string_view reason) {
  failures_.push_back(joined("  ", input, ": ", reason));
}

void OneByOne::noteMissing(const std::string& name) {
  std::error_code failure;
  note(name, std::filesystem::is_directory(name, failure) ? "is a folder" : "no such file");
}

void OneByOne::finish(bool batch, std::string_view lastWords) {
  if (failures_.empty()) finishRun(batch, lastWords);
  msgWrite(1, "ERROR - Not all inputs were converted:");
  for (const std::string& failure : failures_) printLine(failure);
  throw RunEnd{.status = 1, .pause = !batch, .keepsOutputs = true};
}

}  // namespace vortan
