// A model's answer while it arrives, line by line. What belongs to no answer is kept, because servers and
// proxies also refuse with the status 200.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "llm/protocol/errors.h"
#include "net/http.h"

namespace quorva {

class StreamedLines {
 public:
  explicit StreamedLines(HttpResponse& response) : response_(response) {}

  std::optional<std::string_view> next_line() { return response_.next_line(); }
  // What stands behind "data: " in the next line that begins so.
  std::optional<std::string_view> next_event();
  void keep(std::string_view other);

  // For an end without text and without its mark.
  LLMError no_answer();

 private:
  HttpResponse& response_;
  std::string others_;
};

}  // namespace quorva
