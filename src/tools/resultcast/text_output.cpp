// -txt: a table for each dataset. Each time begins with a line that holds it, then comes one line
// for each element with its mean value.
#include <cmath>
#include <map>

#include "common/files/open_file.h"
#include "common/files/rows.h"
#include "common/text/numbers.h"
#include "common/text/text.h"
#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {
namespace {

// A KeepRule. An earlier table begins with a time alone and the first element. A spreadsheet ends
// the first line with separators, and may have others than "," and ".".
std::string keepOthers(const std::string& name) {
  FileUnit file;
  std::string_view line;
  if (!file.open(name, FileUnit::Access::read) || !file.readLine(line)) return "";
  const std::string time(line.substr(0, line.find_last_not_of(",;\t ") + 1));
  const bool isTime = !time.empty() && time.find_first_not_of("-.,0123456789") == time.npos;
  if (isTime && !file.readLine(line)) return "";
  line = strTrim(line);
  const bool isTable = isTime && line.size() > 1 && line[0] == '1' &&
                       std::string_view(",;\t").find(line[1]) != line.npos &&
                       time.find(line[1]) == time.npos;
  return isTable ? "" : "is another table";
}

class TextOutput : public ResultOutput {
 public:
  explicit TextOutput(const OutputContext& context) : mesh_(context.mesh) {}

  void write(const MESH_RESULT_TYPE& result) override {
    // Those of a maximum and of the output times don't follow one another.
    const OutputText& table =
        tables_.try_emplace(result.name, result.name, keepOthers).first->second;
    table->writeLine(strFromRealDp(static_cast<float>(codeOf(result.time)), 2));
    writeRows(*table, mesh_.elements.size(), [&](std::string& row, std::size_t i) {
      appendFixed(row, static_cast<std::int64_t>(i) + 1, 10);
      appendMean(row, result, i, result.values);
      if (result.isVector) appendMean(row, result, i, result.yValues);
    });
  }
  void finish() override {
    for (auto& [name, table] : tables_) table.close();
  }

 private:
  void appendMean(std::string& row, const MESH_RESULT_TYPE& result, std::size_t i,
                  const std::vector<float>& values) const {
    const float mean =
        result.isCellCentred ? values[i] : elementValue(mesh_.elements[i], [&](std::int32_t node) {
          return values[static_cast<std::size_t>(node)];
        });
    row += ',';
    if (!std::isnan(mean)) appendFixed(row, static_cast<double>(mean), 10, 2);
  }

  const MESH_2DM_TYPE& mesh_;
  std::map<std::string, OutputText> tables_;
};

}  // namespace

std::unique_ptr<ResultOutput> openText(const OutputContext& context) {
  return std::make_unique<TextOutput>(context);
}

}  // namespace vortan::resultcast
