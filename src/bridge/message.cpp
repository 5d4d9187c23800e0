#include "bridge/message.h"

#include <fmt/format.h>

namespace quorva {

std::string answer_message(std::string_view id_json, const CommandAnswer& answer) {
  std::string message =
      fmt::format(R"({{"id":{},"{}":{}}})", id_json, answer.ok ? "result" : "error", answer.json);
  // The members of the phrase stand among those of the message.
  if (!answer.phrase.empty()) message.replace(message.size() - 1, 1, "," + answer.phrase.substr(1));
  return message;
}

std::string event_message(std::string_view event, std::string_view payload_json) {
  return fmt::format(R"({{"event":{},"payload":{}}})", json::json_quote_text(event), payload_json);
}

}  // namespace quorva
