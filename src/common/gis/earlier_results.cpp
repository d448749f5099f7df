#include "common/gis/earlier_results.h"

#include <algorithm>

#include "common/files/file_unit.h"
#include "common/files/paths.h"
#include "common/gis/dbase.h"
#include "common/gis/mif.h"
#include "common/gis/record.h"
#include "common/text/encodings.h"
#include "common/text/text.h"

namespace vortan {
namespace {

// In capitals where there is only that: "CREEK.SHP" lies beside "CREEK.DBF".
std::string companionOf(const std::string& file, std::string_view extension) {
  const std::string stem = pathStripExtension(file), name = joined(stem, extension);
  return findExactFile(name).empty() ? stem + strUpper(extension) : name;
}

// None when the file isn't understood.
std::vector<std::string> mifColumns(const std::string& name) {
  std::vector<std::string> columns;
  FileUnit file;
  if (!file.open(name, FileUnit::Access::read)) return columns;
  std::string_view line, rest;
  while (file.readLine(line) && !mifLineStartsWith(line, "COLUMNS", &rest)) {
  }
  while (file.readLine(line) && !mifLineStartsWith(line, "DATA", nullptr)) {
    line = strTrim(line);
    columns.emplace_back(line.substr(0, line.find_first_of(" \t")));
  }
  return columns;
}

std::vector<std::string> mifTexts(const std::string& name, std::string_view column) {
  std::vector<std::string> texts;
  const std::vector<std::string> columns = mifColumns(name);
  const auto found = std::ranges::find_if(
      columns, [&](std::string_view each) { return strEqualNoCase(each, column); });
  FileUnit mid;
  if (found == columns.end() || !mid.open(companionOf(name, ".mid"), FileUnit::Access::read))
    return texts;
  const auto index = static_cast<std::size_t>(found - columns.begin());
  RecordSplitter splitter;
  GisRecord record;
  for (std::string_view line; mid.readLine(line);) {
    splitter.split(line, '\t', columns.size(), record);
    texts.emplace_back(strTrim(record[index].text()));
  }
  return texts;
}

}  // namespace

std::vector<std::string> columnsOf(const std::string& file) {
  return pathExtension(file) == ".mif" ? mifColumns(file) : dbaseColumns(companionOf(file, ".dbf"));
}

bool hasColumns(const std::string& file, const std::vector<GisField>& fields) {
  const bool isMif = pathExtension(file) == ".mif";
  const std::vector<std::string> columns = columnsOf(file);
  // A dBASE file has the beginnings of longer names.
  return std::ranges::equal(columns, fields, [&](std::string_view column, const GisField& field) {
    const std::string name = strToIdentifier(field.name);
    return strEqualNoCase(strToIdentifier(column),
                          isMif ? name : std::string_view(name).substr(0, column.size()));
  });
}

std::vector<std::string> textsInColumn(const std::string& file, std::string_view column) {
  std::vector<std::string> texts = pathExtension(file) == ".mif"
                                       ? mifTexts(file, column)
                                       : dbaseTexts(companionOf(file, ".dbf"), column);
  std::ranges::for_each(texts, windowsLatin1ToUtf8);
  return texts;
}

std::string whyLayerStays(const std::string& file) {
  const std::vector<std::vector<GisField>>& own = gisSettings().ownColumns;
  const bool stays =
      !own.empty() && !findExactFile(file).empty() &&
      std::ranges::none_of(own, [&](const auto& fields) { return hasColumns(file, fields); });
  return stays ? "is a layer of another program" : "";
}

}  // namespace vortan
