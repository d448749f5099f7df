// -txt: for each time a line with it, then one line for each element with its mean value.
#include "common/files/rows.h"
#include "common/files/text_files.h"
#include "common/text/numbers.h"
#include "tools/resultcast/outputs.h"

namespace vortan::resultcast {
namespace {

class TextOutput : public ResultOutput {
 public:
  TextOutput(const OutputContext& context, const std::string& name)
      : mesh_(context.mesh), file_(name) {}

  void write(const MESH_RESULT_TYPE& result) override {
    file_->writeLine(strFromRealDp(result.time, 2));
    writeRows(*file_, mesh_.elements.size(), [&](std::string& row, std::size_t i) {
      appendFixed(row, static_cast<std::int64_t>(i) + 1, 10);
      appendMean(row, result, i, result.values);
      if (result.isVector) appendMean(row, result, i, result.yValues);
    });
  }
  void finish() override { file_.close(); }

 private:
  void appendMean(std::string& row, const MESH_RESULT_TYPE& result, std::size_t i,
                  const std::vector<float>& values) const {
    const float mean =
        result.isCellCentred ? values[i] : elementValue(mesh_.elements[i], [&](std::int32_t node) {
          return values[static_cast<std::size_t>(node)];
        });
    row += ',';
    appendFixed(row, static_cast<double>(mean), 10, 2);
  }

  const MESH_2DM_TYPE& mesh_;
  OutputText file_;
};

}  // namespace

std::unique_ptr<ResultOutput> openText(const OutputContext& context, const std::string& name) {
  return std::make_unique<TextOutput>(context, name);
}

}  // namespace vortan::resultcast
