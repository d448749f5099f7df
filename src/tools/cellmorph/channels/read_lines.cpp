// Reads cross-sections, branches and the connectors among them from layers of lines.
#include <algorithm>
#include <array>

#include "common/files/claims.h"
#include "common/files/paths.h"
#include "common/files/run.h"
#include "common/geometry/lines.h"
#include "common/gis/record.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"
#include "tools/cellmorph/channels/channels.h"

namespace vortan::cellmorph {
namespace {

// Turns layers of lines into the sections, branches and connectors of a RiverLines. Several layers
// can be read into the same one: each appends its lines, and its place in the list of layers
// becomes their file_index. LineReader steps through the lines and ends the run at one with too
// few attributes, and the helpers after it convert the columns by position.
constexpr std::size_t mostSections = 10000;
constexpr std::size_t mostBranches = 2000;
constexpr std::size_t mostConnectors = 2000;

// What a layer's lines must have.
struct Attributes {
  // The fewest columns a line may have; more are accepted.
  std::size_t count;
  std::string_view names;
  std::string_view unreadable;  // the ERROR without them
};
// Rows of tables are checked against this too. They pass, since a layer counts as one of tables
// only from 12 columns on.
constexpr Attributes ofSections = {
    7, "name, distance, split, extract, extraction method, buffer method, buffer distance",
    "ERROR - Reading following line in 1d_xs file:"};
constexpr Attributes ofBranches = {4, "name, roughness, UCS (T or F), form loss",
                                   "ERROR - Reading following line in branch file:"};

std::string countOf(std::size_t count) { return strFromInt(static_cast<std::int64_t>(count)); }

// The lines of one layer.
class LineReader : public FeatureReader {
 public:
  LineReader(const std::string& name, const Attributes& needed)
      : FeatureReader(name, {.noNumber = needed.unreadable}), needed_(needed) {}

  // Skips what isn't a line and returns false at the end of the layer. The columns are counted
  // here for each line, so the readers below can use the required ones without checking again.
  bool nextLine() {
    if (!next("L")) return false;
    if (fields().size() < needed_.count)
      failRun(needed_.unreadable, joined("\n", recordLine(record()), "\n"),
              joined("        Its attributes must be: ", needed_.names));
    return true;
  }
  // A column without a number counts as 0, which the callers treat as not given: a distance of 0
  // later becomes the grid's cell size.
  float numberOr0(std::size_t column) const { return number(column).value_or(0); }

 private:
  // A reference, so what is passed in must outlive the reader. ofSections and ofBranches do, being
  // constants of the namespace.
  const Attributes& needed_;
};

// Whatever isn't listed counts as true, even an empty text, so a section with blank columns is
// both split and extracted.
bool isFalse(std::string_view text) {
  constexpr std::array words{"F", "N", "False", "No", "0"};
  return std::ranges::any_of(words, [&](const char* word) { return strEqualNoCase(text, word); });
}

// The columns follow the order named in ofSections. Distance goes into Z_Increment, which
// xs_insert_vertices takes as the spacing of the samples.
void readCutLine(const LineReader& layer, XS_SECTION_TYPE& section) {
  section.attributes.Source = asFileBeside(layer.text(0));
  section.attributes.Z_Increment = layer.numberOr0(1);
  section.split = !isFalse(layer.text(2));
  section.extract = !isFalse(layer.text(3));
  section.extraction_method = layer.text(4);
  section.buffer_method = layer.text(5);
  section.buffer_distance = layer.numberOr0(6);
}

// A row of a layer that the model reads. Its table was surveyed, if there is one.
void readTableRow(const LineReader& layer, const std::string& folder, XS_SECTION_TYPE& section) {
  SectionAttributes& attributes = section.attributes;
  const std::string source = layer.text(0);
  if (!source.empty()) {
    // The source is relative to the layer's folder, not to the working folder. Without a source
    // tableFile stays empty, and nameTables then has no table to keep.
    section.tableFile = pathResolve(folder, source);
    noteInput({section.tableFile, ""});
  }
  attributes.Source = asFileBeside(source);
  attributes.Flags = layer.text(2);
  // These columns start at 3 and must end before 9, which holds the increment.
  for (std::size_t i = 0; i < attributes.Columns.size(); ++i)
    attributes.Columns[i] = layer.text(3 + i);
  attributes.Z_Increment = layer.numberOr0(9);
  attributes.Z_Maximum = layer.numberOr0(10);
}

// The distances run parallel to the vertices of the line: snapping reads distance[b] as the
// chainage of vertex b. Both must change together.
XS_BRANCH_TYPE readBranch(const LineReader& layer, std::size_t number) {
  XS_BRANCH_TYPE branch{.name = layer.text(0),
                        .roughness = layer.numberOr0(1),
                        .ucs = "T",
                        .form_loss = layer.numberOr0(3),
                        .channel_type = layer.fields().size() > 4 ? strLeft(layer.text(4), 4) : "",
                        .file_index = number,
                        .line = layer.points(),
                        .distance = chainagesAlong(layer.points()),
                        .extents = boxAround(layer.points()),
                        .tolerance = layer.tolerance(0.001F)};
  // Catches negative, zero and tiny values, and a blank column as well, since that reads as 0. So
  // 0.00005 becomes 1, while 0.02 stays.
  if (branch.roughness < 0.0001F) {
    printLine("\nWARNING - Branch Roughness less than or equal to 0 setting to 1.");
    branch.roughness = 1;
  }
  if (isFalse(layer.text(2))) branch.ucs = "F";
  if (branch.channel_type.empty()) branch.channel_type = "S";
  return branch;
}

}  // namespace

void xs_read_sections(const std::string& layerName, RiverLines& lines) {
  printLine("\nOpening cross-section file ", layerName);
  lines.sectionLayers.push_back(layerName);
  LineReader layer(layerName, ofSections);
  // The layer's name was added above, so a count of 1 means that this is the first layer, the one
  // whose projection is taken.
  if (lines.layerCount() == 1) layer.get_layer_projection();
  // Decided once for the whole layer: 7 to 11 columns are cut lines, 12 or more are rows of
  // tables. With fewer than 7 the first line ends the run.
  const bool areCutLines = layer.fields().size() < 12;
  if (areCutLines)
    print(R"(
Less than 12 attributes, expecting cut lines with the following attribute:
    Name - Optional name for output file
    Distance - Optional distance along the line for sampling from grids
    Split_TF - True / False for splitting branch, set to false for centre sections
    Extract_TF- True / False for extracting section, set to false to skip
    Extraction_Method - min, max or average
    Buffer_Method - Optional method for extracting values from grid: point {default}, buffer and perpendicular
    Buffer_Dist - Distance for use with buffer or perpendicular options.
)");
  else
    printLine("\nFound 12 or more attributes, expecting GIS layer to be in 1d_tab format.");
  printLine("\nLoading cross-sections from ", layerName);
  const std::string folder = pathFolder(DataName(layerName).stem);
  printLine("\nSearching for Lines and Polylines...");
  while (layer.nextLine()) {
    if (lines.sections.size() == mostSections)
      failRun(
          joined("ERROR - More than the allowed number of sections of: ", countOf(mostSections)));
    XS_SECTION_TYPE& section = lines.sections.emplace_back();
    if (areCutLines)
      readCutLine(layer, section);
    else
      readTableRow(layer, folder, section);
    // The number of this layer, by which nameTables finds its tables and xs_write_sections chooses
    // its rows.
    section.file_index = lines.sectionLayers.size() - 1;
    section.line = layer.points();
    // Lets snapping pass over branches that are nowhere near the section.
    section.extents = boxAround(section.line);
  }
  printLine("\nFound ", countOf(lines.sections.size()), " cross-sections.");
}

void xs_read_branches(const std::string& layerName, RiverLines& lines) {
  printLine("\nGetting Branches from ", layerName);
  lines.branchLayers.push_back(layerName);
  const std::size_t number = lines.branchLayers.size() - 1;
  LineReader layer(layerName, ofBranches);
  if (lines.layerCount() == 1) layer.get_layer_projection();
  if (layer.fields().size() > 4) {
    printLine("\nMore than four attributes - assuming 5th attribute is channel type.");
    printLine("  This cahouls be a character attribute with a maximum of 4 characters.");
  }
  printLine("\nSearching for Lines and Polylines...");
  while (layer.nextLine()) {
    // A line named x, in either case and with blanks ignored, joins the connectors and never
    // becomes a branch. It still needs all four columns, as nextLine has checked them already.
    if (strEqualNoCaseNoBlanks(layer.text(0), "x")) {
      if (lines.connectors.size() == mostConnectors)
        failRun(joined("ERROR - More than the allowed number of x connectors.  Maximmum: ",
                       countOf(mostConnectors)));
      lines.connectors.push_back({number, layer.points()});
      printLine("\nPolyline ", countOf(lines.branches.size()), " is an \"x\" connector.");
      continue;
    }
    if (lines.branches.size() == mostBranches)
      failRun(joined("ERROR - More than the allowed number of branches.  Maximmum branches: ",
                     countOf(mostBranches)));
    lines.branches.push_back(readBranch(layer, number));
    printLine("\nPolyline ", countOf(lines.branches.size()), " with name \"",
              lines.branches.back().name, "\"");
  }

  printLine("\nExtracting distances for branches...\n    Done.\n");
  printLine("\nExtracting extents...\n    Done.\n");
}

}  // namespace vortan::cellmorph
