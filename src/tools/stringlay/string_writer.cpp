#include "tools/stringlay/string_writer.h"

#include "common/files/d12.h"
#include "common/geometry/lines.h"
#include "common/text/numbers.h"
#include "common/text/text.h"

namespace vortan::stringlay {
namespace {

std::string whyItStays(const std::string& name) {
  const std::string start = beginningOf(name, 4096);
  const bool isOwn =
      start.empty() || start.find(stringMark) != start.npos || start.find(resultMark) != start.npos;
  return isOwn ? "" : "was written by another program";
}

}  // namespace

StringWriter::StringWriter(const std::string& fileName, std::string_view modelName)
    : out_(fileName, whyItStays) {
  const std::string name = strReplaceNonAlnum(modelName, ' ');
  out_->write(joined("null -999\nmodel \"", strIsBlank(name) ? "X" : strTrim(name), "\"\n\n"));
}

void StringWriter::write(std::string_view name, std::span<const Point> places,
                         std::span<const double> heights) {
  text_ = heights.empty() ? "string 2d {\n  name      " : "string 3d {\n  name      ";
  d12AppendText(text_, name);
  text_ += "\n  chainage  0";
  text_ += stringMark;
  text_ += "\n  data {\n";
  const int decimals = decimalsForSteps(averageStep(places), 5);
  for (std::size_t i = 0; i < places.size(); ++i) {
    text_ += "    ";
    appendFixed(text_, places[i].x, 16, decimals);
    appendFixed(text_, places[i].y, 16, decimals);
    if (!heights.empty()) appendFixed(text_, heights[i], 12, 4);
    text_ += '\n';
  }
  text_ += "  }\n}\n\n";
  out_->write(text_);
}

}  // namespace vortan::stringlay
