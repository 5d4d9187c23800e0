/*
 * Builds the errors that calls to models end with, each with a text that begins with its kind.
 */
#include "llm/errors.h"

#include <fmt/format.h>

#include <utility>

namespace quorva {
namespace {

// Rate limits get their text from a constructor of their own, so the default is meant for
// kNetwork.
std::string_view beginning(LLMError::Kind kind) {
  switch (kind) {
    case LLMError::kProviderUnavailable:
      return "Provider unavailable";
    case LLMError::kRequestFailed:
      return "Request failed";
    case LLMError::kInvalidResponse:
      return "Invalid response";
    case LLMError::kResponseTruncated:
      return "Response truncated";
    default:
      return "Network error";
  }
}

}  // namespace

// The base is initialized before the members, so the text is formatted while detail still has its
// content, and only then is detail moved.
LLMError::LLMError(Kind kind, std::string detail)
    : Error(fmt::format("{}: {}", beginning(kind), detail)), kind(kind), detail(std::move(detail)) {}

LLMError::LLMError(uint32_t retry_after_seconds)
    : Error(fmt::format("Rate limited, retry after {}s", retry_after_seconds)),
      kind(kRateLimited),
      retry_after(retry_after_seconds) {}

LLMError LLMError::rate_limited(uint32_t retry_after_seconds) {
  return LLMError(retry_after_seconds);
}

LLMError truncated_error(std::string_view provider, uint32_t max_tokens) {
  return {LLMError::kResponseTruncated,
          fmt::format(
              "response_truncated_max_tokens: {} stopped at max_tokens={}; retry with a smaller batch or a "
              "higher max_tokens",
              provider, max_tokens)};
}

// An idle stream stays a kNetwork error and is told apart by its text: "Network error:
// stream_idle_timeout: ...".
LLMError stream_network_error(const HttpError& error) {
  const bool is_idle = error.kind == HttpError::Kind::kTimedOut;
  return {LLMError::kNetwork, (is_idle ? "stream_idle_timeout: " : "") + std::string(error.what())};
}

// The colon after the status stays even when the body yields no text.
LLMError request_failed_error(HttpResponse& response) {
  return {LLMError::kRequestFailed,
          fmt::format("{}: {}", response.status_text(), response.text_if_readable())};
}

}  // namespace quorva
