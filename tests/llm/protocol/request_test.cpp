/*
 * Pins down the exact JSON text of an LLMRequest, including the order of its fields and which of
 * them appear when unset, and checks how an LLMResponse learns who answered.
 */
#include "llm/protocol/request.h"

#include <gtest/gtest.h>

#include <limits>

#include "llm/protocol/response.h"

namespace quorva {
namespace {

TEST(LLMRequestTest, ItsTextIsWhatTheServiceReads) {
  LLMRequest request{.task_type = TaskType::kNameReconcile};
  const std::string plain =
      R"({"task_type":"name_reconcile","system_prompt":"","user_prompt":"","max_tokens":0,"temperature":null,)"
      R"("response_format":null)";
  EXPECT_EQ(json::to_json_string(request), plain + "}");
  // JSON has no NaN, so it's written as null, just like an unset temperature.
  request.temperature = std::numeric_limits<float>::quiet_NaN();
  EXPECT_EQ(json::to_json_string(request), plain + "}");
  // Unset metadata is left out altogether, whereas unset temperature and format appear as null.
  // Once present, even empty metadata is written as {}.
  request.task_metadata.emplace();
  EXPECT_EQ(json::to_json_string(request), plain + R"(,"task_metadata":{}})");

  request.temperature = 0.7f;
  request.response_format = ResponseFormat::kJson;
  // custom_kinds holds an empty list here rather than nothing, so it appears as []; likewise a 0
  // that was set is written.
  request.task_metadata = TaskMetadata{.candidate_matter_ids = {{"7"}}, .custom_kinds = {{}}, .variants = 0};
  EXPECT_EQ(
      json::to_json_string(request),
      R"({"task_type":"name_reconcile","system_prompt":"","user_prompt":"","max_tokens":0,"temperature":0.7,)"
      R"("response_format":"json","task_metadata":{"candidate_matter_ids":["7"],"custom_kinds":[],"variants":0}})");
}

TEST(LLMResponseTest, TheServiceNamesWhoAnsweredInOneOfTwoWays) {
  const std::string text = R"({"content":"Hi","tokens_used":{"input":3,"output":4},)";
  EXPECT_EQ(json::from_json<LLMResponse>(text + R"("model":"a"})").provider, "a");
  EXPECT_EQ(json::from_json<LLMResponse>(text + R"("provider":"b"})").provider, "b");
  // Both keys fill the same field, so a reply with both is rejected instead of one silently
  // winning.
  EXPECT_THROW(json::from_json<LLMResponse>(text + R"("model":"a","provider":"b"})"), json::ReadError);
}

}  // namespace
}  // namespace quorva
