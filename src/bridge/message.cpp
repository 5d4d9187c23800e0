#include "bridge/message.h"

#include <fmt/format.h>

namespace quorva {

std::string answer_message(std::string_view id_json, const CommandAnswer& answer) {
  return fmt::format(R"({{"id":{},"{}":{}}})", id_json, answer.ok ? "result" : "error", answer.json);
}

std::string event_message(std::string_view event, std::string_view payload_json) {
  return fmt::format(R"({{"event":{},"payload":{}}})", json::json_quote_text(event), payload_json);
}

}  // namespace quorva
