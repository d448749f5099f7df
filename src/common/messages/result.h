// The outcome of an operation that can fail with a message.
#pragma once

#include <string>
#include <string_view>

namespace vortan {

struct RESULT_T {
  bool success = true;
  std::string message;

  void setError(std::string_view text) {
    success = false;
    message = text;
  }
};

}  // namespace vortan
