#include "llm/providers/cloud_provider.h"

#include <chrono>

#include "account/failures.h"
#include "account/service_calls.h"
#include "json/value.h"
#include "llm/protocol/limits.h"
#include "llm/protocol/no_model.h"
#include "llm/protocol/streamed_lines.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr const char* kProvider = "Quorva Cloud";

Sentence sign_in_first() {
  return {kSignInForModel, {{"provider", kProvider}}};
}

// A proxy in front of the service that can't reach it answers with a page, with nothing, or with the words of
// the status alone.
std::optional<HttpError> silence_behind_proxy(int status, const std::string& body) {
  if (status < 502 || status > 504) return std::nullopt;
  const std::string status_text = http_status_text(status);
  if (!status_text.ends_with(sentence_in(body))) return std::nullopt;
  return HttpError(status == 504 ? HttpError::Kind::kTimedOut : HttpError::Kind::kCannotConnect, status_text);
}

HttpResponse send_with(const std::string& token, HttpRequest request, const Run& run) {
  request.headers.push_back(bearer(token));
  try {
    return send(request, run);
  } catch (const HttpError& error) {
    throw no_response_error(error);
  }
}

std::string read_stream(HttpResponse& response, const OnToken& on_token) {
  std::string answer;
  StreamedLines lines(response);
  bool has_ended = false;
  while (const auto event = lines.next_event()) {
    if (*event == kStreamEnd) {
      has_ended = true;
      on_token(kStreamEnd);
      break;
    }
    const auto value = json::parse_if_json(*event);
    if (!value) continue;
    if (const auto* error = value->text_at("/error")) throw LLMError(LLMError::kResponseTruncated, *error);
    if (const auto* token = value->text_at("/token")) {
      answer += *token;
      on_token(*token);
    }
  }
  if (answer.empty() && !has_ended) throw lines.no_answer();
  return answer;
}

}  // namespace

LLMError cloud_refusal(int status, const std::string& body) {
  if (const auto silence = silence_behind_proxy(status, body)) return no_response_error(*silence);
  const LLMError refusal = request_failed_error(status, body, {kProvider, ""});
  if (status == 401) return {refusal.kind, refusal.detail, sign_in_first(), status};
  // Why the model behind it has failed. An older service sends no phrase.
  const Sentence said = said_by_service(body, status);
  if (said.code == kNoModelAnswers.code) return LLMError::no_model();
  if (said.code == kServiceSays.code) return refusal;
  // It is not the service that can't be reached.
  if (said.code == kModelOutOfReach.code)
    return {refusal.kind, refusal.detail, {kModelFails, {{"status", http_status_text(status)}}}, status};
  return {refusal.kind, refusal.detail, said, status};
}

bool CloudProvider::is_available(const Run&) {
  return !tokens_.access_token().empty();
}

LLMResponse CloudProvider::generate(const LLMRequest& request, const Run& run) {
  HttpResponse response = ask("/api/v2/llm/complete/", request, service_limits({.total = 90s}), run);
  LLMResponse reply = read_reply<LLMResponse>(response);
  // So the service says that the answer was cut short.
  if (reply.content.empty() && request.wants_json()) throw truncated_error(name(), request.max_tokens);
  return reply;
}

std::string CloudProvider::stream(const LLMRequest& request, const OnToken& on_token, const Run& run) {
  HttpResponse response = ask("/api/v2/llm/stream/", request, service_limits({.idle = 180s}), run);
  try {
    return read_stream(response, on_token);
  } catch (const HttpError& error) {
    throw stream_network_error(error);
  }
}

HttpResponse CloudProvider::ask(std::string_view path, const LLMRequest& request, HttpLimits limits,
                                const Run& run) {
  const std::string token = tokens_.access_token();
  if (token.empty()) throw LLMError(LLMError::kProviderUnavailable, "No auth token set", sign_in_first());

  HttpRequest post = json_post(address_of(Endpoint::kService).append(path), json::to_json_string(request));
  post.headers.push_back("Accept: application/json");  // So a refusal comes with its phrase.
  post.limits = limits;
  HttpResponse response = send_with(token, post, run);
  if (response.status() == 429)
    throw too_many_requests_error(response.header("Retry-After"), response.text_if_readable());
  if (response.status() == 401) {
    const auto newer = tokens_.renew(token, run);
    if (!newer)
      throw LLMError(LLMError::kProviderUnavailable, "Token expired and refresh failed", sign_in_first());
    response = send_with(*newer, post, run);
  }
  if (response.ok()) return response;
  throw cloud_refusal(response.status(), response.text_if_readable());
}

}  // namespace quorva
