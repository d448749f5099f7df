// Strings as lines and points (conversions.h).
#include "common/files/paths.h"
#include "common/gis/features.h"
#include "common/model/breaklines.h"
#include "common/text/numbers.h"
#include "host/console.h"
#include "tools/stringlay/conversions.h"

namespace vortan::stringlay {
namespace {

void showCount(std::int64_t count) {
  if (count % 10 != 0) return;
  std::string text;
  appendFixed(text, count, 8);
  print(text);
}

}  // namespace

std::vector<GisField> stringFields() {
  std::vector<GisField> fields = breaklineFields();
  fields.push_back({"String_Type", GisFieldType::character, 20});
  return fields;
}

void convert_12da_to_gis(const D12Strings& strings, const std::string& output) {
  printLine("\nConverting .12da breaklines to gis format...");
  FeatureWriter layer(output, "PL", stringFields());
  std::int64_t converted = 0, ignored = 0;
  bool isEmpty = true, hasAlignments = false;
  const auto write = [&](GisKind kind, std::span<const Point> places, const GisRecord& record) {
    layer.write(kind, places, record);
    isEmpty = false;
  };
  GisRecord record;
  for (const D12_OBJECT_TYPE& object : strings.objects) {
    if (!object.hasLayout()) {
      ++ignored;
      continue;
    }
    if (!object.isNeeded) {
      hasAlignments = true;
      continue;
    }
    const auto recordOf = [&](double z) -> const GisRecord& {
      record.clear();
      for (const GisValue& value : {inFull(z, 16, 3), GisValue(0.0, 8, 3), GisValue(0.0, 8, 3),
                                    GisValue(""), GisValue(object.stringType)})
        record.add(value);
      return record;
    };
    const std::span<const Point> places = strings.placesOf(object);
    const bool hasOneHeight = object.isData2d || object.isHipData;
    if (places.size() < 2)
      printLine("\nLess than 2 vertices, omminting line output, data type: ", object.stringType);
    else
      write(GisKind::polyline, places,
            recordOf(hasOneHeight && strings.hasHeight(object.begin) ? strings.heights[object.begin]
                                                                     : strings.nullValue));
    for (std::size_t i = object.begin; i < object.end; ++i)
      if (strings.hasHeight(i))
        write(GisKind::point, {&strings.places[i], 1}, recordOf(strings.heights[i]));
    showCount(++converted);
  }
  printLine("\nConverted ", strFromInt(converted), " string objects and ignored ",
            strFromInt(ignored), "\n");
  if (isEmpty)
    failWithoutStrings(strings, hasAlignments ? "        Alignments are converted with -hip." : "");
  layer.close();
}

void convert_12da_to_mif(const std::string& strings, const std::string& output) {
  convert_12da_to_gis(readStrings(strings, D12Use::lines), withExtension(output, ".mif"));
}

}  // namespace vortan::stringlay
