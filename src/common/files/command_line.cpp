/*
 * Walks through the arguments of a program and turns the values of options into numbers and texts.
 * next() moves on by one argument and leaves it in word_ without its leading mark; isOption() and
 * beginsWith() then judge it, and takeNext() hands out the argument behind it as its value. The
 * readOptionValue() overloads don't touch that position: they convert a text and tell whether it
 * could be read.
 */
#include "common/files/command_line.h"

#include <algorithm>
#include <filesystem>

#include "common/text/characters.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {

namespace {
constexpr std::string_view strayDash = "\xEF\xBF\xBD";

// It would end the number: 0,5 would be 0.
bool hasDecimalComma(std::string_view text) {
  const std::size_t comma = text.find(',');
  return comma != std::string_view::npos && comma + 1 < text.size() && isDigit(text[comma + 1]);
}
}  // namespace

bool CommandLine::next() {
  if (!hasNext()) return false;
  current_ = following_++;
  word_ = strTrimRight(argument());
  // One character goes even when it is no dash, so word_ means something for options alone:
  // isOption() looks at the whole argument instead.
  word_.remove_prefix(word_.starts_with(strayDash) ? strayDash.size() : !word_.empty());
  isReadable_ = true;
  return true;
}

bool CommandLine::isOption() const {
  const std::string_view text = argument();
  if (text.starts_with('-') || text.starts_with(strayDash)) return true;
  // "/b" is an option, "/data/run" a path because of its second slash. "/data" is an option unless
  // it exists on the disk.
  if (!text.starts_with('/') || text.find('/', 1) != std::string_view::npos) return false;
  std::error_code failure;
  return !std::filesystem::exists(text, failure);
}

const std::string& CommandLine::takeNext() {
  if (!hasNext()) failRun(joined("ERROR - Option \"-", word_, "\" needs a value after it."));
  // Moves following_ on, so that the next next() skips the value.
  return arguments_[following_++];
}

bool CommandLine::beginsWith(std::string_view keyword) {
  // Kept even when the answer is false.
  keywordLength_ = keyword.size();
  if (word_.size() < keywordLength_) return false;
  return std::equal(keyword.begin(), keyword.end(), word_.begin(),
                    [](char k, char c) { return k == '?' || lower(k) == lower(c); });
}

bool areBatch(const Arguments& arguments) {
  for (CommandLine line(arguments); line.next();)
    if (line.isOption() &&
        (strEqualNoCase(line.word(), "b") || strEqualNoCase(line.word(), "batch")))
      return true;
  return false;
}

bool readOptionValue(std::string_view text, int& value) {
  return !hasDecimalComma(text) && strReadInt(text, value);
}
bool readOptionValue(std::string_view text, float& value) {
  return !hasDecimalComma(text) && strReadReal(text, value);
}
bool readOptionValue(std::string_view text, double& value) {
  return !hasDecimalComma(text) && strReadDouble(text, value);
}

bool readOptionValue(std::string_view text, std::string& value) {
  value = strTrimRight(text);
  return true;
}

bool readOptionValue(std::string_view text, std::vector<std::string>& values) {
  // Adds to what is there, where the overload for one string replaces it.
  values.emplace_back(strTrimRight(text));
  return true;
}

}  // namespace vortan
