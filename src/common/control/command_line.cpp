#include "common/control/command_line.h"

#include <algorithm>

#include "common/text/characters.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {

namespace {

// Free format would read 0,5 as 0, 1/2 as 1 and 2*5 as 5. "0.5 m" and "0.5, 7" are fine.
bool isCutOff(std::string_view text) {
  text = strTrim(text);
  const std::string_view rest = text.substr(std::min(text.size(), text.find_first_of(" \t,/*")));
  return rest.size() > 1 && rest.substr(0, 2).find_first_of(" \t") == rest.npos;
}

}  // namespace

bool CommandLine::next() {
  while (hasNext() && arguments_[following_] == emptyVariable) ++following_;
  if (!hasNext()) return false;
  current_ = following_++;
  const std::optional<std::string_view> word = optionWord(argument());
  isOption_ = word.has_value();
  word_ = word.value_or("");
  isReadable_ = true;
  return true;
}

const std::string& CommandLine::takeNext() {
  // "-output x.asc" is fine. But what follows "-out=x.asc" or "-outmax_5m" is an input.
  if (!std::ranges::all_of(value(), isLetter))
    failRun(joined("ERROR - The value of option -", word_.substr(0, keywordLength_),
                   " has to stand behind a blank: \"-", word_, "\""));
  if (!hasNext()) failRun(joined("ERROR - Option \"-", word_, "\" needs a value after it."));
  static const std::string nothing;
  const std::string& value = arguments_[following_++];
  return value == emptyVariable ? nothing : value;
}

bool CommandLine::beginsWith(std::string_view keyword) {
  keywordLength_ = keyword.size();
  if (word_.size() < keywordLength_) return false;
  return std::equal(keyword.begin(), keyword.end(), word_.begin(),
                    [](char k, char c) { return k == '?' || lower(k) == lower(c); });
}

bool readOptionValue(std::string_view text, int& value) {
  return !isCutOff(text) && strReadInt(text, value);
}
bool readOptionValue(std::string_view text, float& value) {
  return !isCutOff(text) && strReadReal(text, value);
}
bool readOptionValue(std::string_view text, double& value) {
  return !isCutOff(text) && strReadDouble(text, value);
}

bool readOptionValue(std::string_view text, std::string& value) {
  value = strTrimRight(text);
  return true;
}

bool readOptionValue(std::string_view text, std::vector<std::string>& values) {
  values.emplace_back(strTrimRight(text));
  return true;
}

}  // namespace vortan
