/*
 * Turns what goes wrong in a call to a model into an LLMError. Such an error carries a kind for
 * the program, a phrase for people and a plain text for logs, which begins with words fixed by the
 * kind. The functions at the end choose these from an HTTP error, a status or a body, and
 * classify_llm_error later sorts the finished error for counting.
 */
#include "llm/protocol/errors.h"

#include <fmt/format.h>

#include <utility>

#include "base/log.h"
#include "base/meaning.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "json/value.h"
#include "llm/protocol/no_model.h"
#include "net/retry_after.h"

namespace quorva {
namespace {

// Rate limits don't come by here: their constructor takes kModelIsBusy itself. The default serves
// kNetwork.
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

Sentence reason_of(const HttpError& error) {
  const bool is_slow = error.kind == HttpError::Kind::kTimedOut;
  return {is_slow ? kModelTimedOut : kModelOutOfReach, {{"words", error.sentence()}}};
}

// An error without a status has 0 and ends as kOther, as does a 404; a 503 is kProvider5xx.
LlmFailureClass class_of_status(int status) {
  if (status == 401 || status == 403) return LlmFailureClass::kAuth;
  if (status == 408) return LlmFailureClass::kNetwork;
  if (status == 429) return LlmFailureClass::kRateLimit;
  return status >= 500 && status <= 599 ? LlmFailureClass::kProvider5xx : LlmFailureClass::kOther;
}

}  // namespace

// detail is copied both times. Arguments are evaluated in no fixed order, so a move could empty it
// before the phrase quotes it.
LLMError::LLMError(Kind kind, std::string detail)
    : LLMError(kind, detail, Sentence(phrase_of(kind), {{"words", detail}})) {}

// The base is built first and reads detail; the member takes it over afterwards.
LLMError::LLMError(Kind kind, std::string detail, Sentence phrase, int status)
    : Error(meaning(std::move(phrase), beginning_of(kind) + detail)),
      kind(kind),
      detail(std::move(detail)),
      status(status) {}

// People are told minutes, while the log text and retry_after keep the seconds.
LLMError::LLMError(Wait wait)
    : Error(meaning({kModelIsBusy, {{"count", RetryAfter{wait.seconds}.minutes()}}},
                    fmt::format("Rate limited, retry after {}s", wait.seconds))),
      kind(kRateLimited),
      retry_after(wait.seconds),
      is_wait_told(wait.is_told) {}

// The phrase's fixed text is the whole message here, without "Provider unavailable: " before it.
LLMError::LLMError(const Phrase& all_that_is_said)
    : Error(all_that_is_said), kind(kProviderUnavailable), detail(all_that_is_said.fixed.text()) {}

LLMError LLMError::no_model() {
  return LLMError(kNoModelAnswers);
}

LLMError LLMError::rate_limited(uint32_t retry_after_seconds, bool is_told) {
  return LLMError(Wait{retry_after_seconds, is_told});
}

LlmFailureClass classify_llm_error(const LLMError& error) {
  // The phrase is looked at before the kind: a missing key may come without a status, and the kind
  // alone would then make it kOther.
  if (error.is(kNoModelKey) || error.is(kWrongModelKey) || error.is(kSignInForModel))
    return LlmFailureClass::kAuth;
  if (error.is(kNoModelServer)) return LlmFailureClass::kNetwork;
  switch (error.kind) {
    case LLMError::kProviderUnavailable:
    case LLMError::kRequestFailed:
      return class_of_status(error.status);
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
  return {is_slow ? LLMError::kTimedOut : LLMError::kNetwork, error.what(), reason_of(error)};
}

// Only a refused connection suggests that the server isn't running. A timeout, for one, takes the
// general way and stays kTimedOut.
LLMError no_response_error(const HttpError& error, const char* server) {
  if (error.kind != HttpError::Kind::kCannotConnect) return no_response_error(error);
  return {LLMError::kNetwork, error.what(), {kNoModelServer, {{"server", server}}}};
}

// The marker goes into the text for logs; people get the phrase from reason_of, without it.
LLMError stream_network_error(const HttpError& error) {
  const bool is_idle = error.kind == HttpError::Kind::kTimedOut;
  return {is_idle ? LLMError::kTimedOut : LLMError::kNetwork,
          (is_idle ? "stream_idle_timeout: " : "") + std::string(error.what()), reason_of(error)};
}

LLMError no_answer_error(std::string_view body) {
  // A sentence is looked for only in JSON, so the HTML of a login page isn't quoted and ends as
  // kInvalidResponse.
  const std::string sentence = json::parse_if_json(trim(body)) ? sentence_in(body) : std::string();
  if (!sentence.empty()) return {LLMError::kRequestFailed, sentence, meaning_of_refusal({}, 200, body)};
  return {LLMError::kInvalidResponse, "the server answers, but no model speaks"};
}

LLMError too_many_requests_error(const std::optional<std::string>& retry_after, std::string_view body) {
  const Sentence reason = meaning_of_refusal({}, 429, body);
  // An empty account isn't mended by waiting, so this is kRequestFailed and has no retry_after.
  // Its status 429 still makes classify_llm_error count it as kRateLimit.
  if (reason.code == kNoModelCredit.code) {
    return {LLMError::kRequestFailed, fmt::format("429 Too Many Requests: {}", sentence_in(body)), reason,
            429};
  }
  const RetryAfter wait = read_retry_after(retry_after);
  return LLMError::rate_limited(wait.seconds, wait.is_told);
}

void take_stream_failure(std::string_view provider, const std::string& failure, bool has_answer) {
  // Nothing can be kept, so the failure becomes the outcome. The error itself carries no status;
  // the 200 only helps to choose the phrase.
  if (!has_answer) throw LLMError(LLMError::kRequestFailed, failure, meaning_of_refusal({}, 200, failure));
  log_warn("{} broke off its answer: {}", provider, scrub_pii(failure).text);
}

// The status and the whole trimmed body must both match to give no_model(); the same sentence with
// a 500 is an ordinary refusal.
LLMError request_failed_error(int status, const std::string& body, const AskedModel& asked) {
  // The service sends this sentence alone, as plain text.
  if (status == 503 && trim(body) == kNoModelAnswers.fixed.text()) return LLMError::no_model();
  const std::string sentence = sentence_in(body);
  // Without a sentence in the body the colon goes too: "500 Internal Server Error".
  return {LLMError::kRequestFailed,
          fmt::format("{}{}{}", http_status_text(status), sentence.empty() ? "" : ": ", sentence),
          meaning_of_refusal(asked, status, body), status};
}

}  // namespace quorva
