// What all who answer for a model have in common, against a server that plays each of them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <memory>
#include <semaphore>
#include <string>
#include <vector>

#include "base/clock.h"
#include "llm/providers/byok_provider.h"
#include "llm/providers/ollama_provider.h"
#include "llm/providers/org_hosted_provider.h"
#include "net/endpoints.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// What a test needs to know of a provider.
struct Case {
  // Serves as the path on the scripted server, as the name of the endpoint, as the vendor for
  // providers with a key, and as the suffix of the test's name.
  const char* role;
  const char* path;     // What it calls.
  const char* label;    // What it is called in answers.
  // Read only by a streaming test, so it may be null for a provider that does not stream.
  const char* cut_off;  // Why an answer ends at its longest length.
  // This and the two texts below are compared as beginnings, so an address or a system's message
  // may follow.
  const char* no_server;
  const char* refused;  // Status 401.
  const char* broken;   // Status 500.
};

// Anthropic's word for a cut-off answer differs from that of the others. The provider must know
// the right one, or half an answer would pass for a whole one.
const Case kStreaming[] = {
    {"ollama", "/api/generate", "ollama", "length",
     "Provider unavailable: Cannot connect to Ollama at http://",
     "Request failed: 401 Unauthorized: Who are you?",
     "Request failed: 500 Internal Server Error: Who are you?"},
    {"openai", "/v1/chat/completions", "byok_openai/large", "length", "Network error: ",
     "Provider unavailable: Invalid API key", "Request failed: Server error 500: Who are you?"},
    {"anthropic", "/v1/messages", "byok_anthropic/large", "max_tokens", "Network error: ",
     "Provider unavailable: Invalid API key", "Request failed: Server error 500: Who are you?"},
    {"openrouter", "/api/v1/chat/completions", "byok_openrouter/large", "length", "Network error: ",
     "Provider unavailable: Invalid API key", "Request failed: Server error 500: Who are you?"},
};

// Kept apart because the streaming tests call stream() without asking whether the provider can do
// it.
const Case kLmStudio = {"lmstudio",
                        "/v1/chat/completions",
                        "org_hosted",
                        nullptr,
                        "Network error: ",
                        "Request failed: 401 Unauthorized: Who are you?",
                        "Request failed: 500 Internal Server Error: Who are you?"};

// Fills in all three vendors and lets `vendor` choose one. The labels in kStreaming end in
// "/large", so an answer credited to a "small" model would be noticed.
ByokConfig own_key(std::string_view vendor) {
  return {.provider = byok_vendor_of(vendor),
          .openai_api_key = "key-1",
          .anthropic_api_key = "key-2",
          .openrouter_api_key = "key-3",
          .openai_model = "large",
          .openai_nano_model = "small",
          .anthropic_model = "large",
          .anthropic_nano_model = "small",
          .openrouter_model = "large",
          .openrouter_nano_model = "small"};
}

// Runs its tests once for each Case. The constructor builds the provider that the role asks for
// and leads it to the scripted server; generate() and stream() then turn an answer, a failure or a
// stop into one string to compare.
class ProvidersTest : public testing::TestWithParam<Case> {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  ProvidersTest() { lead_to(server.url("")); }

  // From now on the provider's server has its address below this one.
  void lead_to(const std::string& url) {
    const std::string role = GetParam().role, own = url + role;
    // The ByokProvider below is given no address, so it depends on this entry. The other two are
    // handed theirs directly.
    replace_endpoints(role + "=" + own);
    if (role == "ollama") {
      provider = std::make_unique<OllamaProvider>(own, "large");
    } else if (role == "lmstudio") {
      provider = std::make_unique<OrgHostedProvider>(
          OrgHostedConfig{.endpoint = chat_completions_url(own), .model = "large"});
    } else {
      provider = std::make_unique<ByokProvider>(own_key(role));
    }
  }

  // Null for a provider that cannot stream. The pointer belongs to `provider` and is no longer
  // valid after lead_to.
  StreamingProvider* streaming() const { return dynamic_cast<StreamingProvider*>(provider.get()); }

  // The answer's text, or how the call failed.
  std::string generate(const Run& run = Run()) {
    try {
      return provider->generate(request, run).content;
    } catch (const LLMError& error) {
      return error.what();
    } catch (const Stopped&) {
      return "stopped";
    }
  }
  std::string stream(const Run& run = Run()) {
    heard.clear();
    try {
      return streaming()->stream(
          request,
          [this](std::string_view piece) {
            heard.emplace_back(piece);
            // Released after the piece is stored, so a test that waits in another thread knows
            // that the stream has begun.
            pieces.release();
          },
          run);
    } catch (const LLMError& error) {
      return error.what();
    } catch (const Stopped&) {
      return "stopped";
    }
  }

  ModelServer server;
  std::unique_ptr<LLMProvider> provider;
  LLMRequest request{.system_prompt = "Be kind.", .user_prompt = "Hello?", .max_tokens = 100};
  std::vector<std::string> heard;
  std::counting_semaphore<> pieces{0};  // So many came.
};

// Has a name of its own so that it can be instantiated without LM Studio.
class StreamingProvidersTest : public ProvidersTest {};

TEST_P(ProvidersTest, AnswersWhole) {
  server.play(R"([{"text": "Grüße 🙂", "cut": 1}])");
  const LLMResponse response = provider->generate(request, Run());
  EXPECT_EQ(response.content, "Grüße 🙂");
  EXPECT_EQ(response.provider, GetParam().label);
  EXPECT_EQ(response.tokens_used.input, 10u);
  EXPECT_EQ(response.tokens_used.output, 2u);
  EXPECT_EQ(server.requests().at(0).path, GetParam().path);
  EXPECT_TRUE(provider->is_available(Run()));
}

TEST_P(StreamingProvidersTest, AnswersPieceByPieceInWholeLetters) {
  server.play(
      R"([{"text": ["Grü", "", "ße 🙂"], "cut": 1}, {"text": ["Hel", "lo"], "end": "cut short"}])");
  EXPECT_EQ(stream(), "Grüße 🙂");
  // The empty piece is not passed on, and letters of several bytes, such as ü with two and the
  // smiley with four, arrive unbroken.
  EXPECT_THAT(heard, ElementsAre("Grü", "ße 🙂", "[DONE]"));
  EXPECT_EQ(stream(), "Hello");
  // A stream that is cut short still returns its text, but the missing "[DONE]" tells the listener
  // that it did not end properly.
  EXPECT_THAT(heard, ElementsAre("Hel", "lo"));
}

TEST_P(ProvidersTest, EachFailureHasItsText) {
  const Case& expected = GetParam();
  const bool is_ollama = expected.role == std::string("ollama");
  // A 429 without a waiting time is told as 60 seconds, except by Ollama, which reports it like
  // other statuses.
  const std::pair<const char*, const char*> refusals[] = {
      {R"([{"status": 401, "body": "Who are you?"}])", expected.refused},
      {R"([{"status": 500, "body": "Who are you?"}])", expected.broken},
      {R"([{"status": 429, "body": "slow down"}])",
       is_ollama ? "Request failed: 429 Too Many Requests: slow down" : "Rate limited, retry after 60s"},
      {R"([{"body": "", "end": "reset"}])", "Network error: "},
  };
  for (const auto& [script, text] : refusals) {
    server.play(script);
    EXPECT_THAT(generate(), StartsWith(text));
    if (!streaming()) continue;
    // The call before has used up the answer, so the stream needs the script anew.
    server.play(script);
    EXPECT_THAT(stream(), StartsWith(text));
    EXPECT_THAT(heard, ElementsAre());
  }
  // A body that is not JSON and one that breaks off both count as unreadable, not as a network
  // error.
  for (const char* unreadable : {R"([{"body": "OK"}])", R"([{"end": "cut short"}])"}) {
    server.play(unreadable);
    EXPECT_THAT(generate(), StartsWith("Invalid response: ")) << unreadable;
  }
  // One reset is told at once. Had the provider quietly asked again, it would have got the
  // server's default answer, which comes only with the next call.
  server.play(R"([{"end": "reset"}])");
  EXPECT_THAT(generate(), StartsWith("Network error: "));
  EXPECT_EQ(generate(), "Hello from the stand-in.");

  lead_to("http://127.0.0.1:1/");
  EXPECT_THAT(generate(), StartsWith(expected.no_server));
  if (streaming()) EXPECT_THAT(stream(), StartsWith(expected.no_server));
}

// Pages offer a way out for each of them.
TEST_P(ProvidersTest, AKeyThatIsRefusedAndAServerThatIsNotRunningAreKnownByTheirCodes) {
  const auto failure = [&] {
    try {
      provider->generate(request, Run());
    } catch (const LLMError& error) {
      return error.sentence().code;
    }
    return std::string();
  };
  const std::string role = GetParam().role;
  // These two are not asked with a key that a person could correct, so the same 401 or the same
  // dead address gets another code than it does for the vendors. A 402 means the same for all.
  const bool is_on_this_computer = role == "ollama" || role == "lmstudio";
  server.play(R"([{"status": 401, "body": "Who are you?"}, {"status": 402}])");
  EXPECT_EQ(failure(), (is_on_this_computer ? kModelRefuses : kWrongModelKey).code);
  EXPECT_EQ(failure(), kNoModelCredit.code);
  lead_to("http://127.0.0.1:1/");
  EXPECT_EQ(failure(), (is_on_this_computer ? kNoModelServer : kModelOutOfReach).code);
}

TEST_P(StreamingProvidersTest, AStreamThatFailsIsNoAnswer) {
  // A broken connection is a failure even after some text. An error sent by the server fails the
  // call only if no text came before it; otherwise the text so far is returned, without "[DONE]".
  server.play(R"([{"text": ["Hel", "lo"], "end": "reset"}, {"text": [], "error": "out of memory"},
                  {"text": ["Hel"], "error": "out of memory"}])");
  EXPECT_THAT(stream(), StartsWith("Network error: "));
  EXPECT_THAT(heard, ElementsAre("Hel", "lo"));
  EXPECT_EQ(stream(), "Request failed: out of memory");
  EXPECT_THAT(heard, ElementsAre());
  EXPECT_EQ(stream(), "Hel");
  EXPECT_THAT(heard, ElementsAre("Hel"));
}

TEST_P(StreamingProvidersTest, AnAnswerCutOffAtItsLongestLengthIsNoJson) {
  // The script must last for four calls. "[1,2" is usable as plain text but broken as JSON, so
  // only the request for JSON turns the cut into a failure.
  const std::string script =
      std::string(R"([{"always": true, "text": ["[1,", "2"], "stop": ")") + GetParam().cut_off + R"("}])";
  const std::string truncated =
      std::string("Response truncated: response_truncated_max_tokens: ") + GetParam().label +
      " stopped at max_tokens=100; retry with a smaller batch or a higher max_tokens";
  server.play(script);
  EXPECT_EQ(generate(), "[1,2");
  EXPECT_EQ(stream(), "[1,2");
  request.response_format = ResponseFormat::kJson;
  EXPECT_EQ(generate(), truncated);
  EXPECT_EQ(stream(), truncated);
  // The pieces were passed on before the cut was known, so the listener has them although the call
  // failed.
  EXPECT_THAT(heard, ElementsAre("[1,", "2"));
}

TEST_P(ProvidersTest, ALineThatGoesDeadIsGivenUp) {
  FixedClock clock(wall_now());
  const auto wait_in_vain = [&](std::future<std::string> call) {
    // Each 10 ms of waiting moves the fixed clock by 31 minutes. Stepping goes on until the call
    // returns, so it does not matter if a deadline is set only after the first steps.
    while (call.wait_for(std::chrono::milliseconds{10}) != std::future_status::ready) {
      clock.advance(std::chrono::minutes{31});
    }
    return call.get();
  };
  const bool is_ollama = GetParam().role == std::string("ollama");
  // The first answer is for generate(), the second for stream().
  server.play(R"([{"wait": "for ever"}, {"text": ["Hel"], "end": "silence"}])");
  auto whole = std::async(std::launch::async, [this] { return generate(); });
  server.wait_for_requests(1);  // Or it would still be connecting when the time passes.
  EXPECT_THAT(wait_in_vain(std::move(whole)),
              StartsWith(is_ollama ? "No answer in time: Ollama request timed out: "
                                   : "No answer in time: timed out"));
  if (!streaming()) return;
  auto streamed = std::async(std::launch::async, [this] { return stream(); });
  // Waits for "Hel", so that what runs out is the silence within the stream and not the wait for
  // its start. Providers other than Ollama have a text of their own for this.
  pieces.acquire();
  EXPECT_THAT(
      wait_in_vain(std::move(streamed)),
      StartsWith(is_ollama ? "No answer in time: timed out" : "No answer in time: stream_idle_timeout: "));
}

TEST_P(ProvidersTest, AStopEndsACallWhateverItWaitsFor) {
  const auto stop_in_the_middle = [&](const char* script, auto ask) {
    server.play(script);
    // Earlier requests stay in the record, so the new one is counted from here.
    const size_t before = server.requests().size();
    const Run run;
    // Refers to `run`, which is declared first and so outlives it: a future from std::async waits
    // for its thread when destroyed.
    auto call = std::async(std::launch::async, [&] { return ask(run); });
    // The stop must come after the request has arrived, or it would strike before the wait that is
    // being tested.
    server.wait_for_requests(before + 1);
    run.stop("user");
    EXPECT_EQ(call.get(), "stopped") << script;
    server.wait_until_left(before + 1);
  };
  for (const char* script :
       {R"([{"wait": "for ever"}])", R"([{"end": "silence"}])", R"([{"end": "never"}])"}) {
    stop_in_the_middle(script, [this](const Run& run) { return generate(run); });
    if (streaming()) stop_in_the_middle(script, [this](const Run& run) { return stream(run); });
  }
}

// GoogleTest needs names that are unique and made of letters, digits or underscores, which holds
// for the roles.
const auto role_of = [](const auto& info) { return std::string(info.param.role); };
// ProvidersTest runs for five providers over two instantiations, while StreamingProvidersTest runs
// only for the four that stream.
INSTANTIATE_TEST_SUITE_P(Whole, ProvidersTest, testing::Values(kLmStudio), role_of);
INSTANTIATE_TEST_SUITE_P(Streamed, ProvidersTest, testing::ValuesIn(kStreaming), role_of);
INSTANTIATE_TEST_SUITE_P(Streamed, StreamingProvidersTest, testing::ValuesIn(kStreaming), role_of);

}  // namespace
}  // namespace quorva
