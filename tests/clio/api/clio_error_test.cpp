/*
 * Checks what becomes of a failed request to Clio: the log text holds the status and the whole
 * reply, while the sentence for pages holds just Clio's message, or the name of the status if the
 * reply has none that can be read.
 */
#include "clio/api/clio_error.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "json/sentence.h"

namespace quorva::clio {
namespace {

TEST(ClioErrorTest, PagesQuoteClioAndLogsGetItsWholeReply) {
  const struct {
    int status;
    std::string reply, words;
  } cases[] = {
      {403, R"({"error":{"type":"ForbiddenError","message":"You may not see this matter"}})",
       "You may not see this matter"},
      {409, R"({"message":"Busy"})", "Busy"},
      {502, "<html>Bad gateway</html>", "502 Bad Gateway"},
      {403, R"({"error":{"message":)", "403 Forbidden"},
  };
  for (const auto& [status, reply, words] : cases) {
    const ClioError error = ClioError::api(status, reply);
    EXPECT_EQ(error.what(), fmt::format("clio API error {}: {}", status, reply));
    // The words go into the expected JSON unescaped, so those of a new case must have no quotes or
    // backslashes.
    EXPECT_EQ(json::to_json_string(json::phrase_value(error.sentence())),
              fmt::format(R"({{"code":"clio.says","facts":{{"words":"{}"}}}})", words));
  }
}

TEST(ClioErrorTest, TheNameOfAStepIsForLogsOnly) {
  try {
    // The step goes in front of the message but leaves the kind of error as it was, so callers can
    // still ask for kNotConnected.
    in_step("list matters", []() -> int { throw ClioError::not_connected(); });
    FAIL();
  } catch (const Error& error) {
    EXPECT_STREQ(error.what(), "list matters: clio auth missing locally");
    EXPECT_TRUE(error.is(kNotConnected));
  }
}

}  // namespace
}  // namespace quorva::clio
