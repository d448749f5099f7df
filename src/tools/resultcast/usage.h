// What resultcast prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::resultcast {

inline constexpr std::string_view usageText = R"usage(
resultcast Description

Converts VORTAN and VORTAN FV .2dm, .dat and .xmdf files to:
   GIS files in MapInfo .mif or Shapefile (.shp) format.
   Raster grids in ESRI ascii (.asc) or binary float (.flt).

Note: All flags in the .2dm file must be in uppercase as created by VORTAN.
Note: 1D elements must be written after all 2D elements in the .2dm file.

Options:

3D SURFACE GENERATION:
   -asc for ASC output (replaces VMI and works for multiple 2D domains)
   -mif for MIF/MID output (requires a "Header.mif" file)
   -shp for ArcGIS shapefile output (requires a "Header.prj" file)
   -vmi original VMI output is no longer supported

VELOCITY OR FLOW ARROWS:
   -vector or -arrow for vector (arrow) output (-mif or -shp option only)

HIGH RESOLUTION OUTPUTS
   Note: the below options require VORTAN results in the High Resolution Map Output Format.

   -pts<pt types>, outputs only the specified out locations.
   Note: only valid with -mif or -shp output.
   Default is All.  Any combination of the following.
     C - 2D cell centres
     H - 2D cell corners
     UV - 2D cell sides
     T - 1D Water Level Line triangles
    Eg: -ptsCT would output only 2D cell centres and 1D water level line points.

   -region, outputs a region object, for each 2D cell the output value is the cell centre output.
   Note: only valid with -mif or -shp output.

REGULAR GRID OUTPUT:
   -grid<spacing> to output on a regular grid.  
      Sets the -asc grid cell size in metres.
      Sets the -mif output spacing in metres.

CALIBRATION POINTS AND LONGITUDINAL PROFILES:
   -cp "<cp_file.mif>" for appending the value from the .dat file to .mif file
    Note: requires a space after -cp and use quotes if spaces in filename.
    The cp_file is also used to find calibration points near any
    longitudinal profiles provided.

   -cpsd<sd> - <sd> is the search distance for finding
    calibration points near a longitudinal profile.

   -lpmd<md> - <md> is the distance between LP chainage markers
    along a longitudinal profile.

   -lp "<lp_file.mif>" for longitudinal profile output.
    Note: requires a space after -lp and use quotes if spaces in filename.
    lp_file contains polyline(s) representing the lp alignment(s).
    The first and only attribute is a char(100) containing the lp name.
    One <lp_name>.csv file for each polyline is produced.

   -fso (free surface only) to set 1D water levels in pipes to the
    obvert/soffit level if running full.

GENERAL OPTIONS:
   -2dm "<2dm_file>" to specify a different .2dm file

   -b for batching (no enter key required when finished)

   -cd<depth> Cutoff depth in m or ft, used for water level/depth -mif / -shp output.
    Default is 0.01m or 0.01ft if the results are in feet.

   -prec<u>.<d> sets the output precision for -asc, -mif and -shp options.
    Eg: -prec6.3 would output 6 units (or 5 units if number is negative)
        (ie. from -99,999 to 999,999) with 3 decimal places.

   -rmp "<mesh_part>" to remove a mesh part from the output
    <mesh_part> must be the same name as appears in the .2dm file.
    .vcf command Meshparts == ON must have been specified.

   -sec - display and enter times in seconds (default = hours).

   -sf<Scale_Factor> - used for scaling vector output (default = 1).
    (A value of 1 means a velocity of 1m/s is one cell long.)
    A negative value outputs vectors of fixed length <Scale_Factor> metres.
    (-sf-2 outputs all vectors with 2m length.)

   -t<time> - sets the time to be used from the .dat or .xmdf file
    -tAll - converts all output times.

   -ttf<TT_Factor> - scales the thickness of arrow tails (default = 0).
    Produces arrows suitable for ArcGIS if TT_factor is non-zero.
    +ve value(eg. -ttf.01): Thickness is TT_Factor times the arrow size.
    -ve value(eg. -ttf-.01): Thickness is TT_Factor times the cell size.

   -vmax<vmax> - max vector magnitude for scaling vector arrow points.
    Default is no scaling except for _V.dat files which it is 10.

   -wld - used for creating a .wld file from a .tab file.
    The .tab file must be one created using the Save Window As...
    option in MapInfo to geo-reference a screen image.

XMDF OPTIONS:
   -type<output type> to convert a specific output type.
    output types should as specified in the .vcf eg. h, V, q, or d
    For example -typeH to convert water levels.
    Use -typeAll to convert all data types.

   -s<id>"<output id (integer)>" to convert the specified scalar dataset.
    -s1 will convert the first scalar dataset in the .xmdf file.

   -v<id>"<output id (integer)>" to convert the specified vector dataset.
    -v2 will convert the second vector dataset in the .xmdf file.

   -Folder"<Folder Name>" the datasets in a particular folder.
    -Folder"Maximums" will convert all datasets in the \Maximums\ folder.

OUTPUT OPTIONS:
   -out "<output file name, without file extension>".
    To specify the name of the output files.
    Extension added based on output format.
    Not applicable when converting multiple outputs (e.g. multiple times or datasets).
   -sgs - suppresses the grid size from the output file name.
    E.g. Run_h_g005_max.asc will become Run_h_max.asc

EXAMPLES:
   resultcast -asc -grid5 -t99999 x_h.dat
      Creates a 3D grid of 5m raster cells of the maximum water level

   resultcast -mif -vector -sf0.5 -t20 x_V.dat
      Creates .mif/.mid files of velocity arrows at time 20 hours
      using a scale factor of 0.5 (ie. 2m/s is one cell width).

   resultcast -cp "cp.mif" -lp "lp.mif" -cpsd100 -t99999 x_h.dat
      Appends maximum water level to cp.mif at each point in the layer.
      Creates .csv file for each LP line, including any calibration points
      within 100m of the profile.

   resultcast -asc x.2dm
      creates a 3D grid of the VORTAN bathymetry (ZH points only)

   resultcast -asc -typeh -max x.xmdf
      creates a 3D grid of the maximum water level (h output)

   resultcast -mif -vector -typeV -t20 x.xmdf
      Creates .mif/.mid files of velocity arrows at time 20 hours

   resultcast -asc -Folder"Maximums" -tAll x.xmdf
      Converts all datasets in the \Maximums\ folder to 3D grids.

   resultcast -asc -TypeH -tAll x.xmdf
      Converts a 3D grid for all water level output times.
)usage";

}  // namespace vortan::resultcast
