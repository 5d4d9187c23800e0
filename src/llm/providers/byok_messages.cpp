/*
 * Builds addresses, headers and JSON bodies for three chat services, and reads their replies,
 * events and refusals back into common types. OpenAI and OpenRouter share one form of messages and
 * replies, while Anthropic has its own, so there are two parsers for whole replies and two for
 * events. Nothing is kept between calls: a body goes into `byok_chat_request`, and what comes back
 * must go to the parser of the same form.
 */
#include "llm/providers/byok_messages.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <initializer_list>
#include <iterator>
#include <utility>

#include "net/endpoints.h"

namespace quorva {
namespace {

using json::Value;

bool begins_with_one_of(std::string_view model, std::initializer_list<std::string_view> beginnings) {
  return std::ranges::any_of(beginnings, [&](auto beginning) { return model.starts_with(beginning); });
}

Value message(const char* role, const std::string& content) {
  return Value::Object{{"role", role}, {"content", content}};
}

// What OpenAI and OpenRouter have in common.
Value::Object chat_body(const LLMRequest& request, const std::string& model, bool stream) {
  Value::Object body{{"model", model},
                     {"messages", Value::Array{message("system", request.system_prompt),
                                               message("user", request.user_prompt)}}};
  if (request.wants_json()) body["response_format"] = Value::Object{{"type", "json_object"}};
  if (stream) {
    body["stream"] = true;
    body["stream_options"] = Value::Object{{"include_usage", true}};
  }
  return body;
}

// The caller can't tell a missing text from an empty one, which suits the checks here: both mean
// there is nothing to act on.
std::string text_or_empty(const Value& value, std::string_view path) {
  const std::string* text = value.text_at(path);
  return text ? *text : "";
}

bool finish_reason_is_length(const Value& reply) {
  return text_or_empty(reply, "/choices/0/finish_reason") == "length";
}

bool stop_reason_is_max_tokens(const Value& reply) {
  // A streamed event has the reason under "delta", a whole reply has it at the top.
  return text_or_empty(reply, reply.at("/delta/stop_reason") ? "/delta/stop_reason" : "/stop_reason") ==
         "max_tokens";
}

uint32_t tokens_at(const Value& reply, std::string_view path) {
  // A missing count becomes 0, and so does one beyond 32 bits, rather than being cut to a wrong
  // number. When both counts are 0, `meter_add_reply` estimates from the text.
  const uint64_t count = reply.count_at(path).value_or(0);
  return std::in_range<uint32_t>(count) ? static_cast<uint32_t>(count) : 0;
}

// Of Anthropic's content: a list of blocks, also of thoughts and other things.
const std::string* first_text(const Value& content) {
  const auto* blocks = content.get<Value::Array>();
  if (!blocks) return nullptr;
  // The text need not come first: a block of thoughts before it is skipped. A list without a text
  // block gives null, which the caller turns into an error.
  const auto block =
      std::ranges::find_if(*blocks, [](const Value& one) { return text_or_empty(one, "/type") == "text"; });
  return block == blocks->end() ? nullptr : block->text_at("/text");
}

}  // namespace

std::vector<std::string> byok_key_headers(ByokVendor vendor, const std::string& key) {
  if (vendor == ByokVendor::kAnthropic) return {"x-api-key: " + key, "anthropic-version: 2023-06-01"};
  return {bearer(key)};
}

HttpRequest byok_chat_request(ByokVendor vendor, const std::string& key, const Value& body) {
  std::string url;
  std::vector<std::string> headers = byok_key_headers(vendor, key);
  switch (vendor) {
    case ByokVendor::kAnthropic:
      url = address_of(Endpoint::kAnthropic) + "/v1/messages";
      break;
    case ByokVendor::kOpenRouter:
      url = address_of(Endpoint::kOpenRouter) + "/api/v1/chat/completions";
      headers.insert(headers.end(), {"HTTP-Referer: " + product_address(), "X-Title: Quorva"});
      break;
    default:
      url = address_of(Endpoint::kOpenAi) + "/v1/chat/completions";
  }
  HttpRequest request = json_post(std::move(url), json::to_json_string(body));
  // Appended, so that headers which `json_post` may have set stay.
  std::ranges::move(headers, std::back_inserter(request.headers));
  return request;
}

Value openai_chat_body(const LLMRequest& request, const std::string& model, bool stream) {
  Value::Object body = chat_body(request, model, stream);
  // OpenAI's reasoning models refuse "max_tokens" and a temperature of one's own. So "o3-mini"
  // gets "max_completion_tokens" and no temperature, "gpt-4o" gets "max_completion_tokens" with a
  // temperature, and "gpt-4-turbo" gets "max_tokens" with a temperature.
  const bool thinks = begins_with_one_of(model, {"o1", "o3", "o4", "gpt-5"});
  const bool is_newer = thinks || begins_with_one_of(model, {"gpt-4o", "chatgpt-"});
  body[is_newer ? "max_completion_tokens" : "max_tokens"] = request.max_tokens;
  if (!thinks) body["temperature"] = double{byok_temperature_for(request)};
  return body;
}

Value openrouter_chat_body(const LLMRequest& request, const std::string& model, uint32_t max_tokens,
                           bool stream) {
  Value::Object body = chat_body(request, model, stream);
  body["max_tokens"] = max_tokens;
  body["temperature"] = double{byok_temperature_for(request)};
  return body;
}

Value anthropic_messages_body(const LLMRequest& request, const std::string& model, bool stream) {
  // This body has no "response_format", so the wish for JSON is put in front of the system prompt.
  // That prompt is a field of its own here, not a message.
  constexpr std::string_view kOnlyJson = "You must respond with valid JSON only.\n\n";
  Value::Object body{{"model", model},
                     {"max_tokens", request.max_tokens},
                     {"system", (request.wants_json() ? std::string(kOnlyJson) : "") + request.system_prompt},
                     {"messages", Value::Array{message("user", request.user_prompt)}}};
  if (stream) body["stream"] = true;
  return body;
}

LLMResponse parse_openai_reply(const Value& reply, const LLMRequest& request, const std::string& label) {
  // JSON that was cut off can't be parsed, so it is an error. Plain text that was cut off is still
  // returned as the answer.
  if (request.wants_json() && finish_reason_is_length(reply))
    throw truncated_error(label, request.max_tokens);
  const std::string* content = reply.text_at("/choices/0/message/content");
  // An empty string is an answer; only missing content is not. A refusal then becomes the error's
  // own text, otherwise the whole reply goes into `no_answer_error`.
  if (!content) {
    const std::string refusal = text_or_empty(reply, "/choices/0/message/refusal");
    throw refusal.empty() ? no_answer_error(json::to_json_string(reply))
                          : LLMError(LLMError::kRequestFailed, refusal);
  }
  return {*content,
          {tokens_at(reply, "/usage/prompt_tokens"), tokens_at(reply, "/usage/completion_tokens")},
          label};
}

LLMResponse parse_anthropic_reply(const Value& reply, const LLMRequest& request, const std::string& label) {
  // Checked before the content is looked for, so a reply whose length was used up before any text
  // is reported as truncated when JSON was wanted.
  if (request.wants_json() && stop_reason_is_max_tokens(reply)) {
    throw truncated_error(label, request.max_tokens);
  }
  const Value* content = reply.find("content");
  const std::string* text = content ? first_text(*content) : nullptr;
  if (!text) throw no_answer_error(json::to_json_string(reply));
  return {*text, {tokens_at(reply, "/usage/input_tokens"), tokens_at(reply, "/usage/output_tokens")}, label};
}

ByokPiece parse_openai_event(std::string_view event) {
  // This mark is not JSON, so it is compared before parsing.
  if (event == "[DONE]") return {.is_last = true};
  // An event that can't be parsed yields an empty piece instead of an error, and the stream goes
  // on.
  const Value chunk = json::parse_if_json(event).value_or(Value());
  return {
      .text = text_or_empty(chunk, "/choices/0/delta/content"),
      .failure = text_or_empty(chunk, "/error/message") + text_or_empty(chunk, "/choices/0/delta/refusal"),
      .is_cut_off = finish_reason_is_length(chunk)};
}

ByokPiece parse_anthropic_event(std::string_view event) {
  const Value message = json::parse_if_json(event).value_or(Value());
  const std::string type = text_or_empty(message, "/type");
  if (type == "content_block_delta") return {.text = text_or_empty(message, "/delta/text")};
  // The reason for stopping comes with this event, before "message_stop" ends the stream.
  if (type == "message_delta") return {.is_cut_off = stop_reason_is_max_tokens(message)};
  if (type == "error") return {.failure = text_or_empty(message, "/error/message")};
  // Other types, such as "ping", give an empty piece that isn't the last.
  return {.is_last = type == "message_stop"};
}

LLMError byok_http_error(const AskedModel& asked, int status, const std::string& body) {
  // Both statuses are taken as a wrong key, whatever the body says.
  if (status == 401 || status == 403) {
    return {LLMError::kProviderUnavailable,
            "Invalid API key",
            {kWrongModelKey, {{"provider", asked.provider}}},
            status};
  }
  const char* begin = status >= 500 && status <= 599 ? "Server error " : "";
  const std::string sentence = sentence_in(body);
  // Status 503 with the sentence "Overloaded" gives "Server error 503: Overloaded"; status 400 has
  // no such beginning. Without a sentence the status text stands in.
  return {
      LLMError::kRequestFailed,
      sentence.empty() ? begin + http_status_text(status) : fmt::format("{}{}: {}", begin, status, sentence),
      meaning_of_refusal(asked, status, body), status};
}

std::optional<uint32_t> parse_afford_tokens(std::string_view body) {
  constexpr std::string_view kDigits = "0123456789";
  const size_t word = body.find("afford");
  // Only digits behind "afford" count, so a number earlier in the sentence is not taken. In "can
  // only afford 9640." reading stops at the full stop and gives 9640.
  const size_t digits = word == std::string_view::npos ? word : body.find_first_of(kDigits, word);
  if (digits == std::string_view::npos) return std::nullopt;
  uint32_t count = 0;
  const auto result = std::from_chars(body.data() + digits, body.data() + body.size(), count);
  // A number too large for 32 bits gives nothing, just as a missing one does.
  return result.ec == std::errc() ? std::optional(count) : std::nullopt;
}

}  // namespace quorva
