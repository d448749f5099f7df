#include "common/gpkg/columns.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan {
namespace {

struct DeclaredType {
  std::string_view part;  // that the declaration holds
  GisFieldType type;
};
// The first that fits decides. Whatever is none of these is text.
constexpr DeclaredType declaredTypes[] = {{"BOOL", GisFieldType::logical},
                                          {"TINYINT", GisFieldType::smallInteger},
                                          {"SMALLINT", GisFieldType::smallInteger},
                                          {"INT", GisFieldType::integer},
                                          {"LONG", GisFieldType::integer},
                                          {"REAL", GisFieldType::real},
                                          {"FLOA", GisFieldType::real},
                                          {"DOUB", GisFieldType::real},
                                          {"DEC", GisFieldType::real},
                                          {"NUM", GisFieldType::real},
                                          {"DATETIME", GisFieldType::dateTime},
                                          {"TIMESTAMP", GisFieldType::dateTime},
                                          {"DATE", GisFieldType::date}};

// Dates are digits in a record, 20240301123000000, and "2024-03-01T12:30:00.000Z" in the file.
constexpr std::string_view datePattern = "0000-00-00", dateTimePattern = "0000-00-00T00:00:00.000Z";

bool isDigit(char character) { return character >= '0' && character <= '9'; }

void appendDigits(std::string& record, std::string_view date, std::string_view pattern) {
  const std::size_t begin = record.size();
  std::ranges::copy_if(date.substr(0, pattern.size()), std::back_inserter(record), isDigit);
  const auto wanted = static_cast<std::size_t>(std::ranges::count_if(pattern, isDigit));
  if (record.size() > begin) record.resize(begin + wanted, '0');
}

// A text that is no date passes as it is.
std::string_view spelledOut(std::string_view value, std::string_view pattern, std::string& buffer) {
  std::string digits;
  std::ranges::copy_if(value, std::back_inserter(digits), isDigit);
  if (digits.size() < 8) return value;
  buffer = pattern;
  std::size_t next = 0;
  for (char& character : buffer)
    if (isDigit(character) && next < digits.size()) character = digits[next++];
  return buffer;
}

bool readInteger(std::string_view text, std::int64_t& value) {
  const char* end = text.data() + text.size();
  if (std::from_chars(text.data(), end, value).ptr == end) return true;
  double number;
  if (parseNumber(text.data(), end, number) != end || std::abs(number) >= 9e18 ||
      number != std::floor(number))
    return false;
  value = static_cast<std::int64_t>(number);
  return true;
}

bool isTrue(std::string_view text) {
  return std::string_view("TtYy1").find(text.front()) != std::string_view::npos;
}

GisField fieldOf(std::string name, std::string_view declaredType) {
  GisField field{.name = std::move(name)};
  for (const DeclaredType& row : declaredTypes) {
    if (!strContainsNoCase(declaredType, row.part)) continue;
    field.type = row.type;
    return field;
  }
  const std::size_t bracket = declaredType.find('(');
  if (bracket != std::string_view::npos)
    std::from_chars(declaredType.data() + bracket + 1, declaredType.data() + declaredType.size(),
                    field.width);
  return field;
}

}  // namespace

std::vector<GisField> gpkgTableColumns(const GPKG_TABLE& table) {
  std::vector<GisField> fields;
  SQLITE_STATEMENT columns(table.connection(), "SELECT name, type FROM pragma_table_info(?)");
  columns.bind(1, table.name);
  while (columns.step()) {
    std::string name(columns.text(0));
    if (strEqualNoCase(name, table.keyColumn) || strEqualNoCase(name, table.geometryColumn))
      continue;
    fields.push_back(fieldOf(std::move(name), columns.text(1)));
  }
  return fields;
}

GisField gpkgStoredField(GisField field) {
  constexpr int mostDigits = 18;  // of a 64-bit integer, whatever they are
  if (field.type == GisFieldType::decimal) {
    const bool isInteger = field.decimals == 0 && field.width > 0 && field.width <= mostDigits;
    field.type = isInteger ? GisFieldType::integer : GisFieldType::real;
  }
  return field;
}

std::string gpkgTypeOf(const GisField& field) {
  switch (field.type) {
    case GisFieldType::logical:
      return "BOOLEAN";
    case GisFieldType::smallInteger:
      return "SMALLINT";
    case GisFieldType::integer:
    case GisFieldType::largeInteger:
      return "INTEGER";
    case GisFieldType::real:
    case GisFieldType::decimal:
      return "DOUBLE";
    case GisFieldType::date:
      return "DATE";
    case GisFieldType::dateTime:
      return "DATETIME";
    case GisFieldType::character:
    case GisFieldType::time:
      break;
  }
  return field.width > 0 ? joined("TEXT(", strFromInt(field.width), ")") : "TEXT";
}

void gpkgAppendValue(std::string& record, GisFieldType type, const SQLITE_STATEMENT& row,
                     int column) {
  using Type = SQLITE_STATEMENT::Type;
  const Type stored = row.type(column);
  switch (type) {
    case GisFieldType::character:
    case GisFieldType::time:
      return appendQuoted(record, stored == Type::blob ? std::string_view() : row.text(column));
    case GisFieldType::date:
      return appendDigits(record, row.text(column), datePattern);
    case GisFieldType::dateTime:
      return appendDigits(record, row.text(column), dateTimePattern);
    case GisFieldType::logical:
      if (stored != Type::null) record += row.integer(column) != 0 ? "\"T\"" : "\"F\"";
      return;
    default:  // NULL leaves the value out: a missing level isn't 0
      if (stored == Type::real)
        record += shortestText(row.real(column));
      else if (stored != Type::null)
        record += strFromInt(row.integer(column));
  }
}

void gpkgBindValue(SQLITE_STATEMENT& statement, int parameter, GisFieldType type,
                   const RecordSplitter::Value& value, std::string& buffer) {
  const std::string_view text = value.text;
  if (text.empty() && !(value.quoted && type == GisFieldType::character))
    return statement.bind(parameter, nullptr);
  std::int64_t integer = 0;
  double real = 0;
  switch (type) {
    case GisFieldType::character:
    case GisFieldType::time:
      return statement.bind(parameter, text);
    case GisFieldType::date:
      return statement.bind(parameter, spelledOut(text, datePattern, buffer));
    case GisFieldType::dateTime:
      return statement.bind(parameter, spelledOut(text, dateTimePattern, buffer));
    case GisFieldType::logical:
      return statement.bind(parameter, isTrue(text));
    case GisFieldType::real:
    case GisFieldType::decimal:
      if (parseNumber(text.data(), text.data() + text.size(), real) == text.data()) break;
      return statement.bind(parameter, real);
    default:
      if (!readInteger(text, integer)) break;
      return statement.bind(parameter, integer);
  }
  statement.bind(parameter, nullptr);
}

}  // namespace vortan
