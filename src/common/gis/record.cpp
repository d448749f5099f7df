#include "common/gis/record.h"

#include "common/text/encodings.h"
#include "common/text/free_format.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// Where the value that begins at `begin` ends: at its delimiter, or with the line. Quotes inside an
// unquoted text are ordinary characters.
std::size_t valueEnd(std::string_view line, std::size_t begin, char delimiter) {
  begin = std::min(line.find_first_not_of(' ', begin), line.size());
  if (begin < line.size() && line[begin] == '"') {
    std::size_t quote = line.find('"', begin + 1);
    while (quote != line.npos && quote + 1 < line.size() && line[quote + 1] == '"')
      quote = line.find('"', quote + 2);
    begin = quote;
  }
  return begin == line.npos ? line.size() : std::min(line.find(delimiter, begin), line.size());
}

}  // namespace

void appendQuoted(std::string& line, std::string_view text) {
  line += '"';
  for (std::size_t quote; (quote = text.find('"')) != std::string_view::npos;
       text.remove_prefix(quote + 1))
    line.append(text.substr(0, quote + 1)) += '"';
  line.append(text) += '"';
}

std::string asField(std::string_view text) {
  if (text.find_first_of(",\"\r\n") == std::string_view::npos) return std::string(text);
  std::string quoted;
  appendQuoted(quoted, text);
  return quoted;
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

std::string& KeptTexts::add(std::string_view text) {
  if (used_ == texts_.size()) texts_.emplace_back();
  return texts_[used_++].assign(text);
}

GisRecord KeptTexts::add(const GisRecord& record) {
  GisRecord kept;
  for (const GisValue& value : record)
    kept.add(value.isText() ? GisValue(add(value.text())) : value);
  return kept;
}

std::string_view KeptTexts::asUtf8(std::string_view text) {
  if (!strHasNonAscii(text) || isUtf8(text)) return text;
  std::string& converted = add(text);
  windowsLatin1ToUtf8(converted);
  return converted;
}

void RecordSplitter::split(std::string_view line, char delimiter, std::size_t count,
                           GisRecord& record) {
  kept_.clear();
  if (splitAt(line, delimiter, count, record) > 1 || count == 1) return;
  if (delimiter != ',' && splitAt(line, ',', count, record) > 1) return;
  if (count > 1) splitFreely(line, count, record);
}

// The result is how many values the line has, at most one more than wanted.
std::size_t RecordSplitter::splitAt(std::string_view line, char delimiter, std::size_t count,
                                    GisRecord& record) {
  record.clear();
  std::size_t found = 0;
  for (std::size_t begin = 0; begin <= line.size() && (count == 0 || found <= count); ++found) {
    const std::size_t end = valueEnd(line, begin, delimiter);
    if (count == 0 || found < count) record.add(valueOf(strTrim(line.substr(begin, end - begin))));
    begin = end + 1;
  }
  while (record.size() < count) record.add({});
  return found;
}

GisValue RecordSplitter::valueOf(std::string_view text) {
  if (text.empty()) return {};
  if (text.size() < 2 || text.front() != '"' || text.back() != '"') return kept_.asUtf8(text);
  text = text.substr(1, text.size() - 2);
  if (text.find('"') == std::string_view::npos) return kept_.asUtf8(text);
  std::string& plain = kept_.add("");
  for (std::size_t i = 0; i < text.size(); ++i) {
    plain += text[i];
    if (text[i] == '"' && i + 1 < text.size() && text[i + 1] == '"') ++i;
  }
  return kept_.asUtf8(plain);
}

void RecordSplitter::splitFreely(std::string_view line, std::size_t count, GisRecord& record) {
  FreeFormatReader reader(line);
  record.clear();
  for (std::size_t i = 0; i < count; ++i) {
    std::string& text = kept_.add("");
    record.add(reader.next(text) == FreeValue::read ? GisValue(kept_.asUtf8(text)) : GisValue());
  }
}

}  // namespace vortan
