/*
 * Picks datasets from the list of an XMDF file by the folder in their path and reads their times
 * into MESH_RESULT_TYPE. The finders return pointers into file.datasets, so the file object must
 * outlive every XmdfFolders and XmdfTime made from it. Control goes from a finder to
 * xmdf_find_time, which turns the options into a dataset and a timestep, and on to xmdf_get_data,
 * which reads that one. A folder without a dataset stays null until openDataset ends the run for
 * it.
 */
#include "library/resultcast/xmdf_folders.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "common/files/open_file.h"
#include "common/files/run.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "library/resultcast/dataset_operations.h"

namespace vortan::resultcast {
namespace {

// In the order of testing.
struct Folder {
  // With a slash on both sides only a whole folder name fits, not a dataset that is itself called
  // "Maximums" at the end of the path.
  std::string_view inPath;
  const XMDF_DATASET_TYPE* XmdfFolders::*dataset;
};
// The first entry that fits wins: "run/Temporal/Maximums/Depth" holds two of these names and
// counts as a maximum.
constexpr Folder folders[] = {{"/Maximums/", &XmdfFolders::maximums},
                              {"/Temporal/", &XmdfFolders::temporal},
                              {"/Minimums/", &XmdfFolders::minimums},
                              {"/Times/", &XmdfFolders::times}};

// Ends the run for a path without any of the four folders, so call it only for datasets that must
// lie in one.
const Folder& folderOf(const XMDF_DATASET_TYPE& dataset) {
  for (const Folder& folder : folders)
    if (strContainsNoCase(dataset.path, folder.inPath)) return folder;
  failRun(joined("ERROR - Unknown Data Folder: \"", dataset.path, "\"."),
          "Expecting one of: Maximums, Minimums, Times or Temporal.",
          "If file has not been written by VORTAN, other folders can be accessed by specifying the "
          "path (-path)");
}

// What the options ask for; the maximum, when they don't say.
ResultTime::Kind wantedKind(const CAST_OPTIONS& options) {
  using enum ResultTime::Kind;
  // The float serves only to recognise the codes. xmdf_find_time searches with the option itself.
  return options.outputTime ? timeFromCode(static_cast<float>(*options.outputTime)).kind : maximum;
}

// Takes a pointer, so that the test for a folder without a dataset stands in one place: callers
// pass on what a finder left null.
XmdfDataset openDataset(const XMDF_FILE_TYPE& file, const XMDF_DATASET_TYPE* dataset) {
  if (!dataset) failRun(joined("ERROR - No dataset of the wanted folder found in ", file.name));
  printLine("\nGetting data from group: ", dataset->path);
  return orFail(joined("ERROR - Unable to open group ", dataset->path, " in ", file.name),
                [&] { return XmdfDataset(file.id, dataset->path); });
}

// The timestep counts from 0 and must be less than the number of times of the dataset. An error
// while reading names both dataset and file.
MESH_RESULT_TYPE readTimestep(const XMDF_FILE_TYPE& file, const XmdfDataset& data,
                              const XMDF_DATASET_TYPE& dataset, std::size_t timestep) {
  return orFail(joined("ERROR - Reading data of ", dataset.path, " while reading ", file.name),
                [&] {
                  MESH_RESULT_TYPE result = xmdf_get_data_time(data, timestep, data.activeCount());
                  result.datasetName = dataset.name;
                  result.time = xmdf_get_times(dataset, data)[timestep];
                  return result;
                });
}

}  // namespace

XmdfTypeDatasets xmdf_find_type_datasets(const XMDF_FILE_TYPE& file, std::string_view text,
                                         bool byPath) {
  printLine("\nSearching specified xmdf type in \"", file.name, "\".");
  XmdfTypeDatasets found;
  std::array isThere{false, false};  // a scalar one, a vector
  for (const XMDF_DATASET_TYPE& dataset : file.datasets) {
    if (!strContainsNoCase(dataset.path, text)) continue;
    printLine("   Found: \"", dataset.path, "\".");
    XmdfFolders& ofKind = dataset.isVector ? found.vectors : found.scalars;
    // folderOf is asked only without `byPath`, as it would end the run for a path outside the four
    // folders. A later dataset for the same folder replaces the earlier one.
    ofKind.*(byPath ? &XmdfFolders::temporal : folderOf(dataset).dataset) = &dataset;
    isThere[dataset.isVector] = true;
  }
  // A type with only scalars or only vectors is fine and gets a warning below; the run ends only
  // when both are missing.
  if (!isThere[0] && !isThere[1])
    failRun(joined("ERROR - No datasets found of type \"", text, "\" found in ", file.name));
  for (const bool isVector : {false, true})
    if (!isThere[isVector])
      printLine("Warning - No ", isVector ? "vector" : "scalar", " datasets found of type \"", text,
                "\" .");
  return found;
}

XmdfFolders xmdf_find_water_level(const XMDF_FILE_TYPE& file) {
  printLine("\nSearching for water level datasets in ", file.name);
  XmdfFolders found;
  for (const XMDF_DATASET_TYPE& dataset : file.datasets) {
    if (dataset.isVector || !strContainsNoCase(dataset.path, "Water Level")) continue;
    printLine("   Found: \"", dataset.path, "\".");
    // A water level in another folder has been printed as found but is not kept, so `minimums` and
    // `times` stay null in the result.
    if (strContainsNoCase(dataset.path, "/Maximums/")) {
      found.maximums = &dataset;
    } else if (strContainsNoCase(dataset.path, "/Temporal/")) {
      found.temporal = &dataset;
    }
  }
  if (!found.maximums && !found.temporal)
    failRun("ERROR - Required water level data could not be found in " + file.name);
  for (const auto& [dataset, kind] :
       {std::pair(found.maximums, "maximum"), std::pair(found.temporal, "temporal")})
    if (!dataset)
      printLine("Warning - No ", kind, " water level dataset found for file: ", file.name);
  return found;
}

// For the maximum and the minimum nothing is opened: the timestep is 0 and the dataset may be
// null, which xmdf_get_data then reports. Only an output time needs the temporal dataset open, to
// search its times.
XmdfTime xmdf_find_time(const XMDF_FILE_TYPE& file, const XmdfFolders& datasets,
                        const CAST_OPTIONS& options) {
  const ResultTime::Kind wanted = wantedKind(options);
  if (wanted == ResultTime::Kind::peak)
    failRun("ERROR - Should not be here (extract vector for /times/) ");
  if (wanted == ResultTime::Kind::maximum) return {datasets.maximums};
  if (wanted == ResultTime::Kind::minimum) return {datasets.minimums};
  const XmdfDataset data = openDataset(file, datasets.temporal);
  return {datasets.temporal,
          xmdf_find_closest_time(xmdf_get_times(*datasets.temporal, data, options.timesInSeconds),
                                 *options.outputTime, options)};
}

MESH_RESULT_TYPE xmdf_get_data(const XMDF_FILE_TYPE& file, const XmdfTime& time) {
  // Comes first because it ends the run for a null dataset, which the next line would dereference.
  const XmdfDataset data = openDataset(file, time.dataset);
  if (time.dataset->isIn("Times") && data.times().size() != 1)
    failRun("ERROR - Multiple output times exits, expecting 1.");
  return readTimestep(file, data, *time.dataset, time.timestep);
}

// Opens the dataset once and reads one timestep after the other into the running maximum, so that
// not all times are in memory together. Without any times the result is what MaximumDataset starts
// with.
MESH_RESULT_TYPE xmdf_get_temporal_maximum(const XMDF_FILE_TYPE& file,
                                           const XMDF_DATASET_TYPE& dataset) {
  const XmdfDataset data = openDataset(file, &dataset);
  MaximumDataset maximum;
  for (std::size_t i = 0; i < data.times().size(); ++i)
    dataset_update_maximum(readTimestep(file, data, dataset, i), maximum);
  return maximum.dataset;
}

MESH_RESULT_TYPE xmdf_get_difference_data(const XMDF_FILE_TYPE& file, const XmdfFolders& levels,
                                          const CAST_OPTIONS& options) {
  // Refuses the kinds that have no water level before anything is opened. What remains is the
  // maximum, also when no output time is given, or an output time: the two folders that
  // xmdf_find_water_level fills.
  const ResultTime::Kind wanted = wantedKind(options);
  if (wanted == ResultTime::Kind::minimum)
    failRun("ERROR - Minimums data not supported for difference.");
  if (wanted == ResultTime::Kind::peak) failRun("ERROR - Times data not supported for difference.");
  return xmdf_get_data(file, xmdf_find_time(file, levels, options));
}

// Case doesn't matter. With "a.dat" and "b.dat" in the list, "B.DAT" gives 2 and adds nothing,
// while "c.dat" is added and gives 3.
std::size_t xmdf_number_output_file(std::vector<std::string>& outputs, const std::string& name) {
  const auto found = std::ranges::find_if(
      outputs, [&](const std::string& output) { return strEqualNoCase(output, name); });
  // Taken before push_back, which may move the elements and make `found` invalid. For a new name
  // `found` is the end, so the number is already that of the entry to be added.
  const auto number = static_cast<std::size_t>(found - outputs.begin()) + 1;
  if (found == outputs.end()) {
    outputs.push_back(name);
    printLine("\nNew Output File Detected: ", name);
  }
  return number;
}

void xmdf_write_info_file(const XMDF_FILE_TYPE& file) {
  OutputText info(file.name + "_xmdf_info.txt");
  const auto writeCount = [&](std::string line, std::int64_t count) {
    appendFixed(line, count, 3);
    info->writeLine(line);
  };
  info->writeLine(file.name);
  // Goes through the datasets twice, first for the vectors, then for the scalars. Each one is
  // opened for its times, so a single dataset that can't be opened ends the run.
  for (const bool isVector : {true, false}) {
    info->writeLine(isVector ? "\nVector Datasets" : "\nScalar Datasets");
    writeCount("Number Datasets: ",
               std::ranges::count(file.datasets, isVector, &XMDF_DATASET_TYPE::isVector));
    for (const XMDF_DATASET_TYPE& dataset : file.datasets) {
      if (dataset.isVector != isVector) continue;
      const XmdfDataset data = openDataset(file, &dataset);
      info->writeLine("\n" + dataset.path);
      writeCount("Num Times", std::ssize(data.times()));
      for (const double time : data.times()) {
        std::string line;
        appendFixed(line, time, 15, 3);
        info->writeLine(line);
      }
    }
  }
  info.close();
}

}  // namespace vortan::resultcast
