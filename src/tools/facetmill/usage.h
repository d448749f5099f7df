// What facetmill prints when it is started without arguments.
#pragma once

#include <string_view>

namespace vortan::facetmill {

inline constexpr std::string_view usageText =
    R"usage(Converts TINs between SMS, 12D and Vertical Mapper formats

  Options:
     "-b" batch mode, no Enter key required when finished
     "-sms" or "-tin" to convert input TIN to a SMS .tin file.
     "-12d" or "-12da" to convert input TIN to a 12D .12da file.
     "-tri" or "-vm" to convert input TIN to a Vertical Mapper .tri file.
     "-mif" to create a .mif/.mid layer of the input TIN.

  For -tri and -mif options, a Header.mif file in the folder is required.

  Argument 1: Input file (must be a .tin or .12da file).
                         (.tri file not yet supported as input).

  Conditions:  Only one of -sms, -12d or -tri can be specified.
               -mif must be specified with one of -sms, -12d or -tri

  Example:  facetmill -sms DTM.12da

)usage";

}  // namespace vortan::facetmill
