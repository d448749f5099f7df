#include "common/gis/record.h"

#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {
namespace {

bool isQuoted(std::string_view text) {
  return text.size() >= 2 && text.front() == '"' && text.back() == '"';
}

}  // namespace

void appendQuoted(std::string& line, std::string_view text) {
  line += '"';
  for (std::size_t quote; (quote = text.find('"')) != std::string_view::npos;
       text.remove_prefix(quote + 1))
    line.append(text.substr(0, quote + 1)) += '"';
  line.append(text) += '"';
}

std::string recordLine(const GisRecord& record) {
  std::string line;
  for (const GisValue& value : record) {
    if (&value != &*record.begin()) line += ',';
    if (value.isText())
      appendQuoted(line, value.text());
    else
      value.appendTo(line);
  }
  return line;
}

std::size_t recordValueEnd(std::string_view line, std::size_t begin, char delimiter) {
  while (begin < line.size() && line[begin] == ' ') ++begin;
  bool quoted = false;
  const bool mayBeQuoted = begin < line.size() && line[begin] == '"';
  for (; begin < line.size() && (quoted || line[begin] != delimiter); ++begin)
    if (mayBeQuoted && line[begin] == '"') quoted = !quoted;
  return begin;
}

std::size_t recordValueCount(std::string_view line) {
  std::size_t count = 1;
  for (std::size_t end = 0; (end = recordValueEnd(line, end)) < line.size(); ++end) ++count;
  return count;
}

const std::vector<RecordSplitter::Value>& RecordSplitter::split(std::string_view line,
                                                                std::size_t count) {
  values_.clear();
  unescaped_.clear();
  unescaped_.reserve(line.size());  // so that the values that lie in it don't move
  std::size_t begin = 0;
  do {
    const std::size_t end = recordValueEnd(line, begin);
    const std::string_view text = strTrim(line.substr(begin, end - begin));
    values_.push_back(isQuoted(text) ? unquoted(text) : Value{text, false});
    begin = end + 1;
  } while (begin <= line.size());
  if (values_.size() < count) splitFreely(line, count);
  values_.resize(count);
  return values_;
}

RecordSplitter::Value RecordSplitter::unquoted(std::string_view text) {
  text = text.substr(1, text.size() - 2);
  if (text.find('"') == std::string_view::npos) return {text, true};
  const std::size_t start = unescaped_.size();
  for (std::size_t i = 0; i < text.size(); ++i) {
    unescaped_ += text[i];
    if (text[i] == '"' && i + 1 < text.size() && text[i + 1] == '"') ++i;
  }
  return {std::string_view(unescaped_).substr(start), true};
}

void RecordSplitter::splitFreely(std::string_view line, std::size_t count) {
  FreeFormatReader reader(line);
  freeValues_.resize(std::max(freeValues_.size(), count));
  values_.clear();
  for (std::size_t i = 0; i < count; ++i) {
    freeValues_[i].clear();
    reader.next(freeValues_[i]);
    values_.push_back({freeValues_[i], false});
  }
}

}  // namespace vortan
