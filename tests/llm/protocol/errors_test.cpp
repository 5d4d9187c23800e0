#include "llm/protocol/errors.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(LLMErrorTest, TheKindOfTroubleIsReadFromTheText) {
  using Class = LlmFailureClass;
  const std::pair<LLMError, Class> rows[] = {
      {{LLMError::kProviderUnavailable, "Invalid API key"}, Class::kAuth},
      {{LLMError::kProviderUnavailable, "Token expired and refresh failed"}, Class::kAuth},
      {{LLMError::kProviderUnavailable, "Cannot connect to Ollama at http://x"}, Class::kNetwork},
      {{LLMError::kProviderUnavailable, "No endpoint configured"}, Class::kOther},
      {{LLMError::kRequestFailed, "Server error 503: timed out"}, Class::kProvider5xx},
      {{LLMError::kRequestFailed, "500 Internal Server Error: "}, Class::kProvider5xx},
      {{LLMError::kRequestFailed, "403 Forbidden: "}, Class::kAuth},
      {{LLMError::kRequestFailed, "408: "}, Class::kNetwork},
      {{LLMError::kRequestFailed, "429 Too Many Requests: "}, Class::kRateLimit},
      {{LLMError::kRequestFailed, "404 Not Found: timed out"}, Class::kOther},
      {{LLMError::kRequestFailed, "4000 timed out"}, Class::kNetwork},
      {{LLMError::kRequestFailed, "600 gone"}, Class::kOther},
      {{LLMError::kNetwork, "401"}, Class::kNetwork},
      {LLMError::rate_limited(60), Class::kRateLimit},
      {{LLMError::kInvalidResponse, "500"}, Class::kParse},
      {truncated_error("ollama", 4096), Class::kParse},
  };
  for (const auto& [error, expected] : rows) EXPECT_EQ(classify_llm_error(error), expected) << error.what();
}

TEST(LLMErrorTest, TheLogDoesNotRepeatWhatServicesQuote) {
  const LLMError error(LLMError::kRequestFailed, "500: unreadable: \"SSN 123-45-6789\"");
  EXPECT_EQ(loggable_text(error), "Request failed: 500: unreadable: \"SSN [REDACTED:SSN]\"");
}

}  // namespace
}  // namespace quorva
