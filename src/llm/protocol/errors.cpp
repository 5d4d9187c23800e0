#include "llm/protocol/errors.h"

#include <fmt/format.h>

#include <utility>

#include "base/log.h"
#include "base/patterns.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "llm/protocol/no_model.h"

namespace quorva {
namespace {

constinit const FixedPattern kStatusAtBegin("^(?:Server error )?([1-5][0-9][0-9])(?![0-9])");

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

LlmFailureClass class_of_unavailable(const std::string& detail) {
  const std::string text = to_lower(detail);
  const auto says = [&](std::string_view words) { return text.find(words) != std::string::npos; };
  if (says("api key") || says("auth token") || says("token expired")) return LlmFailureClass::kAuth;
  return says("cannot connect") ? LlmFailureClass::kNetwork : LlmFailureClass::kOther;
}

LlmFailureClass class_of_refusal(std::string_view detail) {
  const auto found = kStatusAtBegin->find(detail);
  if (!found) {
    const bool timed_out = detail.find("timed out") != std::string_view::npos;
    return timed_out ? LlmFailureClass::kNetwork : LlmFailureClass::kOther;
  }
  const std::string_view status = found->groups[1];
  if (status == "401" || status == "403") return LlmFailureClass::kAuth;
  if (status == "408") return LlmFailureClass::kNetwork;
  if (status == "429") return LlmFailureClass::kRateLimit;
  return status[0] == '5' ? LlmFailureClass::kProvider5xx : LlmFailureClass::kOther;
}

}  // namespace

LLMError::LLMError(Kind kind, std::string detail)
    : Error(fmt::format("{}: {}", beginning(kind), detail)), kind(kind), detail(std::move(detail)) {}

LLMError::LLMError(uint32_t retry_after_seconds)
    : Error(fmt::format("Rate limited, retry after {}s", retry_after_seconds)),
      kind(kRateLimited),
      retry_after(retry_after_seconds) {}

LLMError::LLMError(const Phrase& phrase) : Error(phrase), kind(kProviderUnavailable), detail(phrase.text) {}

LLMError LLMError::no_model() {
  return LLMError(kNoModelAnswers);
}

LLMError LLMError::rate_limited(uint32_t retry_after_seconds) {
  return LLMError(retry_after_seconds);
}

LlmFailureClass classify_llm_error(const LLMError& error) {
  switch (error.kind) {
    case LLMError::kProviderUnavailable:
      return class_of_unavailable(error.detail);
    case LLMError::kRequestFailed:
      return class_of_refusal(error.detail);
    case LLMError::kRateLimited:
      return LlmFailureClass::kRateLimit;
    case LLMError::kNetwork:
      return LlmFailureClass::kNetwork;
    default:
      return LlmFailureClass::kParse;
  }
}

std::string loggable_text(const LLMError& error) {
  return scrub_pii(error.what()).text;
}

LLMError truncated_error(std::string_view provider, uint32_t max_tokens) {
  return {LLMError::kResponseTruncated,
          fmt::format(
              "response_truncated_max_tokens: {} stopped at max_tokens={}; retry with a smaller batch or a "
              "higher max_tokens",
              provider, max_tokens)};
}

LLMError stream_network_error(const HttpError& error) {
  const bool is_idle = error.kind == HttpError::Kind::kTimedOut;
  return {LLMError::kNetwork, (is_idle ? "stream_idle_timeout: " : "") + std::string(error.what())};
}

void take_stream_failure(std::string_view provider, const std::string& failure, bool has_answer) {
  if (!has_answer) throw LLMError(LLMError::kRequestFailed, failure);
  log_warn("{} broke off its answer: {}", provider, scrub_pii(failure).text);
}

LLMError request_failed_error(HttpResponse& response) {
  const std::string reason = response.text_if_readable();
  if (response.status() == 503 && says_no_model_answers(reason)) return LLMError::no_model();
  return {LLMError::kRequestFailed, fmt::format("{}: {}", response.status_text(), reason)};
}

}  // namespace quorva
