// -lp: a long profile of a channel along each line of a layer, with its invert and both banks.
#include <algorithm>
#include <functional>
#include <optional>

#include "common/files/paths.h"
#include "common/geometry/lines.h"
#include "common/geometry/measures.h"
#include "common/gis/features.h"
#include "common/gis/formats.h"
#include "common/gis/record.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/operations.h"
#include "tools/cellmorph/sampling.h"
#include "tools/cellmorph/tables.h"

namespace vortan::cellmorph {
namespace {

// One value looked for on a transect. Without a better sample on the way, value stays at the
// number the search began with and position stays empty, so position, not value, tells whether
// anything was found.
struct Sample {
  float value;
  std::optional<Point> position;  // of the sample that gave the value
  // Only meaningful when position is set; profilePoint uses it to move the invert to the middle of
  // its cell.
  Cell cell{};
};

struct ProfileLine {
  std::string name;
  std::vector<Point> vertices;
  // Computed from vertices, which must stay declared above it: members are initialised in order of
  // declaration. run gives only the name and the vertices, already with the inserted ones, so this
  // is the spacing after insertion.
  double step = averageStep(vertices);  // says how many decimals chainages need
};

// The result for one vertex of a line: its distance along the line and the three samples found
// across it there.
struct ProfilePoint {
  double chainage;
  Sample invert, left, right;
};

// Where on a transect each value is looked for.
struct Search {
  // Ranges of sample numbers along the transect: 0 is shared by both banks, positive numbers lie
  // on the left and negative ones on the right.
  Samples invert, left, right;
};

// The first of equal values is kept.
template <typename Better>
Sample bestSample(const Grid& grid, const Transect& across, Samples samples, float start,
                  Better better) {
  // The start must be worse than every real value, since a sample replaces it only by being
  // better. A transect without such a sample returns the start and no position.
  Sample best{start, {}};
  forEachSample(grid, across, samples, [&](float value, Cell cell, Point position) {
    // The comparisons passed in are strict, so a later equal value doesn't replace an earlier one:
    // of 3.2, 2.9, 2.9 the invert keeps the second sample.
    if (better(value, best.value)) best = {value, position, cell};
  });
  return best;
}

// The invert is the lowest value in its range, sought downwards from 99999; each bank is the
// highest in its own, sought upwards from -99999.
ProfilePoint profilePoint(const Grid& grid, const Transect& across, const Search& search,
                          double chainage) {
  ProfilePoint p{chainage, bestSample(grid, across, search.invert, 99999, std::less<>{}),
                 bestSample(grid, across, search.left, -99999, std::greater<>{}),
                 bestSample(grid, across, search.right, -99999, std::greater<>{})};
  // Only the invert moves to the centre of its cell; the banks keep the place on the transect
  // where they were sampled. The test matters because without a find the cell is just the default
  // one.
  if (p.invert.position) p.invert.position = cellCentre(grid, p.invert.cell);
  return p;
}

// Only warns: the vertices stay as they are, and each still gets its row in the profile. Chainages
// must have one entry for each vertex.
void warnOfDuplicates(std::span<const Point> line, const std::vector<double>& chainages,
                      std::string_view name, double cellSize) {
  // Starts at 1 because each vertex is compared with the one before it, whose chainage is the one
  // printed.
  for (std::size_t v = 1; v < line.size(); ++v) {
    if (!isDuplicateVertex(line, v, cellSize)) continue;
    printLine(
        "\nWARNING - Duplicate Vertices along line.  This may cause issues with determining "
        "angles.");
    printLine("  Profile: ", name, " Chainage: ", strFromReal(static_cast<float>(chainages[v - 1])),
              " Calculated Distance: ", strFromReal(point_distance(line[v - 1], line[v])));
  }
}

// ---- The check layer

GisRecord checkRecord(float elevation, std::string_view type, const ProfileLine& line,
                      double chainage) {
  // The decimals of the chainage follow the average step, so that closely spaced points can still
  // be told apart.
  return {{elevation, 9, 3}, type, line.name, {chainage, 12, decimalsForSteps(line.step, 3)}};
}

// Draws the three ranges that are searched, whether or not anything is found in them. They have no
// elevation of their own and carry 99999 instead.
void writeTransects(FeatureWriter& check, const Transect& across, const Search& search,
                    const ProfileLine& line, double chainage) {
  const auto write = [&](std::int64_t first, std::int64_t last, std::string_view type) {
    check.writeLine(across.at(first), across.at(last), checkRecord(99999, type, line, chainage));
  };
  write(search.invert.first, search.invert.last, "Invert");
  write(search.left.first, search.left.last, "Left Bank");
  // Last comes before first because the right range runs from a negative number to 0: both bank
  // lines are thus drawn outwards from the vertex.
  write(search.right.last, search.right.first, "Right Bank");
}

// Two passes over the profile, so that all inverts of a line come before its banks in the layer.
void writeSamples(FeatureWriter& check, const std::vector<ProfilePoint>& profile,
                  const ProfileLine& line) {
  const auto write = [&](const Sample& sample, std::string_view type, double chainage,
                         std::string_view style) {
    // Without a position nothing was found, and the start value must not appear as a point.
    if (!sample.position) return;
    check.style(style);
    check.writePoint(*sample.position, checkRecord(sample.value, type, line, chainage));
  };
  for (const ProfilePoint& p : profile)
    write(p.invert, "Invert", p.chainage, "    Symbol (37,255,12)");
  for (const ProfilePoint& p : profile) {
    write(p.left, "Left Bank", p.chainage, "    Symbol (36,16711680,12)");
    write(p.right, "Right Bank", p.chainage, "    Symbol (36,15774720,12)");
  }
}

// ---- Names and files

std::string checkLayerName(const Settings& settings) {
  const DataName lines = settings.profileLayer;
  return settings.outputName.empty() ? lines.beside("_LP_check").text()
                                     : specifiedLayer(settings.outputName, lines);
}

// Empty unless the check layer was asked for; the callers test this before they write. The order
// of the fields must match the record built by checkRecord.
std::optional<FeatureWriter> openCheckLayer(const Settings& settings) {
  if (!settings.check) return {};
  return std::make_optional<FeatureWriter>(
      checkLayerName(settings), "PL",
      std::vector<GisField>{{"Elevation", GisFieldType::real},
                            {"Type", GisFieldType::character, 250},
                            {"Label", GisFieldType::character, 250},
                            {"Chainage", GisFieldType::real}});
}

// What the names of the profiles begin with.
std::string profileStem(const Settings& settings) {
  const DataName lines = settings.profileLayer;
  // A layer inside a file lends its own name; a file without one lends its stem.
  if (settings.outputName.empty()) return lines.layer.empty() ? lines.stem : lines.layer;
  printLine("\nUsing specified output file: ", settings.outputName);
  return DataName(givenLayerName(settings.outputName, lines)).stem;
}

// One row for each vertex. Where nothing was found, the start values go into the row: 99999 for
// the invert, -99999 for a bank.
void writeProfile(const std::string& name, const std::vector<ProfilePoint>& profile, int decimals) {
  OutputTable file(name, R"("Chainage","Invert","Left Bank","Right Bank")");
  for (const ProfilePoint& p : profile)
    file->writeLine(recordLine({{p.chainage, 12, decimals},
                                {p.invert.value, 8, 3},
                                {p.left.value, 8, 3},
                                {p.right.value, 8, 3}}));
  file.close();
}

// What the grid has beside each vertex. The check layer, if there is one, shows where it was found.
std::vector<ProfilePoint> profileAlong(const ProfileLine& line, const Grid& grid,
                                       const Search& search, std::optional<FeatureWriter>& check) {
  printLine("\nPre process line information...");
  const std::vector<Point>& vertices = line.vertices;
  // Chainages and neighbours are both looked up by the vertex number below, so they must come from
  // this same list of vertices.
  const std::vector<double> chainages = chainagesAlong(vertices);
  const std::vector<Neighbours> neighbours = neighboursAlong(vertices);
  warnOfDuplicates(vertices, chainages, line.name, grid.dx);
  printLine("   Done.");

  printLine("\nExtracting elevations...");
  // writeSamples leaves a symbol set after the previous line; this clears it before the transects
  // are written.
  if (check) check->style("");
  std::vector<ProfilePoint> profile;
  profile.reserve(vertices.size());
  for (std::size_t v = 0; v < vertices.size(); ++v) {
    // The transect takes its direction from the vertices on either side, which is why
    // near-duplicate vertices are warned of first.
    const Transect across(vertices[v], neighbours[v].direction(), grid);
    if (check) writeTransects(*check, across, search, line, chainages[v]);
    profile.push_back(profilePoint(grid, across, search, chainages[v]));
  }
  // Looks only at the inverts: a line whose banks alone have values is warned of too.
  if (std::ranges::none_of(profile, [](const auto& p) { return p.invert.position.has_value(); }))
    msgWrite(1, joined("WARNING - No value lies along ", line.name,
                       ". Is it in the same place as the grid?"));
  return profile;
}

// Works through the layer line by line: vertices are inserted, the grid is searched across each
// one, then the table and the check points are written. The grid and the search ranges are the
// same for all lines.
void run(const Settings& settings) {
  printLine("\nProcessing long profile extract.");
  printLine("\nUsing a spacing along the line of ", strFromReal(settings.lpmd));
  printLine("   Use -lpmd<distance> input argument to modify.");
  printLine("\nUsing search distance of ", strFromReal(settings.cpsd));
  printLine("   Use -cpsd<distance> input argument to modify.");
  printLine("\nLong Profile input file: ", settings.profileLayer);

  FeatureReader lines(settings.profileLayer);
  lines.get_layer_projection();
  std::optional<FeatureWriter> check = openCheckLayer(settings);
  const std::string stem = profileStem(settings);
  const Grid grid = readInputGrid(settings);
  const std::int64_t halfWay = samplesTo(0.5f * settings.cpsd, grid);
  const std::int64_t wholeWay = samplesTo(settings.cpsd, grid);
  // The banks reach the full search distance to their side and the invert half of it to both
  // sides. With 5 and 10 samples, the invert has -5 to 5, the left bank 0 to 10 and the right bank
  // -10 to 0.
  const Search search{{-halfWay, halfWay}, {0, wholeWay}, {-wholeWay, 0}};

  printLine("\nSearching for Lines and Polylines...");
  for (std::int64_t count = 1; lines.next("L"); ++count) {
    const std::string name = lines.name();
    printLine("\nPolyline ", strFromInt(count), " with ", lines.vertexCount(), " nodes...");
    printLine("\nInserting vertices...");
    const ProfileLine line{name,
                           withVerticesInserted<double>(lines.points(), settings.lpmd, count)};
    printLine("   Done.");
    printLine("\nAllocate memory for processing of LP line: ", name);
    printLine("   Done.");
    const std::vector<ProfilePoint> profile = profileAlong(line, grid, search, check);
    // Each line has a table of its own, told apart by the line's name alone: stem "river" and name
    // "Main" give "river_Main.csv".
    writeProfile(joined(stem, "_", asFileName(name), ".csv"), profile,
                 decimalsForSteps(line.step, 2));
    // The transects of this line were written by profileAlong, so its points follow them.
    if (check) writeSamples(*check, profile, line);
    printLine("\nDeallocation of temporary memory.");
    printLine("   Done.");
  }
  lines.checkFound();
  if (check) check->close();
}

}  // namespace

// Samples a single grid, the first one named.
constexpr Operation operations::longProfiles = {.run = run, .inputs = Operation::first};

}  // namespace vortan::cellmorph
