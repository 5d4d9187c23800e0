/*
 * Checks what LLMService adds on top of the providers: the language of answers, patience with busy
 * models, stopping, a change of strategy in the middle of an answer, and the counting of usage.
 * The fixture leads LM Studio and the cloud service to one scripted server and starts with LM
 * Studio; tests that need an answer in pieces switch to the cloud. Long pauses pass on a fixed
 * clock that the test moves, in one case while the question runs in another thread.
 */
#include "llm/service.h"

#include <gmock/gmock.h>

#include <future>
#include <string>
#include <vector>

#include "base/clock.h"
#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;

class LLMServiceTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  LLMServiceTest() {
    set_service_address(server.url("service"));
    tokens.use("token", std::nullopt);
    service.lm_studio.set_org_hosted_config({.endpoint = chat_completions_url(server.url("lmstudio"))});
    service.set_llm_strategy(LLMStrategy::kLmStudio);
  }

  // The text, or how it failed.
  std::string ask(const Run& run = Run()) {
    try {
      return service.llm_generate(request, run).content;
    } catch (const LLMError& error) {
      return error.what();
    } catch (const Stopped&) {
      return "stopped";
    }
  }

  std::string stream(const OnToken& on_token, const Run& run = Run()) {
    return service.stream_llm_generate(request, on_token, run);
  }

  const LLMRequest request{.system_prompt = "Be kind.", .user_prompt = "Hé?", .max_tokens = 100};
  ModelServer server;
  Sandbox home;
  // Keeps its file in `home` and is used by `service`, so these three must stay in this order.
  Tokens tokens{home / "auth.json", "", nullptr};
  LLMService service{tokens};
};

TEST_F(LLMServiceTest, WhatPeopleReadIsWrittenInTheirLanguage) {
  const auto prompt_for = [&](const char* language, bool is_for_people) {
    server.play(R"([{"text": "Hi"}])");
    service.language = [=] { return std::string(language); };
    LLMRequest question = request;
    question.is_for_people = is_for_people;
    service.llm_generate(question, Run());
    return server.requests().back().body;
  };
  // The language is named only in questions whose answer people will read, and English needs no
  // mention.
  EXPECT_THAT(prompt_for("German", true), testing::HasSubstr("in German."));
  EXPECT_THAT(prompt_for("German", false), testing::Not(testing::HasSubstr("German")));
  EXPECT_THAT(prompt_for("English", true), testing::Not(testing::HasSubstr("English")));
}

TEST_F(LLMServiceTest, AModelThatWantsToBeAskedLaterIsAskedThreeTimesMore) {
  // The first try and three repeats use up the four refusals. "Hi" is left for the next question,
  // which is sent without a further pause.
  server.play(R"([{"status": 429}, {"status": 429}, {"status": 429}, {"status": 429}, {"text": "Hi"}])");
  FixedClock clock(wall_now());
  const SteadyTime begin = steady_now();
  auto call = std::async(std::launch::async, [this] { return ask(); });
  while (call.wait_for(1ms) != std::future_status::ready) clock.advance(100ms);
  EXPECT_EQ(call.get(), "Rate limited, retry after 60s");
  EXPECT_EQ(server.requests().size(), 4u);
  // The pauses grow by 30 seconds each, so at least 180 seconds pass on the fixed clock before the
  // service gives up.
  EXPECT_GE(steady_now() - begin, 30s + 60s + 90s);

  EXPECT_EQ(ask(), "Hi");
}

TEST_F(LLMServiceTest, WhoWantsALongPauseIsNotAskedAgainAtOnce) {
  server.play(R"([{"status": 429, "headers": {"Retry-After": "3600"}}, {"text": "Hi"}])");
  FixedClock clock(wall_now());
  // The service remembers the refusal and repeats it without asking. Three questions and a stream
  // cause one request.
  for (int question = 0; question < 3; ++question) EXPECT_EQ(ask(), "Rate limited, retry after 3600s");
  EXPECT_THROW(stream([](std::string_view) {}), LLMError);
  EXPECT_EQ(server.requests().size(), 1u);

  clock.advance(1min);  // The person may have paid for more.
  EXPECT_EQ(ask(), "Hi");
}

TEST_F(LLMServiceTest, AStopEndsTheWaitForABusyModel) {
  // No clock is fixed here, so the stop itself has to end the pause. A single request shows that
  // nothing was asked afterwards.
  server.play(R"([{"status": 429}])");
  const Run run;
  auto call = std::async(std::launch::async, [&] { return ask(run); });
  server.wait_for_requests(1);
  run.stop("user");
  EXPECT_EQ(call.get(), "stopped");
  EXPECT_EQ(server.requests().size(), 1u);
}

TEST_F(LLMServiceTest, AnotherChoiceLeavesTheRunningAnswerAlone) {
  server.play(R"([{"role": "service", "text": ["Hel", "lo"]}, {"role": "lmstudio", "text": "Hi"}])");
  service.set_llm_strategy(LLMStrategy::kCloud);
  std::string other;
  const std::string answer = stream([&](std::string_view) {
    service.set_llm_strategy(LLMStrategy::kLmStudio);
    // The callback runs for each piece, so this guard asks the other model only once. The nested
    // question goes to LM Studio while the cloud's stream is still open.
    if (other.empty()) other = ask();
  });
  EXPECT_EQ(answer, "Hello");
  EXPECT_EQ(other, "Hi");
}

TEST_F(LLMServiceTest, WhatModelsDoIsCountedOnce) {
  std::vector<std::string> heard;
  const auto hear = [&](std::string_view piece) { heard.emplace_back(piece); };
  // The bytes of both prompts, each with one added: "Be kind." has 8, and "Hé?" has 4 because é
  // takes two.
  constexpr uint64_t kPrompts = 8 + 1 + 4 + 1;

  const Run whole;  // The model tells its tokens: 10 and 1.
  server.play(R"([{"text": "Hi", "always": true}])");
  ask(whole);
  // Where the model tells its tokens, each counts as 4, so 10 and 1 make 44 and the lengths of the
  // texts play no part.
  EXPECT_EQ(whole.usage(), 4u * 11);

  const Run in_one_piece;
  // LM Studio's answer comes whole, so it is only returned and the listener hears nothing, not
  // even "[DONE]".
  EXPECT_EQ(stream(hear, in_one_piece), "Hi");
  EXPECT_EQ(in_one_piece.usage(), 4u * 11);
  EXPECT_THAT(heard, ElementsAre());

  const Run uncounted;
  // This reply has no usage, so the count is taken from the texts instead.
  server.play(R"([{"body": "{\"choices\":[{\"message\":{\"content\":\"Hü\"}}]}"}])");
  ask(uncounted);
  EXPECT_EQ(uncounted.usage(), kPrompts + 5);

  const Run streamed;
  service.set_llm_strategy(LLMStrategy::kCloud);
  server.play(R"([{"text": ["ab", "c", "🙂"]}])");
  stream(hear, streamed);
  EXPECT_THAT(heard, ElementsAre("ab", "c", "🙂", "[DONE]"));
  // Streamed pieces count by their bytes: 2, 1 and 4 for the text and 6 for "[DONE]". With the 14
  // of the prompts that makes 27.
  EXPECT_EQ(streamed.usage(), kPrompts + 2 + 1 + 4 + 6);
}

}  // namespace
}  // namespace quorva
