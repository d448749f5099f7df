#include "common/files/one_by_one.h"

#include <filesystem>

#include "common/files/run.h"
#include "common/messages/messages.h"
#include "common/text/text.h"
#include "host/console.h"

namespace vortan {

void OneByOne::convert(const std::string& input, const std::function<void()>& work) {
  std::string reason;
  if (!succeeds(work, reason)) note(input, reason);
}

void OneByOne::note(std::string_view input, std::string_view reason) {
  failures_.push_back(joined("  ", input, ": ", reason));
}

void OneByOne::noteMissing(const std::string& name) {
  std::error_code failure;
  note(name, std::filesystem::is_directory(name, failure) ? "is a folder" : "no such file");
}

void OneByOne::finish(bool batch, std::string_view lastWords) {
  if (failures_.empty()) finishRun(batch, lastWords);
  msgWrite(1, "ERROR - Not all inputs were converted:");
  for (const std::string& failure : failures_) printLine(failure);
  throw RunEnd{.status = 1, .pause = !batch, .keepsOutputs = true};
}

}  // namespace vortan
