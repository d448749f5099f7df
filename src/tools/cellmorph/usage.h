// What cellmorph says about itself when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::cellmorph {

inline constexpr std::string_view usageText =
    R"usage(Performs operations on the .asc (ASCII Grid) and .flt (binary float) files.
These are common GIS files and are produced by VORTAN and the VORTAN utilities.
All input Grids must be of identical dimensions unless using the -remap option.
  Flags:
     "-b" batch mode, no Enter key required when finished.
     "-dif" takes the difference between two .asc files.
          The difference is File 1 minus File 2.
          An optional third file is used for the output filename.
          Two grids are output:
            A .asc number grid containing the difference values.
            A _wd.asc class grid containing two classes for areas that are
              wet in one grid and dry in the other.
     "-cd<cutoff value>" outputs a new file only where value is greater than the cutoff value.
          If only one grid is specified this is processed.
          If two grids are specified, the first is used for setting the depth and the second grid is processed.
          If three grids are specified the third is used for setting the output file name.
     "-out <grid name>" specify the output file name for the new grid.
          If using -dif or -max option a "_wd.asc" (wet dry) or "_src" (source) grid are automatically generated.
     "-max" determines the maximum value in all the .asc files
          Two grids are output:
            A .asc number grid containing the maximum values.
            A _src.asc class grid containing the source grid for the maximum value.
     "-remap" remap a water level grid to a higher resolution DEM.
            "-wl" sets the coarser resolution water level grid.
            "-dem" sets the finer resolution DEM.
            The default interpolation method is TIN.
            "-idw_npt<number of points>" change the interpolation method to IDW and set the number of points used for IDW interpolation (default is 12).
            "-fb<freeboard>" add a user specified freeboard to the original water level grid.
            "-bd<buffer distance>" set the maximum extent flags based on buffer distance.
            IDW interpolation is applied if "-bd" or "-fb" options are used.
     "-resize<factor>" resizes a grid based on the factor.
            "-rm_avg" set the resize method to average (default).
            "-rm_min" set the resize method to minimum.
            "-rm_max" set the resize method to maximum.
     "-trans_m<multiplier>" sets the transform multiplier for y = mx + c transform.
     "-trans_c<add value>" sets the transform add constant for y = mx + c transform.
     "-classify" <classification.csv> classifies the grid based on values in the .csv file.
          Two columns, values and name, are required in the .csv file.
          First line in .csv file treated as a header line and ignored.
          If -RGB is specified, columns 3, 4, and 5 in the <classification.csv> file should contain the
          Red, Green and Blue values for the output grid. Values should be integers from 0 to 255.
     "-brkline" <breaklines (.shp or .mif)> extracts elevations for breaklines from a DEM.
          The breaklines should be in the 2d_zsh format with the z, dz, width and options fields.
          The width attribute is used for setting a buffer distance around each vertex:
             If the width is 0, the closest DEM point value is used
             (any "max" and "min" options are ignored).
             If the width is 0 > 1.5 x DEM cell size, the four surrounding DEM points are used.
             If the width is > 1.5 x DEM cell size, a buffer is created around each vertex.
          The shape_option attribute on the line can optionally be set to:
          "Max" or "Min", If undefined an average value is used.
          The "dz" attribute can be used to control the spacing of vertices along the line:
             If this is greater than the DEM size, this is used to set the max distance between vertices.
             This attribute is set to 0.0 in the output file.
     "-count" Counts the number of non-null cells in the grid, output to screen and .txt file.
     "-fe" Flood extent, outputs a simple grid with value 1, where input is not null or equal to 0.
     "-conv" Converts between .flt and .asc format grids.
          If the input is a .flt the output is .asc and vice versa.
     "-fuzzy" Creates a fuzzy map from multiple grids.
     "-statMedian" calculates the median of a series of input grids (in either .asc or .flt format).
         Wildcards can be specified using the asterix character.
          Two grids are output:
            A numerical grid containing the median values.
            An integer grid containing the source grid for the median value.
     "-statMean" calculates the mean of a series of input grids (in either .asc or .flt format).
         Wildcards can be specified using the asterix character.
          Two grids are output:
            A numerical grid containing the mean values.
            An integer grid containing the source grid for the grid at or immediately above the mean value.
     "-statFrac" calculates the fraction of grids wet at each cell from a set of input grids (in either .asc or .flt format).
         Wildcards can be specified using the asterix character.
          One grid is output:
            A numerical grid containing the fraction of grids with wet values at each grid point.
     "-statMin" refer to functionality of -min option.
     "-statMax" refer to functionality of -max option.
     "-statAll" calculates the median, mean, fraction wet, min and max of a series of input grids (in either .asc or .flt format).
         Wildcards can be specified using the asterix character.
          Nine grids are output:
            Five numerical grids containing the mean, median, frac, min and max values.
            Integer grids containing the source grid for the mean, median, min and max values.
     "-statRank<integer>" returns the value of the rank grid based on a series of input grids (in either .asc or .flt format).
          Wildcards can be specified using the asterix character.
          Two grids are output:
            A numerical grid containing the value of that index rank.
            An integer grid containing the source grid that provided the rank<n> value.
            For example, if inputting 10 input grids, -StatRank2 will return the second lowest value at each grid point.
  Secondary Options:
     "-nowetdry" for -dif option does not carry out a wet/dry test
        If both cells are active a difference is calculated.
     "-change" for -dif option calculates change even if one cell is null (wet / dry areas).
        Assumes a "dry" cell has a value of zero.  Can be used to calculate depth change.
     "-src" for -min,-max or various stat options to supress the source grid output.
        Will only output the minimum, maximum, mean, median, frac grid. The src_legend.csv is also supressed.

For -dif and -cd options:
  Files 1 & 2:  Input .asc filenames.
  File 3 (Optional):  Output filename. Alternatively use the -out option.

Difference examples
   Example 1:  cellmorph -dif after_h.asc before_h.asc diff_h.asc
      Creates new grids of the difference of after_h - before_h.
   Example 2:  cellmorph -dif after_h.asc before_h.asc diff_h.asc

Cutoff depth examples
   Example 3:    cellmorph -cd0.1 depth.asc.
      Creates a new depth grid only where the depth is greater than 0.1m.
   Example 4:    cellmorph -cd0.1 depth.asc. levels.asc
      Creates a new level grid only where the depth is greater than 0.1m.
   Example 5:    cellmorph -cd0.1 -out filtered_levels.asc. depths.asc levels.asc
      As per Example 4, but outputs to "filtered_levels.asc".
Maximum examples
   Example 6:    cellmorph -max levels_100yr30min.asc levels_100yr45min.asc
      Creates a new grid containing the maximums of the input grid.
   Example 7:    cellmorph -out Q100_Max_Levels.asc -max levels_100yr30min.asc levels_100yr45min.asc
      As per Example 6, but outputs the new file as Q100_Max_Levels.asc and Q100_Max_Levels_src.asc.
Transform example
   Example 8:    cellmorph -trans_m0.3048 -trans_c10 DEM.asc
      Mulitplies all values by 0.3048 and the adds 10.0
Resize example
   Example 9:    cellmorph -resize5 DEM.asc
      Resizes by a factor 5, for example a 2m grid is outputted to 10m.
   Example 10:    cellmorph -resize5 -rm_max DEM.asc
      As per example 9, but uses a maximum of the values in each 5x5 tiles.
Classify example
   Example 11:    cellmorph -classify classifications.csv results_VMax.asc
      Outputs a classied grid.
   Example 12:    cellmorph -classify classifications.csv -RGB results_VMax.asc
      As per example 11 above, but the classification.csv file contains red/green/blue information for each class
Breakline example
   Example 13:    cellmorph -brkline 2d_zsh_breaklines_L.shp DEM.asc
      Extract breaklines for all lines / polylines in "2d_zsh_breaklines_L.shp".
Count example
   Example 14:    cellmorph -count results_dMax.asc
      Counts the number of cells that are wet.
Flood extent example
   Example 15:    cellmorph -fe results_dMax.asc
      Returns a simple grid with value of 1 where the input grid has an active, non-zero value.
Conversion example
   Example 16:    cellmorph -conv results_h.asc results_d.asc results_V.asc
      Converts all inputs grids.
Fuzzy map example
   Example 17:    cellmorph -fuzzy grid1.flt grid2.flt grid3.flt grid4.flt
      Creates a fuzzy map from input grids.
Stats example
   Example 18:    cellmorph -statAll grid1.flt grid2.flt grid3.flt.
      Creates a median, mean, min, max and fraction wet map from input grids.
      A wildcard "*" character can also be used with filenames to select multiple grids.
      i.e. cellmorph -statAll grid*.flt will select all grids that satisfy the wildcard selection.
Remap example
   Example 19:    cellmorph -remap -wl lowres_h.asc -dem DEM_highres.asc
      Remaps a water level grid to a high resolution DEM using TIN interpolation.
      Outputs a high resolution water level grid and a high resolution depth grid.
   Example 20:    cellmorph -remap -wl lowres_h.asc -dem DEM_highres.asc lowers_hazard.asc
      Same as example 19, but also remaps an extra grid file to the resolution of the DEM file.
      The values of lowers_hazard.asc are refined and extended/reduced to the dry/wet extent
      of the high resolution water depth remapping result. Note that no interpolation is applied
      to this grid (i.e. takes the value from the nearest grid in lowers_hazard.asc).
   Example 21:    cellmorph -remap -idw_npt12 -fb0.2 -bd20 -wl lowres_h.asc -dem DEM_highres.asc
      Remaps a water level grid to a high resolution DEM using IDW interpolation.
      Applies a buffer distance of 20m, and adds a freeboard of 0.2m to the original water level grid.
)usage";

}  // namespace vortan::cellmorph
