/*
 * Walks through a layer object by object for tools that want only some kinds of geometry, and
 * writes simple layers. The reader opens its layer and reads the header when it is made; next()
 * then loads one object and its record into members, and the accessors look at those until the
 * following call. Counts of found and passed over objects build up on the way, and checkFound()
 * turns them into a message at the end. The writer puts out its header when it is made, so objects
 * can follow at once.
 */
#include "common/gis/features.h"

#include "common/files/run.h"
#include "common/geometry/measures.h"
#include "common/gis/backend.h"
#include "common/gis/projection.h"
#include "common/gis/projection_template.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {
namespace {

// Texts aren't points here, and several points in one object have no place of their own.
char letterOf(const GIS_OBJECT_TYPE& object) {
  const bool isPoint = object.kind != GisKind::text && object.points.size() == 1;
  const char letter = gisLetter(object.kind);
  // An object without points gets a blank whatever its kind, so next() passes over the rows of a
  // table.
  return object.points.empty() || (letter == 'P' && !isPoint) ? ' ' : letter;
}

}  // namespace

// Members are set in the order of their declaration: layer_ has to stay ahead of header_, which is
// read through it. The messages are kept as views, so their texts must outlive the reader.
FeatureReader::FeatureReader(const std::string& name, const FeatureMessages& messages)
    : layer_(gisOpenLayer(name, LayerMode::input)),
      header_(gisReadHeader(layer_)),
      messages_(messages) {}

// The letters are kept as a view for checkFound(), so their text has to last until then.
// recordNumber_ goes up for passed over objects too: a line after two points is object 3.
bool FeatureReader::next(std::string_view letters) {
  wanted_ = letters;
  while (gisNextObject(layer_, object_, record_)) {
    ++recordNumber_;
    letter_ = letterOf(object_);
    if (object_.kind == GisKind::none) gisInput(layer_)->reportSkipped();
    if (letter_ == ' ' || letters.find(letter_) == std::string_view::npos) {
      ++passedOver_[object_.kind];
      if (!messages_.otherKind.empty()) printLine("\n", messages_.otherKind);
      continue;
    }
    const std::string_view refusal =
        letter_ == 'R' ? messages_.severalRings : messages_.severalLines;
    if (object_.partCount() > 1 && !refusal.empty())
      failRun(refusal, joined("        It is ", objectName(), "."));
    ++found_;
    return true;
  }
  return false;
}

std::string FeatureReader::objectName() const {
  return joined("object ", strFromInt(recordNumber_), " of ", gisLayerName(layer_));
}

std::string FeatureReader::vertexCount() const {
  return strFromInt(static_cast<std::int64_t>(gisVertexCount(object_)));
}

const GisValue& FeatureReader::value(std::size_t column) const {
  // Columns count from 0 here but from 1 in the message: value(2) in a layer of two columns
  // reports that column 3 is needed.
  if (column < header_.fields.size()) return record_[column];
  failRun(joined("ERROR - Layer ", gisLayerName(layer_), " has ",
                 strFromInt(std::ssize(header_.fields)), " columns, and column ",
                 strFromInt(static_cast<std::int64_t>(column) + 1), " is needed."));
}

std::string FeatureReader::text(std::size_t column) const {
  const GisValue& given = value(column);
  const GisField& field = header_.fields[column];
  const std::string text(strTrim(given.text()));
  // GIS programs declare 11 decimals or more for any number, and fill up the five of a shapefile's
  // usual column, but a region 12 isn't called "12.00000". Others were chosen by somebody: 2.10
  // isn't 2.1.
  constexpr int mostChosen = 8;
  const bool isUsual = format() == GisFormat::shapefile && field.width == 0;
  // A number is written anew when its shapefile column has width 0, when it has 9 decimals or
  // more, or when it shows an exponent. What can't be read as a number stays as it is in the file.
  if (isNumber(field.type) &&
      (isUsual || field.decimals > mostChosen || text.find_first_of("eE") != text.npos))
    if (const std::optional<double> number = given.real()) return GisValue(*number).text();
  return text;
}

std::string FeatureReader::name() const {
  std::string name = text(0);
  if (name.empty())
    failRun(joined("ERROR - Object ", strFromInt(recordNumber_), " has no name in ",
                   gisLayerName(layer_)));
  return name;
}

// A blank gives nothing, while a text such as "abc" ends the run. A float holds about seven
// digits, so 16777217 comes back as 16777216.
std::optional<float> FeatureReader::number(std::size_t column) const {
  const GisValue& given = value(column);
  std::string buffer;
  if (strIsBlank(given.text(buffer))) return std::nullopt;
  const std::optional<double> number = given.real();
  if (!number)
    failRun(messages_.noNumber, recordLine(record_),
            joined("        Column ", strFromInt(static_cast<std::int64_t>(column) + 1), " of ",
                   gisLayerName(layer_), " must hold numbers."));
  return static_cast<float>(*number);
}

// The counts add up over all calls of next(), but the wanted kinds are those of the last call:
// "LR" gives "lines or regions".
void FeatureReader::checkFound(std::string_view level) const {
  std::string wanted, others;
  for (const char letter : wanted_)
    wanted += joined(wanted.empty() ? "" : " or ", letter == 'P'   ? "points"
                                                   : letter == 'L' ? "lines"
                                                                   : "regions");
  for (const auto& [kind, count] : passedOver_)
    others +=
        joined(others.empty() ? "Passed over: " : ", ", strFromInt(count), " ", gisKindName(kind));
  if (found_ == 0)
    failRun(joined("ERROR - No ", wanted, " found in ", gisLayerName(layer_)),
            others.empty() ? "" : "        " + others);
  if (!others.empty()) printLine("\n", level, " - ", others);
}

const GisProjection& FeatureReader::get_layer_projection() const {
  printLine("\nGetting Projection...");
  takeProjectionOf(layer_, header_.projection);
  return header_.projection;
}

// In a layer in degrees `metres` has no effect: 0.5 gives 0.5 only where the projection isn't
// geographic.
double FeatureReader::tolerance(double metres) const {
  return isGeographic(projection()) ? sameCoordinate : metres;
}

FeatureWriter::FeatureWriter(const std::string& name, std::string_view letters,
                             std::vector<GisField> fields, int decimals)
    : layer_(gisOpenLayer(name, LayerMode::output, letters)) {
  // No projection is passed on, so gisWriteHeader takes the output projection of the settings,
  // which has to be set before the writer is made.
  gisWriteHeader(layer_, {.fields = std::move(fields), .decimals = decimals});
}

void FeatureWriter::write(GisKind kind, std::span<const Point> points, const GisRecord& record) {
  // Clears the parts and the text of the previous object: what is written here has one part.
  gisInitialiseObject(object_);
  object_.kind = kind;
  object_.points.assign(points.begin(), points.end());
  gisWriteObject(layer_, object_, record);
}

}  // namespace vortan
