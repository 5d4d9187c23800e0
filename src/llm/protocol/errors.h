// How a call to a model fails. A call that was stopped is no failure: it ends with Stopped, see base/task.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/error.h"
#include "json/type.h"
#include "llm/protocol/failures.h"
#include "llm/protocol/refusal.h"
#include "net/http.h"

namespace quorva {

// Its text is what people read: "Network error: the line went dead".
class LLMError : public Error {
 public:
  enum Kind {
    kProviderUnavailable,  // It can't be used at all: no key, no sign-in, no server.
    kRequestFailed,        // The server refused.
    kInvalidResponse,      // The answer can't be read.
    kResponseTruncated,    // The answer was cut short.
    kRateLimited,          // The server wants to be asked later.
    kNetwork,
    kTimedOut,  // The model is slow: a shorter question may help.
  };
  LLMError(Kind kind, std::string detail);  // With the phrase of its kind, which quotes the detail.
  LLMError(Kind kind, std::string detail, Sentence phrase, int status = 0);
  static LLMError rate_limited(uint32_t retry_after_seconds, bool is_told = false);
  static LLMError no_model();  // It is(kNoModelAnswers), and of the kind kProviderUnavailable.

  const Kind kind;
  const std::string detail;         // The text without the words that all errors of its kind begin with.
  const int status = 0;             // Of HTTP, when the server refused.
  const uint32_t retry_after = 0;   // Seconds, when it is kRateLimited.
  const bool is_wait_told = false;  // By the server, not guessed.

 private:
  struct Wait {
    uint32_t seconds;
    bool is_told;
  };
  explicit LLMError(Wait wait);
  explicit LLMError(const Phrase& all_that_is_said);
};

// What kind of trouble it is, for those who count failures.
enum class LlmFailureClass { kAuth, kRateLimit, kNetwork, kProvider5xx, kParse, kOther };
template <>
inline constexpr auto json::names_of<LlmFailureClass> =
    json::names<LlmFailureClass>({{LlmFailureClass::kAuth, "auth"},
                                  {LlmFailureClass::kRateLimit, "rate_limit"},
                                  {LlmFailureClass::kNetwork, "network"},
                                  {LlmFailureClass::kProvider5xx, "provider_5xx"},
                                  {LlmFailureClass::kParse, "parse"},
                                  {LlmFailureClass::kOther, "other"}});
LlmFailureClass classify_llm_error(const LLMError& error);

// The text as it may stand in the log: services quote parts of what they were sent.
std::string loggable_text(const LLMError& error);

// The answer ended at its longest length, so what should be JSON isn't.
LLMError truncated_error(std::string_view provider, uint32_t max_tokens);

LLMError no_response_error(const HttpError& error);
// At a server that the person starts, and may have to start now: "Ollama".
LLMError no_response_error(const HttpError& error, const char* server);
// A streamed answer broke off.
LLMError stream_network_error(const HttpError& error);

// An answer with the status 200 in which no model speaks: the login page of a hotel's Wi-Fi, or "Insufficient
// credits" as JSON.
LLMError no_answer_error(std::string_view body);
// The server wants to be asked later, or never, because the account is empty.
LLMError too_many_requests_error(const std::optional<std::string>& retry_after, std::string_view body);

// The server reported a failure within its stream. What it had said until then is the answer, and the failure
// is only logged; when it had said nothing, this throws.
void take_stream_failure(std::string_view provider, const std::string& failure, bool has_answer);

// The server answered with an error: "500 Internal Server Error: out of memory"
LLMError request_failed_error(int status, const std::string& body, const AskedModel& asked);

}  // namespace quorva
