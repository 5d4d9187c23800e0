/*
 * Sends a request to the service the user has chosen, and answers the reply whole or piece by
 * piece. `generate` and `stream` first copy the config under the lock, so a change meanwhile can't
 * mix one service's key with another's parser. Both go through `ask`, which builds and posts the
 * body and turns refusals into `LLMError`, so they only read accepted responses. Then `generate`
 * parses one reply, while `stream` hands on each text and returns all of them joined.
 */
#include "llm/providers/byok_provider.h"

#include <fmt/format.h>

#include <chrono>
#include <utility>

#include "base/log.h"
#include "llm/protocol/limits.h"
#include "llm/protocol/streamed_lines.h"
#include "llm/providers/byok_messages.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr HttpLimits kWhole = model_limits({.connect = 15s, .total = 300s});
// A streamed answer is limited by its silence instead of a total, since a long one may still be
// arriving after 300 seconds.
constexpr HttpLimits kStreamed = model_limits({.connect = 15s, .idle = 180s});

std::string label_of(const ByokConfig& config, const LLMRequest& request) {
  return fmt::format("byok_{}/{}", name_of(config.provider), byok_model_for_task(config, request.task_type));
}

AskedModel asked_by(const ByokConfig& config, const LLMRequest& request) {
  return {std::string(title_of(config.provider)), byok_model_for_task(config, request.task_type)};
}

HttpResponse post(const ByokConfig& config, const json::Value& body, bool stream, const Run& run) {
  HttpRequest request = byok_chat_request(config.provider, byok_api_key(config), body);
  request.limits = stream ? kStreamed : kWhole;
  return send(request, run);
}

// OpenRouter refuses a request whose longest answer would cost more than the user's credit, and tells how
// long it may be. Then it is asked once more, for a little less than that.
HttpResponse post_openrouter_adaptive(const ByokConfig& config, const LLMRequest& request,
                                      const std::string& model, bool stream, const Run& run) {
  const auto ask_for = [&](uint32_t max_tokens) {
    return post(config, openrouter_chat_body(request, model, max_tokens, stream), stream, run);
  };
  HttpResponse response = ask_for(request.max_tokens);
  // Any other status, good or bad, goes back to `ask`, which judges it.
  if (response.status() != 402) return response;

  // Kept, because both the number and the error are taken from it.
  const std::string refusal = response.text_if_readable();
  const uint32_t affordable = parse_afford_tokens(refusal).value_or(0);
  // 9641 affordable tokens give 9158, with the fraction cut off.
  const auto max_tokens = static_cast<uint32_t>(affordable * 0.95);
  constexpr uint32_t kTooShort = 63;
  // A refusal without a number counts as 0 and ends here. 67 affordable tokens give 63 and fail,
  // while 68 give 64 and are tried. A limit no lower than the refused one would not make the
  // request cheaper.
  if (max_tokens <= kTooShort || max_tokens >= request.max_tokens)
    throw byok_http_error(asked_by(config, request), 402, refusal);
  log_warn("OpenRouter 402 (afford {}); retrying max_tokens {} -> {}", affordable, request.max_tokens,
           max_tokens);
  // This answer is returned whatever its status, so a second 402 becomes an error in `ask` and not
  // another try.
  return ask_for(max_tokens);
}

HttpResponse post(const ByokConfig& config, const LLMRequest& request, bool stream, const Run& run) {
  const std::string& model = byok_model_for_task(config, request.task_type);
  // Checked before anything is sent, so a missing key is reported apart from a wrong one, which
  // only the service can tell.
  if (byok_api_key(config).empty()) {
    throw LLMError(LLMError::kProviderUnavailable, "No API key configured for BYOK provider",
                   {kNoModelKey, {{"provider", std::string(title_of(config.provider))}}});
  }
  log_info("BYOK {} {}: model={} max_tokens={}", title_of(config.provider), stream ? "stream" : "request",
           model, request.max_tokens);
  switch (config.provider) {
    case ByokVendor::kAnthropic:
      return post(config, anthropic_messages_body(request, model, stream), stream, run);
    case ByokVendor::kOpenRouter:
      return post_openrouter_adaptive(config, request, model, stream, run);
    default:
      return post(config, openai_chat_body(request, model, stream), stream, run);
  }
}

// Answers the response of a service that has accepted the request.
HttpResponse ask(const LLMRequest& request, const ByokConfig& config, bool stream, const Run& run) try {
  HttpResponse response = post(config, request, stream, run);
  // Must stand before the general check, which would take 429 as any other refusal and lose the
  // "Retry-After" header.
  if (response.status() == 429)
    throw too_many_requests_error(response.header("Retry-After"), response.text_if_readable());
  if (!response.ok())
    throw byok_http_error(asked_by(config, request), response.status(), response.text_if_readable());
  return response;
} catch (const HttpError& error) {
  // Also covers the second request to OpenRouter, as it is posted within the same call.
  throw no_response_error(error);
}

}  // namespace

ByokProvider::ByokProvider(ByokConfig config) : config_(std::move(config)) {}

bool ByokProvider::is_available(const Run&) {
  // Asks no service: a key that is present but wrong still counts as available. The copied config
  // lives to the end of this expression, long enough for the reference into it.
  return !byok_api_key(config()).empty();
}

LLMResponse ByokProvider::generate(const LLMRequest& request, const Run& run) {
  const ByokConfig config = this->config();
  HttpResponse response = ask(request, config, false, run);
  // Throws `LLMError` itself when the connection breaks or the body is no JSON, so no catch is
  // needed here.
  const auto reply = read_reply<json::Value>(response);
  return config.provider == ByokVendor::kAnthropic
             ? parse_anthropic_reply(reply, request, label_of(config, request))
             : parse_openai_reply(reply, request, label_of(config, request));
}

std::string ByokProvider::stream(const LLMRequest& request, const OnToken& on_token, const Run& run) try {
  const ByokConfig config = this->config();
  const auto parse = config.provider == ByokVendor::kAnthropic ? parse_anthropic_event : parse_openai_event;
  HttpResponse response = ask(request, config, true, run);
  std::string answer, failure;
  ByokPiece piece;
  StreamedLines lines(response);
  bool has_spoken = false;  // It may say nothing, but in the right form.
  while (!piece.is_last) {
    const auto event = lines.next_event();
    // The stream ended without its last mark. `is_last` stays false, and what has arrived is still
    // judged below.
    if (!event) break;
    piece = parse(*event);
    has_spoken = true;
    if (!piece.text.empty()) {
      answer += piece.text;
      on_token(piece.text);
    }
    // The pieces before were already handed to `on_token`, so a caller can see text and then this
    // error. When plain text was asked for, reading goes on and the short answer is returned.
    if (piece.is_cut_off && request.wants_json()) {
      throw truncated_error(label_of(config, request), request.max_tokens);
    }
    if (!piece.failure.empty()) failure = piece.failure;
  }
  // Events count here, not text: a stream of proper events without text returns an empty answer.
  // With no event at all, the kept lines become the error.
  if (!has_spoken) throw lines.no_answer();
  if (!failure.empty()) take_stream_failure(label_of(config, request), failure, !answer.empty());
  // Sent only when the service has marked the end, so a caller of `on_token` can tell a finished
  // answer from one that just stopped.
  if (piece.is_last) on_token(kStreamEnd);
  return answer;
} catch (const HttpError& error) {
  // `ask` has already turned its own network errors into `LLMError`, so this is for a break after
  // the response was accepted.
  throw stream_network_error(error);
}

void ByokProvider::set_byok_config(ByokConfig config) {
  std::lock_guard hold(lock_);
  config_ = std::move(config);
}

ByokConfig ByokProvider::config() const {
  std::lock_guard hold(lock_);
  // Copied while the lock is held; a reference would let callers read while `set_byok_config`
  // writes.
  return config_;
}

}  // namespace quorva
