// What the header of a layer doesn't say: which geometry it holds and how much room its values
// need.
#include <algorithm>

#include "common/gis/backend.h"
#include "common/gis/stored_text.h"
#include "common/text/encodings.h"
#include "common/text/numbers.h"

namespace vortan {
namespace {

// The room that real numbers have in a dBASE table unless they need more.
constexpr int usualWhole = 10, usualDecimals = 5;

// Digits behind the point that the number needs: "1.50" two, "1.5e-3" four.
int decimalsOf(std::string_view number) {
  const std::size_t exponent = std::min(number.find_first_of("eE"), number.size());
  const std::size_t point = std::min(number.find('.'), exponent);
  std::int64_t shift = 0;
  if (exponent < number.size()) strReadInt8(number.substr(exponent + 1), shift);
  const int written = point < exponent ? static_cast<int>(exponent - point - 1) : 0;
  return static_cast<int>(written - std::clamp<std::int64_t>(shift, written - 15, written));
}

class ColumnNeeds {
 public:
  void add(GisFieldType type, const GisValue& value) {
    if (value.isNone()) return;
    const std::string_view text = storedText(type, value, buffer_);
    width_ = std::max(width_, static_cast<int>(text.size()));
    if (type == GisFieldType::character) {
      isUnicode_ = isUnicode_ || !fitsWindowsLatin1(text);
    } else if (type == GisFieldType::real) {
      const int decimals = decimalsOf(text);
      const int point = static_cast<int>(std::min(text.find_first_of(".eE"), text.size()));
      decimals_ = std::max(decimals_, decimals);
      // A number with an exponent is kept as it is written.
      whole_ = std::max({whole_, point, static_cast<int>(text.size()) - 1 - decimals_});
    } else if (type == GisFieldType::largeInteger && text.size() >= 10) {
      int number;
      fits32Bits_ = fits32Bits_ && strReadInt(text, number);
    } else if (type == GisFieldType::decimal) {
      fits64Bits_ = fits64Bits_ && value.integer();
    }
  }

  bool isUnicode() const { return isUnicode_; }

  void describe(GisField& field) const {
    if (field.type == GisFieldType::largeInteger && fits32Bits_) field.type = GisFieldType::integer;
    // As a real number an ID of 17 digits or more would be rounded.
    if (field.type == GisFieldType::decimal && field.decimals == 0 && field.width > 18 &&
        fits64Bits_)
      field.type = GisFieldType::largeInteger;
    if (field.type == GisFieldType::real) {
      if (whole_ == usualWhole && decimals_ == usualDecimals) return;
      field.neededWidth = whole_ + 1 + decimals_;
      field.neededDecimals = decimals_;
    } else {
      field.neededWidth = std::max(width_, 1);
    }
  }

 private:
  int width_ = 0;
  int whole_ = usualWhole, decimals_ = usualDecimals;
  bool fits32Bits_ = true, fits64Bits_ = true, isUnicode_ = false;
  std::string buffer_;
};

}  // namespace

void measureLayer(LayerInput& layer, GisHeader& header) {
  std::vector<ColumnNeeds> needs(header.fields.size());
  GIS_OBJECT_TYPE object;
  GisRecord record;
  while (layer.nextToMeasure(object, record)) {
    const char letter = gisLetter(object.kind);
    header.hasWords = header.hasWords || object.kind == GisKind::text;
    if (letter != ' ' && header.letters.find(letter) == std::string::npos) header.letters += letter;
    for (std::size_t i = 0; i < needs.size(); ++i) needs[i].add(header.fields[i].type, record[i]);
    gisInitialiseObject(object);
    record.clear();
  }
  for (std::size_t i = 0; i < needs.size(); ++i) needs[i].describe(header.fields[i]);
  header.isUnicode = std::ranges::any_of(needs, &ColumnNeeds::isUnicode);
  header.lost = layer.lost();
  layer.rewind();
}

}  // namespace vortan
