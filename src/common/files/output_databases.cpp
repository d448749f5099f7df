#include "common/files/output_databases.h"

#include "common/files/data_name.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/text/text.h"

namespace vortan {
namespace {

using Folder = std::string OutputDatabases::*;

struct Group {
  Folder folder;
  std::string_view suffix;
  Folder twin = nullptr;  // where both are one folder, they have one database
  std::string_view commonSuffix = {};
};
// The first whose folder fits counts.
constexpr Group groups[] = {
    {&OutputDatabases::gisLogFolder, "_Log"},
    {&OutputDatabases::gisResults2DFolder, "_Results2D", &OutputDatabases::gisResults1DFolder,
     "_Results"},
    {&OutputDatabases::gisResults1DFolder, "_Results1D"},
    {&OutputDatabases::gisPlotFolder, "_PLOT"},
    {&OutputDatabases::gisCheck2DFolder, "_Check2D", &OutputDatabases::gisCheck1DFolder, "_Check"},
    {&OutputDatabases::gisCheck1DFolder, "_Check1D"},
    {&OutputDatabases::gisGridFolder, "_Grid"},
};

std::string_view suffixFor(std::string_view folder) {
  const auto isFolder = [&](Folder member) {
    const std::string& name = outputDatabases().*member;
    return !strIsBlank(name) && pathSame(pathWithSeparator(name), folder);
  };
  for (const Group& group : groups)
    if (isFolder(group.folder))
      return group.twin && isFolder(group.twin) ? group.commonSuffix : group.suffix;
  return "";
}

}  // namespace

OutputDatabases& outputDatabases() {
  static OutputDatabases databases;
  static const RunSettings ofRun(databases);
  return databases;
}

std::string gpkgOutputDatabaseName(std::string_view reference) {
  const std::string& stem = outputDatabases().stem;
  if (strIsBlank(stem)) return std::string(reference);
  const DataName name = reference;
  if (name.format() != ".gpkg") return std::string(reference);
  const std::string folder = pathFolder(name.stem);
  return DataName(joined(folder, stem, suffixFor(folder), ".gpkg"), name.layer).text();
}

}  // namespace vortan
