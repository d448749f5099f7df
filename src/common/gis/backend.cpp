#include "common/gis/backend.h"

#include <algorithm>

#include "common/files/run.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

constexpr std::size_t mostText = 254;

// Digits behind the point that the number needs: "1.50" two, "1.5e-3" four.
int decimalsOf(std::string_view number) {
  const std::size_t exponent = std::min(number.find_first_of("eEdD"), number.size());
  const std::size_t point = std::min(number.find('.'), exponent);
  int shift = 0;
  if (exponent < number.size()) strReadInt(number.substr(exponent + 1), shift);
  const int written = point < exponent ? static_cast<int>(exponent - point - 1) : 0;
  return std::clamp(written - shift, 0, 15);
}

// Room before and behind the point. The usual one of a table is 10 and 5 digits.
void widenReal(GisField& field, std::string_view value) {
  const int point = static_cast<int>(std::min(value.find_first_of(".eEdD"), value.size()));
  const int behind = std::max(field.width > 0 ? field.decimals : 5, decimalsOf(value));
  // A number with an exponent is kept as it is written.
  const int before = std::max({field.width > 0 ? field.width - field.decimals - 1 : 10, point,
                               static_cast<int>(value.size()) - 1 - behind});
  if (before == 10 && behind == 5) return;
  field.width = before + 1 + behind;
  field.decimals = behind;
}

// The width stays 0 as long as the usual one is enough.
void widen(GisField& field, std::string_view value) {
  const int length = static_cast<int>(std::min(value.size(), mostText));
  switch (field.type) {
    case GisFieldType::smallInteger:
    case GisFieldType::integer:
    case GisFieldType::largeInteger:
      if (length > std::max(field.width, 8)) field.width = length;
      break;
    case GisFieldType::real:
      widenReal(field, value);
      break;
    case GisFieldType::character:
    case GisFieldType::decimal:
      field.width = std::max(field.width, length);
      break;
    default:
      break;
  }
}

}  // namespace

void LayerBackend::failMode() { shouldNotBeHere("LayerBackend"); }

void LayerBackend::measure(GisHeader& header) {
  GIS_OBJECT_TYPE object;
  std::string line;
  RecordSplitter splitter;
  header.letters.clear();
  for (GisField& field : header.fields)
    if (field.type == GisFieldType::character) field.width = std::max(field.width, 1);
  while (nextObject(object)) {
    const char letter = gisLetter(object.kind);
    if (letter != ' ' && header.letters.find(letter) == std::string::npos) header.letters += letter;
    line.clear();
    readRecord(line);
    const std::vector<RecordSplitter::Value>& values = splitter.split(line, header.fields.size());
    for (std::size_t i = 0; i < values.size(); ++i) widen(header.fields[i], values[i].text);
    gisInitialiseObject(object);
  }
  rewind();
}

}  // namespace vortan
