// What stormseries prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::stormseries {

constexpr std::string_view usageText =
    R"( Converts output files from hydrologic models to .ts1 or .csv format.

 .ts1 format is a special .csv format recognised by VORTAN to enhance
   processing time of time-series data.  You can also view the file in
   Excel by adding a .csv extension to the filename and
   double clicking on the file in Explorer.

 Options:

     -kavel  KAVEL fixed field formatted files.
 or  -rafts  XP-RAFTS .loc or .tot files.
 or  -rorb   RORB .out files (-dt argument must also be specified).
 or  -rows   Data blocks in one or more rows (no time data exists).
 or  -urbs   URBS .q files.
 or  -wbnm   WBNM _Meta.out file (DEFAULT INPUT FORMAT).
 or  -xp     XP .int or .ext results files.

     -csv    Output file(s) in .csv format
 or  -ts1    Output file(s) in .ts1 format (DEFAULT OUTPUT FORMAT)
 or  -ts2    Output file(s) in .ts2 format

     -b      Batch process, ie. no Press Enter required when finished.
     -dt<dt> Time increment of RORB hydrographs in minutes, eg. -dt5.
     -s0     Add zero flow at start of hydrographs.
     -e0     Add zero flow at end of hydrographs.
     -mw     Allows processing of multiple durations in conjunction with -wbnm.
     -mr     Allows processing of multiple durations in conjunction with -rafts.
     -thour  Output times in hours (.csv format only).
     -col<ncol>  Maximum number of columns (.csv format only).

 Any number of input files may be specified in the argument list.
   The * wildcard can be used.  Example *.out

 -wbnm option only outputs in .ts1 format, with two files created:
   _loc.ts1 contains the WBNM local hydrographs, and
   _tot.ts1 contains the WBNM total hydrographs.

 For most options, an additional file, _peak_Q.csv
   provides a summary of the peak flows for each hydrograph.
   For file groups (eg. 100yr*.out), it is for all files within the group,
   and a second file _peak_F.csv contains which file caused the peak. 
   Useful for determining the critical duration in terms of peak flow.

 Examples:

 stormseries -wbnm Q100_Meta.out
   will create two files Q100_Meta_loc.ts1 and Q100_Meta_tot.ts1

 stormseries -rafts -ts1 Q100.tot Q050.tot Q100.loc Q050.loc
   will create four .ts1 files as follows:
   Q100.tot.ts1 Q050.tot.ts1 Q100.loc.ts1 Q050.loc.ts1

 stormseries -rorb -dt5 -ts1 *.out
   will create a .ts1 file for every RORB .out file in the folder
   using a 5 minute time increment.

 stormseries -rafts -csv Q100.tot Q050.tot Q100.loc Q050.loc
   same as above but will output as .csv files

 stormseries -rafts -ts1 -mr event.txt Q100.tot
   will create a .ts1 for every event within the tot file named via event.txt

)";

}  // namespace vortan::stormseries
