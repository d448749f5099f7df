/*
 * Turns an ARCH cross-section into a table of height, width and area from the invert to the crown.
 * archHeightWidthTable gets the full size from archSizeTable, which asks archSizeCode whether the
 * section names a standard size, and then scales one dimensionless shape by it. Sizes that the
 * section gives itself stay in the units of the input file, while standard ones are converted from
 * inches and square feet. No state is kept between calls; a standard size is reported on the
 * console.
 */
#include "tools/drainlay/arch.h"

#include <cmath>

#include "common/messages/messages.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan::drainlay {
namespace {

// Holds inches and square feet in the table of standard sizes, but feet or metres and their
// squares in what archSizeTable returns.
struct ArchSize {
  double height, width, area;
};

// Sizes 1 to 102: inches and square feet.
constexpr ArchSize standardSizes[] = {
    {11, 18, 1.1},         {13.5, 22, 1.65},     {15.5, 26, 2.2},        {18, 28.5, 2.8},
    {22.5, 36.25, 4.4},    {26.625, 43.75, 6.4}, {31.3125, 51.125, 8.8}, {36, 58.5, 11.4},
    {40, 65, 14.3},        {45, 73, 17.7},       {54, 88, 25.6},         {62, 102, 34.6},
    {72, 115, 44.5},       {77.5, 122, 51.7},    {87.125, 138, 66},      {96.875, 154, 81.8},
    {106.5, 168.75, 99.1}, {13, 17, 1.1},        {15, 21, 1.6},          {18, 24, 2.2},
    {20, 28, 2.9},         {24, 35, 4.5},        {29, 42, 6.5},          {33, 49, 8.9},
    {38, 57, 11.6},        {43, 64, 14.7},       {47, 71, 18.1},         {52, 77, 21.9},
    {57, 83, 26},          {31, 40, 7},          {36, 46, 9.4},          {41, 53, 12.3},
    {46, 60, 15.6},        {51, 66, 19.3},       {55, 73, 23.2},         {59, 81, 27.4},
    {63, 87, 32.1},        {67, 95, 37},         {71, 103, 42.4},        {75, 112, 48},
    {79, 117, 54.2},       {83, 128, 60.5},      {87, 137, 67.4},        {91, 142, 74.5},
    {55, 73, 22},          {57, 76, 24},         {59, 81, 26},           {61, 84, 28},
    {63, 87, 31},          {65, 92, 33},         {67, 95, 35},           {69, 98, 38},
    {71, 103, 40},         {73, 106, 43},        {75, 112, 46},          {77, 114, 49},
    {79, 117, 52},         {81, 123, 55},        {83, 128, 58},          {85, 131, 61},
    {87, 137, 64},         {89, 139, 67},        {97, 142, 71},          {93, 148, 74},
    {95, 150, 78},         {97, 152, 81},        {100, 154, 85},         {101, 161, 89},
    {103, 167, 93},        {105, 169, 97},       {107, 171, 101},        {109, 178, 105},
    {111, 184, 109},       {113, 186, 113},      {115, 188, 118},        {118, 190, 122},
    {119, 197, 126},       {121, 199, 131},      {112, 159, 97},         {114, 162, 102},
    {116, 168, 105},       {118, 170, 109},      {120, 173, 114},        {122, 179, 118},
    {124, 184, 123},       {126, 187, 127},      {128, 190, 132},        {130, 195, 137},
    {132, 198, 142},       {134, 198, 146},      {136, 206, 151},        {138, 209, 157},
    {140, 215, 161},       {142, 217, 167},      {144, 223, 172},        {146, 225, 177},
    {148, 231, 182},       {150, 234, 188},      {152, 236, 194},        {154, 239, 200},
    {156, 245, 205},       {158, 247, 211},
};

// Width and area of an arch of size 1 at equal steps from the invert to the crown.
constexpr struct {
  // Fractions of the full width and area. The height is not stored but follows from the index, so
  // a row can't be added or removed without respacing the others. The greatest width is 0.9988, so
  // no row quite reaches the full width.
  double width, area;
} relativeShape[] = {{0, 0},          {0.6272, 0.02}, {0.8521, 0.06}, {0.9243, 0.10},
                     {0.9645, 0.14},  {0.9846, 0.19}, {0.9964, 0.24}, {0.9988, 0.29},
                     {0.9917, 0.34},  {0.9811, 0.39}, {0.9680, 0.44}, {0.9515, 0.49},
                     {0.9314, 0.54},  {0.9101, 0.59}, {0.8864, 0.64}, {0.8592, 0.69},
                     {0.8284, 0.735}, {0.7917, 0.78}, {0.7527, 0.82}, {0.7065, 0.86},
                     {0.6544, 0.895}, {0.5953, 0.93}, {0.5231, 0.96}, {0.4355, 0.985},
                     {0.3195, 0.995}, {0, 1}};

void reportSize(std::string_view conduit, int code, const ArchSize& size, bool isMetric) {
  std::string text =
      joined("\n", conduit, " Arch Geometry Properties Set To Size Code ID: ", strFromInt(code));
  const auto add = [&](std::string_view label, double value, std::string_view unit) {
    text.append("\n    ").append(label);
    appendFixed(text, value, 10, 4);
    text += unit;
  };
  add("Full Height:", size.height, isMetric ? " m" : " ft");
  add("Max Width:  ", size.width, isMetric ? " m" : " ft");
  add("Full Area:  ", size.area, isMetric ? " m2" : " ft2");
  printLine(text);
}

ArchSize archSizeTable(const SWMM_XSECTION_TYPE& section, bool isMetric) {
  const double height = section.geom1, width = section.geom2;
  // Without a standard size the full area is estimated as 0.7879 of the enclosing rectangle: 2
  // high and 3 wide gives 4.7274.
  const ArchSize given = {height, width, height * 0.7879 * width};
  const double code = archSizeCode(section);
  if (code == 0) return given;
  // A code without geom3 was taken from geom1, which archSizeCode does only when the width is 0.
  if (section.geom3 <= 0)
    msgWrite(1, joined("WARNING: ", section.link,
                       " Arch Conduit has a width of 0... assuming geom1 parameter is size code"));
  // The upper bound is one past the last number because a fraction is cut off below: 102.5 still
  // means size 102, while 103 is unknown.
  if (code < 1 || code >= static_cast<double>(std::size(standardSizes)) + 1) {
    msgWrite(1, joined("WARNING: ", section.link,
                       " Arch Conduit has an unknown size code: ", shortestText(code)));
    return given;
  }
  const double inch = isMetric ? 0.0254 : 1.0 / 12;
  const double squareFoot = isMetric ? 0.09290304 : 1;
  // Codes count from 1, the array from 0. In feet, size 1 becomes 11 / 12 = 0.9167 high and 18 /
  // 12 = 1.5 wide.
  const ArchSize& row = standardSizes[static_cast<std::size_t>(code) - 1];
  const ArchSize size = {row.height * inch, row.width * inch, row.area * squareFoot};
  reportSize(section.link, static_cast<int>(code), size, isMetric);
  return size;
}

}  // namespace

double archSizeCode(const SWMM_XSECTION_TYPE& section) {
  const double height = section.geom1;
  if (section.geom3 > 0) return section.geom3;
  // geom1 counts as a code only if it is whole or less than 0.001 above: 12.0005 passes, but
  // 11.9995 does not, as its remainder is 0.9995.
  return section.geom2 == 0 && height > 0 && height - std::floor(height) < 0.001 ? height : 0;
}

std::vector<SectionRow> archHeightWidthTable(const SWMM_XSECTION_TYPE& section, bool isMetric) {
  const ArchSize full = archSizeTable(section, isMetric);
  const double steps = static_cast<double>(std::size(relativeShape)) - 1;
  std::vector<SectionRow> rows;
  // rows.size() is read before the new row is added, so it is the row's index: 0 at the invert, 25
  // of 25 steps at the crown. Row 1 lies at 0.04 of the full height.
  for (const auto& [width, area] : relativeShape)
    rows.push_back({static_cast<double>(rows.size()) / steps * full.height, width * full.width,
                    area * full.area});
  return rows;
}

}  // namespace vortan::drainlay
