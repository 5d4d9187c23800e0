/*
 * Checks how a failed model call becomes an LLMError that carries a sentence for people, a failure
 * class and a text for the log. Status and body together pick the phrase, while the class is
 * asserted separately because the two can point different ways. A 429 is split further, into a
 * busy model with a waiting time and an account without credit. Log text is checked for redaction.
 */
#include "llm/protocol/errors.h"

#include <gtest/gtest.h>

#include "llm/protocol/no_model.h"

namespace quorva {
namespace {

// What people can do about it differs, and most vendors have codes for it.
TEST(LLMErrorTest, ARefusalIsKnownByItsStatusAndTheCodeOfTheVendor) {
  using Class = LlmFailureClass;
  struct Row {
    int status;
    const char* body;
    const Phrase& phrase;
    Class trouble;
  };
  // The 403 with billing_error talks of credit and still classes as kAuth, so phrase and class
  // don't follow from each other. The 500 mentions "model not found" and yet isn't kNoSuchModel:
  // the same words count under a 404 but not under a server error.
  const Row rows[] = {
      {402, "", kNoModelCredit, Class::kOther},
      {403, R"({"error":{"type":"billing_error","message":"Pay"}})", kNoModelCredit, Class::kAuth},
      {400, R"({"error":{"type":"invalid_request_error","message":"Your credit balance is too low"}})",
       kNoModelCredit, Class::kOther},
      {400, R"({"error":{"code":"context_length_exceeded","message":"Less!"}})", kTooMuchForModel,
       Class::kOther},
      {413, "<html>", kTooMuchForModel, Class::kOther},
      {404, R"({"error":"model 'large' not found"})", kNoSuchModel, Class::kOther},
      {400, R"({"error":{"code":"model_not_found","message":"?"}})", kNoSuchModel, Class::kOther},
      {404, "<html>", kModelFails, Class::kOther},
      {408, "", kModelFails, Class::kNetwork},
      {429, R"({"error":"Slow down"})", kModelIsBusy, Class::kRateLimit},
      {500, R"({"error":"out of memory: model not found"})", kModelRefuses, Class::kProvider5xx},
      {503, "No language model answers on this computer. Choose a provider in Settings.", kNoModelAnswers,
       Class::kOther},
  };
  for (const auto& [status, body, phrase, trouble] : rows) {
    const LLMError error = request_failed_error(status, body, {"OpenAI", "large"});
    EXPECT_EQ(error.sentence().code, phrase.code) << status << body;
    EXPECT_EQ(classify_llm_error(error), trouble) << status << body;
  }
}

// An empty account answers with the status of a busy one, but waiting doesn't fill it.
TEST(LLMErrorTest, OnlyABusyModelIsWaitedFor) {
  const LLMError busy = too_many_requests_error("7", R"({"error":{"code":"rate_limit_exceeded"}})");
  EXPECT_TRUE(busy.is(kModelIsBusy));
  EXPECT_EQ(busy.retry_after, 7u);
  // Minutes are rounded up: 3601 seconds are 60 minutes and one second, so 61 are named. Rounding
  // down would send people back too early.
  const Sentence minutes = too_many_requests_error("3601", "").sentence();
  EXPECT_EQ(std::get<int64_t>(minutes.facts.front().value), 61);
  const LLMError empty =
      too_many_requests_error("7", R"({"error":{"code":"insufficient_quota","message":"See your plan."}})");
  EXPECT_TRUE(empty.is(kNoModelCredit));
  // The kind has to differ from that of a busy model although both have status 429, or callers
  // would wait and retry in vain.
  EXPECT_EQ(empty.kind, LLMError::kRequestFailed);
  EXPECT_STREQ(empty.what(), "Request failed: 429 Too Many Requests: See your plan.");
}

TEST(LLMErrorTest, TheLogDoesNotRepeatWhatServicesQuote) {
  const LLMError error(LLMError::kRequestFailed, "500: unreadable: \"SSN 123-45-6789\"");
  EXPECT_EQ(loggable_text(error), "Request failed: 500: unreadable: \"SSN [REDACTED:SSN]\"");
}

}  // namespace
}  // namespace quorva
