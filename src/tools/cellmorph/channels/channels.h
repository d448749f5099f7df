// -xs and -egc: the one-dimensional part of a model, cut from the ground. Cross-sections split the
// branches of a river into channels and take their elevations from grids.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/geometry/box.h"
#include "common/geometry/lines.h"
#include "common/gis/features.h"
#include "common/model/network.h"
#include "common/model/sections.h"
#include "grid/formats.h"
#include "grid/grid.h"

namespace vortan::cellmorph {

// Where a section meets a branch: at a vertex of both, or between vertices.
struct Meeting {
  std::size_t branch;
  bool isCrossing;
  Point position;
  float chainage;                           // along the branch
  std::size_t branchVertex, sectionVertex;  // of a crossing: those that follow it
};

struct Sample {
  Point position;
  float z, mat;           // noValue until a grid gives one
  bool isBeside = false;  // the grid that gave z: it holds a part of the circle, but not the point
};

struct XS_SECTION_TYPE {
  SectionAttributes attributes;  // Source: the table. Z_Increment: the spacing of the samples
  bool split = true;             // the branch that it meets
  bool extract = true;           // from the grids
  std::string extraction_method, buffer_method;
  float buffer_distance = 0;
  std::size_t file_index;  // of its layer, from 0
  std::vector<Point> line;
  Box extents;

  std::optional<Meeting> snapped, crossed;
  const std::optional<Meeting>& meeting() const { return snapped ? snapped : crossed; }

  std::vector<Sample> samples;
  bool keepsTable = false;  // what an earlier run has written, as there are no samples
  std::string tableFile{};  // at first the one of the input, where its layer names tables
};

struct XS_BRANCH_TYPE {
  std::string name;
  float roughness;
  std::string ucs;
  float form_loss;
  std::string channel_type;
  std::size_t file_index;  // of its layer, from 0
  std::vector<Point> line;
  std::vector<double> distance;  // of each vertex from the first
  Box extents;
  double tolerance;  // of what meets it
  double step = averageStep(line);
  std::vector<Meeting> splits{};
};

// A line named "x" in a branch layer: it joins channels.
struct XS_CONNECTOR_TYPE {
  std::size_t file_index;
  std::vector<Point> line;
};

struct XS_CHANNEL_TYPE {
  NetworkAttributes attributes;
  std::size_t file_index;  // of the branch's layer
  std::vector<Point> line;
  double step = averageStep(line);  // a piece of a branch has that of the whole one
};

struct RiverLines {
  std::vector<std::string> sectionLayers, branchLayers, flcLayers;  // the names of the inputs
  std::vector<XS_SECTION_TYPE> sections;
  std::vector<XS_BRANCH_TYPE> branches;
  std::vector<XS_CONNECTOR_TYPE> connectors;

  std::size_t layerCount() const { return sectionLayers.size() + branchLayers.size(); }
};
// Add the lines of a layer. The first layer of a run gives its projection to the outputs.
void xs_read_sections(const std::string& layerName, RiverLines& lines);
void xs_read_branches(const std::string& layerName, RiverLines& lines);

// Finds where each section meets branches.
void xs_snap_sections(RiverLines& lines);
// One channel for each stretch between sections, then the connectors.
std::vector<XS_CHANNEL_TYPE> xs_split_network(RiverLines& lines);
// Adds the form losses of a layer's regions to the channels that begin in them.
void xs_read_flc(const std::string& layerName, std::vector<XS_CHANNEL_TYPE>& channels);

// Places samples along the sections: as near to one another as their own spacing asks for, or else
// that one.
void xs_insert_vertices(std::vector<XS_SECTION_TYPE>& sections, float spacing,
                        float material = noValue);
enum class GridUse { elevations, materials };
// Samples take the values of the grid where it has any.
void xs_sample_grid(const DataName& name, std::vector<XS_SECTION_TYPE>& sections, GridUse use,
                    int format = GRID_FORMAT_UNKNOWN);
// Those without a value get -9999. A WARNING counts those without an elevation.
void fillGaps(std::vector<XS_SECTION_TYPE>& sections, bool withMaterials);

// ---- Outputs

// Of a layer that is made from another: "1d_br_main.shp" gives "1d_nwk_main.shp" in the same folder
// or GeoPackage.
std::string networkLayerName(const std::string& branchLayer);
std::string sectionLayerName(const std::string& sectionLayer);

// Names the tables of the sections that are extracted, for the layers that will name them: beside
// these or in the working folder. Ends the run when one has neither a name nor a branch.
void nameTables(RiverLines& lines, const std::vector<std::string>& layers,
                SectionTables::Start start = SectionTables::Start::layer);
void xs_write_csv(const std::vector<XS_SECTION_TYPE>& sections, bool withMaterials);

// Layers of the sections and channels that come from one file.
void xs_write_sections(const std::string& name, const std::vector<XS_SECTION_TYPE>& sections,
                       std::size_t file_index);
struct NetworkOutput {
  NetworkLayout layout{};
  bool bendiness = false;  // columns that compare a channel's length with the shortest way
};
void xs_write_network(const std::string& name, const std::vector<XS_CHANNEL_TYPE>& channels,
                      std::size_t file_index, const NetworkOutput& output = {});
// A layer of all samples.
void xs_write_check(const std::string& name, const std::vector<XS_SECTION_TYPE>& sections,
                    bool withMaterials);

}  // namespace vortan::cellmorph
