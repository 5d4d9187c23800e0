#include "llm/protocol/errors.h"

#include <fmt/format.h>

#include <charconv>
#include <utility>

#include "base/log.h"
#include "base/meaning.h"
#include "base/patterns.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "json/value.h"
#include "llm/protocol/no_model.h"

namespace quorva {
namespace {

constinit const FixedPattern kStatusAtBegin("^(?:Server error )?([1-5][0-9][0-9])(?![0-9])");

const Phrase& phrase_of(LLMError::Kind kind) {
  switch (kind) {
    case LLMError::kProviderUnavailable:
      return kModelUnavailable;
    case LLMError::kRequestFailed:
      return kModelRefuses;
    case LLMError::kInvalidResponse:
      return kModelUnreadable;
    case LLMError::kResponseTruncated:
      return kModelCutShort;
    case LLMError::kTimedOut:
      return kModelTimedOut;
    default:
      return kModelOutOfReach;
  }
}

// For logs and other programs, which read these beginnings.
const char* beginning_of(LLMError::Kind kind) {
  switch (kind) {
    case LLMError::kProviderUnavailable:
      return "Provider unavailable: ";
    case LLMError::kRequestFailed:
      return "Request failed: ";
    case LLMError::kInvalidResponse:
      return "Invalid response: ";
    case LLMError::kResponseTruncated:
      return "Response truncated: ";
    case LLMError::kTimedOut:
      return "No answer in time: ";
    default:
      return "Network error: ";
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
    : LLMError(kind, detail, Sentence(phrase_of(kind), {{"words", detail}})) {}

LLMError::LLMError(Kind kind, std::string detail, Sentence phrase, int status)
    : Error(meaning(std::move(phrase), beginning_of(kind) + detail)),
      kind(kind),
      detail(std::move(detail)),
      status(status) {}

LLMError::LLMError(Wait wait)
    : Error(meaning(kModelIsBusy, fmt::format("Rate limited, retry after {}s", wait.seconds))),
      kind(kRateLimited),
      retry_after(wait.seconds),
      is_wait_told(wait.is_told) {}

LLMError::LLMError(const Phrase& all_that_is_said)
    : Error(all_that_is_said), kind(kProviderUnavailable), detail(all_that_is_said.text) {}

LLMError LLMError::no_model() {
  return LLMError(kNoModelAnswers);
}

LLMError LLMError::rate_limited(uint32_t retry_after_seconds, bool is_told) {
  return LLMError(Wait{retry_after_seconds, is_told});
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
    case LLMError::kTimedOut:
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

LLMError no_response_error(const HttpError& error) {
  const bool is_slow = error.kind == HttpError::Kind::kTimedOut;
  return {is_slow ? LLMError::kTimedOut : LLMError::kNetwork, error.what()};
}

LLMError stream_network_error(const HttpError& error) {
  const bool is_idle = error.kind == HttpError::Kind::kTimedOut;
  return {is_idle ? LLMError::kTimedOut : LLMError::kNetwork,
          (is_idle ? "stream_idle_timeout: " : "") + std::string(error.what())};
}

std::string sentence_in(std::string_view body) {
  constexpr size_t kLongest = 400;  // Characters.
  body = trim(body);
  if (const auto json = json::parse_if_json(body)) {
    for (const char* place : {"/error/message", "/error", "/message", "/detail", "/detail/0/msg"}) {
      if (const std::string* text = json->text_at(place); text && !trim(*text).empty())
        return std::string(first_characters(trim(*text), kLongest));
    }
    return "";
  }
  return body.starts_with('<') || first_characters(body, kLongest) != body ? "" : std::string(body);
}

LLMError no_answer_error(std::string_view body) {
  const std::string sentence = json::parse_if_json(trim(body)) ? sentence_in(body) : std::string();
  if (!sentence.empty()) return {LLMError::kRequestFailed, sentence};
  return {LLMError::kInvalidResponse, "the server answers, but no model speaks"};
}

LLMError too_many_requests_error(const std::optional<std::string>& retry_after, std::string_view body) {
  constexpr uint32_t kUsualPause = 60;
  const std::string sentence = sentence_in(body);
  const std::string text = to_lower(body);
  for (const std::string_view empty :
       {"insufficient_quota", "insufficient credit", "billing_not_active", "out of credit"}) {
    if (text.find(empty) != std::string::npos)
      return {LLMError::kRequestFailed, fmt::format("429 Too Many Requests: {}", sentence)};
  }
  uint32_t seconds = 0;
  const std::string wait = retry_after.value_or("");
  const auto [end, failure] = std::from_chars(wait.data(), wait.data() + wait.size(), seconds);
  const bool is_told = failure == std::errc() && end == wait.data() + wait.size();
  return LLMError::rate_limited(is_told ? seconds : kUsualPause, is_told);
}

void take_stream_failure(std::string_view provider, const std::string& failure, bool has_answer) {
  if (!has_answer) throw LLMError(LLMError::kRequestFailed, failure);
  log_warn("{} broke off its answer: {}", provider, scrub_pii(failure).text);
}

LLMError request_failed_error(HttpResponse& response) {
  const std::string reason = response.text_if_readable();
  if (response.status() == 503 && says_no_model_answers(reason)) return LLMError::no_model();
  const std::string sentence = sentence_in(reason);
  return {LLMError::kRequestFailed,
          fmt::format("{}{}{}", response.status_text(), sentence.empty() ? "" : ": ", sentence)};
}

}  // namespace quorva
