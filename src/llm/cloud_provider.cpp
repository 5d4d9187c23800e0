/*
 * Sends requests to Quorva's own service with the account's token, for a whole answer or one that
 * arrives in pieces. Both ways go through CloudProvider::ask, which renews a refused token once
 * and turns other failures into LLMError, so that they receive only successful responses.
 */
#include "llm/cloud_provider.h"

#include <chrono>

#include "json/value.h"
#include "net/endpoints.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

constexpr uint32_t kPauseAfterRateLimit = 60;

// Adds the token to its own copy of the request. A second attempt with the same `post` therefore
// carries just the newer token.
HttpResponse send_with(const std::string& token, HttpRequest request, const Run& run) {
  request.headers.push_back(bearer(token));
  try {
    return send(request, run);
  } catch (const HttpError& error) {
    throw LLMError(LLMError::kNetwork, error.what());
  }
}

std::string read_stream(HttpResponse& response, const OnToken& on_token) {
  std::string answer;
  while (const auto event = response.next_event()) {
    if (*event == kStreamEnd) {
      // The end mark is passed on but isn't part of the answer. If the events run out without it,
      // the text so far is returned and the listener gets no mark.
      on_token(kStreamEnd);
      break;
    }
    json::Value value;
    try {
      value = json::parse(*event);
    } catch (const json::ReadError&) {
      // An event that isn't JSON is skipped and doesn't end the stream.
      continue;
    }
    // Looked for before the token. An error throws away the gathered answer, though the listener
    // already has its pieces.
    const json::Value* const error = value.find("error");
    if (const auto* text = error ? error->get<std::string>() : nullptr)
      throw LLMError(LLMError::kResponseTruncated, *text);
    const json::Value* const token = value.find("token");
    if (const auto* text = token ? token->get<std::string>() : nullptr) {
      answer += *text;
      on_token(*text);
    }
  }
  return answer;
}

}  // namespace

bool CloudProvider::is_available(const Run&) {
  return !tokens_.access_token().empty();
}

LLMResponse CloudProvider::generate(const LLMRequest& request, const Run& run) {
  HttpResponse response = ask("/api/v2/llm/complete/", request, {.total = 90s}, run);
  try {
    return json::from_json<LLMResponse>(response.text());
  } catch (const Error& error) {  // It broke off, or it is something else.
    throw LLMError(LLMError::kInvalidResponse, error.what());
  }
}

std::string CloudProvider::stream(const LLMRequest& request, const OnToken& on_token, const Run& run) {
  // Limits the silence rather than the whole time, as a long answer may rightly take more than 180
  // seconds.
  HttpResponse response = ask("/api/v2/llm/stream/", request, {.idle = 180s}, run);
  try {
    return read_stream(response, on_token);
  } catch (const HttpError& error) {
    throw stream_network_error(error);
  }
}

HttpResponse CloudProvider::ask(std::string_view path, const LLMRequest& request, HttpLimits limits,
                                const Run& run) {
  const std::string token = tokens_.access_token();
  if (token.empty()) throw LLMError(LLMError::kProviderUnavailable, "No auth token set");

  HttpRequest post = json_post(address_of(Endpoint::kService).append(path), json::to_json_string(request));
  post.limits = limits;
  HttpResponse response = send_with(token, post, run);
  if (response.status() == 429) throw LLMError::rate_limited(kPauseAfterRateLimit);
  if (response.status() == 401) {
    // Hands over the refused token along with the request for a newer one. There is a single
    // renewal: if the second attempt is refused as well, the check below throws.
    const auto newer = tokens_.renew(token, run);
    if (!newer) throw LLMError(LLMError::kProviderUnavailable, "Token expired and refresh failed");
    response = send_with(*newer, post, run);
  }
  if (!response.ok()) throw request_failed_error(response);
  return response;
}

}  // namespace quorva
