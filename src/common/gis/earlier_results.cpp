#include "common/gis/earlier_results.h"

#include <algorithm>

#include "common/files/file_unit.h"
#include "common/files/paths.h"
#include "common/gis/dbase.h"
#include "common/gis/mif.h"
#include "common/text/text.h"

namespace vortan {
namespace {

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

}  // namespace

bool hasColumns(const std::string& file, const std::vector<GisField>& fields) {
  const bool isMif = pathExtension(file) == ".mif";
  const std::vector<std::string> columns =
      isMif ? mifColumns(file) : dbaseColumns(pathStripExtension(file) + ".dbf");
  // A dBASE file has the beginnings of longer names.
  return std::ranges::equal(columns, fields, [&](std::string_view column, const GisField& field) {
    const std::string name = strToIdentifier(field.name);
    return strEqualNoCase(strToIdentifier(column),
                          isMif ? name : std::string_view(name).substr(0, column.size()));
  });
}

std::string whyLayerStays(const std::string& file) {
  const std::vector<std::vector<GisField>>& own = gisSettings().ownColumns;
  const bool stays =
      !own.empty() && !findExactFile(file).empty() &&
      std::ranges::none_of(own, [&](const auto& fields) { return hasColumns(file, fields); });
  return stays ? "is a layer of another program" : "";
}

}  // namespace vortan
