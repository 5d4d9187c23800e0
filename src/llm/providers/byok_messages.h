// What OpenAI, Anthropic and OpenRouter are sent with the user's own key, and what their answers mean.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/request.h"
#include "llm/protocol/response.h"
#include "llm/providers/byok_config.h"

namespace quorva {

// What proves the user's key to the service: headers for every request.
std::vector<std::string> byok_key_headers(ByokVendor vendor, const std::string& key);

// A question with this body. How long it may take is up to the caller.
HttpRequest byok_chat_request(ByokVendor vendor, const std::string& key, const json::Value& body);

json::Value openai_chat_body(const LLMRequest& request, const std::string& model, bool stream);
json::Value anthropic_messages_body(const LLMRequest& request, const std::string& model, bool stream);
// `max_tokens` may be less than the request asks for: as much as the user's credit pays for.
json::Value openrouter_chat_body(const LLMRequest& request, const std::string& model, uint32_t max_tokens,
                                 bool stream);

// Whole answers. `label` names service and model: "byok_openai/gpt-4o". They throw LLMError.
LLMResponse parse_openai_reply(const json::Value& reply, const LLMRequest& request, const std::string& label);
LLMResponse parse_anthropic_reply(const json::Value& reply, const LLMRequest& request,
                                  const std::string& label);

// What one event of a streamed answer brings. An event that brings nothing is passed over.
struct ByokPiece {
  std::string text = {};
  std::string failure = {};  // What the service says when it can't go on.
  bool is_cut_off = false;   // The answer has reached its longest length.
  bool is_last = false;
};
ByokPiece parse_openai_event(std::string_view event);
ByokPiece parse_anthropic_event(std::string_view event);

LLMError byok_http_error(const AskedModel& asked, int status, const std::string& body);

// How many tokens OpenRouter says the credit pays for: "... can only afford 9640."
std::optional<uint32_t> parse_afford_tokens(std::string_view body);

}  // namespace quorva
