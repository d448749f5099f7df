// The samples along cross-sections: their places, their values from grids, and their tables.
#include <algorithm>
#include <atomic>
#include <cmath>

#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "host/threads.h"
#include "tools/cellmorph/channels/channels.h"
#include "tools/cellmorph/inputs.h"
#include "tools/cellmorph/sampling.h"

namespace vortan::cellmorph {
namespace {

// Places samples along the sections, fills them from grids and writes them as tables.
// xs_insert_vertices must come first, then xs_sample_grid once for each grid, then fillGaps and
// xs_write_csv. The samples kept in each section carry the state between these calls: a grid
// changes those for which it has a value and leaves the rest as earlier grids set them.
bool hasMethod(const XS_SECTION_TYPE& section, std::string_view method) {
  return strContainsNoCase(section.buffer_method, method);
}

// Called for all extracted sections before the parallel loop starts, so errors and warnings come
// from one thread and in the order of the sections. Clearing the method also means that the next
// elevation grid doesn't repeat the warning.
void prepareForSampling(XS_SECTION_TYPE& section, GridUse use) {
  if (section.samples.empty())
    failRun(
        "ERROR - Vertices have not been defined use \"Set XS dx\" before any read grid commands.");
  if (use != GridUse::elevations || !hasMethod(section, "Perp")) return;
  msgWrite(1, joined("WARNING - The perpendicular method is not available. Cross-section \"",
                     section.attributes.Source, "\" takes the nearest cells."));
  section.buffer_method.clear();
}

// A point outside the grid gives noValue, which sampleSection takes as leave the sample as it is.
float nearestValue(const Grid& grid, Point p) {
  const Cell cell = cellWithNearestCorner(grid, p.x, p.y);
  return holdsCell(grid, cell) ? grid.at(cell.row, cell.column) : noValue;
}

// Cells count by their upper right corners, so the lowest lies one cell above the origin. With
// origin 0, dx 10 and 5 columns the corners run from 10 to 50: a distance of 5 around 22 stays
// within, around 14 it reaches 9 and is beyond.
bool reachesBeyond(const GridHeader& grid, Point p, double distance) {
  const auto isBeyond = [&](double coordinate, double origin, std::int64_t cells) {
    return coordinate - distance < origin + grid.dx ||
           coordinate + distance > origin + static_cast<double>(cells) * grid.dx;
  };
  return isBeyond(p.x, grid.xll, grid.columns) || isBeyond(p.y, grid.yll, grid.rows);
}

float valueAround(const Grid& grid, Sample& sample, const XS_SECTION_TYPE& section) {
  const Point p = sample.position;
  // The buffer distance is a diameter: 8 searches 4 to each side.
  const float radius = 0.5F * section.buffer_distance;
  // True if the point itself lies off this grid, though its circle may still reach in.
  const bool isBeside = !holdsCell(grid, cellWithNearestCorner(grid, p.x, p.y));
  // A grid that holds only a part of the circle doesn't replace what another has given, unless that
  // was the tile beside the point's own.
  const bool isReplaced = sample.isBeside && !isBeside;
  // Say tile A lies beside the point and gives a value first. Tile B, which holds the point, then
  // replaces it even if the circle reaches beyond B. A further tile that holds only a part of the
  // circle changes nothing.
  if (hasValue(sample.z) && !isReplaced && reachesBeyond(grid, p, radius)) return noValue;
  Choice choice(section.extraction_method);
  forEachCellInside(grid, searchPolygon(p, radius), Lattice::upperRightCorner,
                    [&](std::int64_t row, std::int64_t column) {
                      choice.add(grid.at(row, column), {row, column});
                    });
  // A small circle may lie between the corners of large cells.
  const float value = choice.count() > 0 ? choice.value() : nearestValue(grid, p);
  // Noted only with a value, so that a grid without data here doesn't alter what is known about
  // the earlier one.
  if (hasValue(value)) sample.isBeside = isBeside;
  return value;
}

// How many samples got a value.
std::int64_t sampleSection(const Grid& grid, XS_SECTION_TYPE& section, GridUse use) {
  const bool isElevation = use == GridUse::elevations;
  // Materials come from the nearest cell even in a buffered section: the average of materials 2
  // and 4 would be 3, a different material.
  const bool takesBuffer = isElevation && hasMethod(section, "Buffer");
  std::int64_t updated = 0;
  for (Sample& sample : section.samples) {
    const float value =
        takesBuffer ? valueAround(grid, sample, section) : nearestValue(grid, sample.position);
    if (!hasValue(value)) continue;
    (isElevation ? sample.z : sample.mat) = value;
    ++updated;
  }
  return updated;
}

}  // namespace

void xs_insert_vertices(std::vector<XS_SECTION_TYPE>& sections, float spacing, float material) {
  printLine("\nInserting additional vertices along sections...");
  std::int64_t number = 0;
  for (XS_SECTION_TYPE& section : sections) {
    const float own = section.attributes.Z_Increment;
    // With a cell size of 10, an increment of 5 gives 5, 0 gives 10, and -1 gives 0.
    const float wanted = own < 0 ? 0 : own > 0 ? own : spacing;  // 0: the vertices alone
    // Calling this again starts afresh and drops the values sampled so far.
    section.samples.clear();
    for (const Point p : withVerticesInserted(section.line, wanted, ++number))
      section.samples.push_back({p, noValue, material});
  }
  printLine("   Done");
}

void xs_sample_grid(const DataName& name, std::vector<XS_SECTION_TYPE>& sections, GridUse use,
                    int format) {
  const bool isElevation = use == GridUse::elevations;
  const Grid grid = readGrid(
      name, {.memoryFor = {isElevation ? "storing elevation grid" : "storing materials grid"},
             .format = format});
  printLine("\nFinished reading grid.");
  printLine("\nExtracting sections from grid...");
  for (XS_SECTION_TYPE& section : sections)
    if (section.extract) prepareForSampling(section, use);
  // Atomic because sections are sampled in parallel and all add to it. The samples need no lock,
  // as each task changes its own section alone.
  std::atomic<std::int64_t> updated = 0;
  inAnyOrder(std::ssize(sections), [&](std::int64_t number) {
    XS_SECTION_TYPE& section = sections[static_cast<std::size_t>(number)];
    if (section.extract) updated += sampleSection(grid, section, use);
  });
  printLine("   Done");
  printLine("\nUpdated ", strFromInt(updated), " vertices.");
  printLine("\nDeallocating grid memory...");
  printLine("   Done");
  printLine("\nFinished processing grid.");
}

// Gaps are filled in all sections, but counted only in extracted ones, the others having no table.
// Without material grids the materials are filled silently.
void fillGaps(std::vector<XS_SECTION_TYPE>& sections, bool withMaterials) {
  const auto fill = [&](float Sample::*value, std::string_view what, bool isNeeded) {
    constexpr float missing = -9999;
    std::int64_t points = 0, gaps = 0;
    for (XS_SECTION_TYPE& section : sections) {
      // Makes a section count once, however many points it lacks: one with three gaps and one with
      // none give 3 points and 1 cross-section.
      const std::int64_t before = points;
      for (Sample& sample : section.samples) {
        if (hasValue(sample.*value)) continue;
        sample.*value = missing;
        if (section.extract) ++points;
      }
      if (points > before) ++gaps;
    }
    if (points > 0 && isNeeded)
      msgWrite(1, joined("WARNING - ", what, " at some places, which get -9999. Points: ",
                         strFromInt(points), " Cross-sections: ", strFromInt(gaps)));
  };
  fill(&Sample::z, "No grid gives an elevation", true);
  fill(&Sample::mat, "Nothing gives a material", withMaterials);
}

void xs_write_csv(const std::vector<XS_SECTION_TYPE>& sections, bool withMaterials) {
  // Shared by the calls of writeTable to reuse its memory, which works because the tables are
  // written one after another.
  std::vector<Point> line;
  const auto writeTable = [&](const XS_SECTION_TYPE& section) {
    const std::vector<Sample>& samples = section.samples;
    line.clear();
    for (const Sample& sample : samples) line.push_back(sample.position);
    const std::vector<double> chainages = chainagesAlong(line);
    const int decimals = decimalsForSteps(averageStep(line), 3);
    writeSectionTable(section.tableFile,
                      withMaterials ? R"("Chainage","Z","Mat")" : R"("Chainage","Z")",
                      samples.size(), [&](std::string& row, std::size_t i) {
                        // The width of 8 has to match the beginnings listed in beginningsOfTables,
                        // so change both together.
                        appendFixed(row, chainages[i], 8, decimals);
                        row += ',';
                        appendFixed(row, samples[i].z, 8, 3);
                        // Ends the row where the heading ends, so that both have the same columns.
                        if (!withMaterials) return;
                        row += ',';
                        appendFixed(row, std::int64_t{std::llround(samples[i].mat)}, 8);
                      });
  };
  for (const XS_SECTION_TYPE& section : sections) {
    // A kept table is left as it is on disk.
    if (!section.extract || section.keepsTable) continue;
    printLine("Writing cross-section data to: ", section.attributes.Source);
    writeTable(section);
  }
}

}  // namespace vortan::cellmorph
