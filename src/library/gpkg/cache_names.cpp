/*
 * Turns references to GeoPackage layers into names for their copies. gpkgFlattenLayerName joins
 * layers and further files with underscores; gpkgXfFileName starts from that result and puts a
 * checksum in place of what follows the first database name, up to the spacing or ".xf". A
 * reference without ".gpkg" is merely trimmed.
 */
#include "library/gpkg/cache_names.h"

#include <algorithm>
#include <charconv>

#include "common/files/paths.h"
#include "common/text/text.h"
#include "library/text/crc32.h"
#include "library/text/regular_expressions.h"

namespace vortan {
namespace {

constexpr std::string_view database = R"(\.gpkg)";
constexpr std::string_view file = R"(\.(gpkg|shp|mif))";
// The distance between points along lines, and a time: ".d5.0m_T2".
constexpr std::string_view spacing = R"(\.d\d*\.\d*(m|ft)(_T\d*)?)";

// The offset of a match from 0, while strRegexIndex counts from 1. The match must exist, so
// callers count the matches first.
std::size_t beginOf(std::string_view pattern, std::string_view name, int match) {
  return static_cast<std::size_t>(strRegexIndex(pattern, name, match)) - 1;
}
std::size_t endOf(std::string_view pattern, std::string_view name, int match) {
  return static_cast<std::size_t>(strRegexIndex(pattern, name, match, RegexCase::ignored, true));
}

std::string checksumOf(std::string_view text) {
  // to_chars writes lower case without leading zeros, so 0xA1B2C has to be made "000A1B2C".
  // gpkgXfFileName knows a finished name by exactly eight capital digits.
  char digits[8];
  const char* const end = std::to_chars(digits, digits + 8, crc32_string(text), 16).ptr;
  return strPadLeft(strUpper({digits, end}), 8, '0');
}

}  // namespace

std::string gpkgFlattenLayerName(std::string_view reference, std::string_view joinedName) {
  std::string name(strTrim(reference));
  if (strRegexCount(database, name) == 0) return name;
  if (strRegexCount(R"(&&|\|)", name) > 0)
    name = joinedName.empty() ? strRegexReplace(R"(\s*(&&|\|)\s*)", name, "_")
                              : joined(name.substr(0, endOf(database, name, 1)), "_", joinedName,
                                       strRegexMatch(spacing, name, 1));
  const int files = strRegexCount(file, name);
  if (files > 1) {
    std::string flat = name.substr(0, endOf(file, name, 1));
    for (int i = 1; i < files; ++i) {
      const std::size_t begin = endOf(file, name, i);
      // A piece stops where the next file's ending begins, so of three files the middle one loses
      // its ending, while the last piece runs to the end of the name.
      const std::size_t end = i + 1 < files ? beginOf(file, name, i + 1) : name.size();
      const std::string further = pathFileName(name.substr(begin, end - begin));
      flat +=
          joined("_", further.substr(std::min(further.find_first_not_of("_ "), further.size())));
    }
    name = flat;
  }
  return strRegexReplace(R"(\s*>>\s*)", name, "_");
}

std::string gpkgXfFileName(std::string_view reference, std::string_view joinedName) {
  const std::string name = gpkgFlattenLayerName(reference, joinedName);
  if (strRegexCount(database, name) == 0) return name;
  const std::size_t begin = endOf(database, name, 1);
  const std::string_view layers = std::string_view(name).substr(begin);
  const bool isDone = strRegexCount(R"(^_[A-F0-9]{8}(\.|$))", layers, RegexCase::sensitive) > 0;
  if (layers.empty() || isDone) return name;
  // "a.gpkg_north.d5.0m.xf4" gives the checksum of "_north" and keeps ".d5.0m.xf4". With neither
  // part present rfind returns npos, which min turns into the full length.
  const std::size_t end = strRegexCount(spacing, layers) > 0
                              ? beginOf(spacing, layers, 1)
                              : std::min(layers.rfind(".xf"), layers.size());
  return joined(name.substr(0, begin), "_", checksumOf(layers.substr(0, end)), layers.substr(end));
}

}  // namespace vortan
