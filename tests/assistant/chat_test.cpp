// The assistant's commands as pages call them.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "assistant/commands.h"
#include "assistant/prompt.h"
#include "db/engine/database.h"
#include "db/settings.h"
#include "json/members.h"
#include "llm/service.h"
#include "net/endpoints.h"
#include "tests/bridge/run_command.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

// Keeps each event as its name, a blank and its JSON, in the order in which they were sent.
struct HeardEvents : Events {
  void send_text(std::string_view event, std::string payload) override {
    heard.push_back(std::string(event) + " " + payload);
  }
  std::vector<std::string> heard;
};

// Sets up the assistant's commands with a model server that answers from a script, for the online
// service as well as for Ollama. A test plays a script, calls a command, and then compares the
// answer, the events and the requests that the server received.
class ChatTest : public testing::Test {
 protected:
  ChatTest() {
    set_service_address(server.url("service"));
    replace_endpoints("ollama=" + server.url("ollama"));
    // Made only now, and therefore optional, so that the models start out with the addresses set
    // above.
    models.emplace(tokens);
    table.manage(*models);
    table.manage(tokens);
    table.manage(*database);
    add_assistant_commands(table);
    // Comes last, when the commands and all that they work with are in the table.
    table.open();
  }

  std::string call(const char* command, const std::string& arguments) {
    // What is heard afterwards belongs to this command alone.
    events.heard.clear();
    // Waits until the command has ended, so a stream has sent all its events by then.
    CommandAnswer answer = start_command(table, command, arguments).get();
    phrase = std::move(answer.phrase);
    return answer.ok ? answer.json : "refused: " + answer.json;
  }
  std::string ask(const char* command) {
    // The same number stands in the page's text and in the person's own message, because only the
    // first is to be hidden from a model. The earlier messages show how a conversation is passed
    // on.
    return call(command, R"({"token": "t", "currentPage": "/settings", "pageContext": "SSN 123-45-6789",
                             "messages": [{"role": "user", "content": "Hi"}, {"role": "assistant", "content": "Yes?"},
                                          {"role": "user", "content": "My SSN is 123-45-6789"}]})");
  }

  std::string phrase;  // Of the last refusal.
  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> database = Database::open(home / "quorva.db", {});
  Tokens tokens{home / "auth.json", "", nullptr};
  std::optional<LLMService> models;
  HeardEvents events;
  // Members are destroyed in reverse order, so the table goes first, while the models, tokens and
  // database that it was given still exist.
  CommandTable table{events};
};

TEST_F(ChatTest, TheServiceAnswersWholeOrPieceByPiece) {
  write_setting(*database, "ui_locale", "de");
  // One entry for each call: the first is for the whole answer, the second for the stream.
  server.play(R"([{"text": "Hello"}, {"text": ["Hé", "llo"], "cut": 1}])");
  EXPECT_EQ(ask("chat_send_message"), R"("Hello")");
  EXPECT_EQ(ask("chat_send_message_stream"), "null");
  EXPECT_THAT(events.heard,
              ElementsAre(R"(chat-token "Hé")", R"(chat-token "llo")", R"(chat-done "message-1")"));

  const ModelRequest request = server.requests().front();
  EXPECT_EQ(request.headers.at("authorization"), "Bearer t");
  EXPECT_EQ(request.headers.at("accept-language"), "de");
  const json::Members body(request.body);
  // The number is taken out of the page's text, but what the person typed is sent as it is.
  EXPECT_THAT(body.read<std::string>("page_context"), Not(HasSubstr("6789")));
  EXPECT_THAT(body.text_of("messages"), HasSubstr("My SSN is 123-45-6789"));
  EXPECT_EQ(body.read<std::string>("system_context"), assistant_text());
}

TEST_F(ChatTest, TheOwnModelIsToldWhereThePersonIs) {
  models->set_llm_strategy(LLMStrategy::kLocalOllama);
  server.play(R"([{"text": "Hello"}, {"text": ["Hel", "lo"]}])");
  EXPECT_EQ(ask("chat_send_message"), R"("Hello")");
  EXPECT_EQ(ask("chat_send_message_stream"), "null");
  // Ends with null, as no message id comes with this answer. The service's stream ended with one.
  EXPECT_THAT(events.heard, ElementsAre(R"(chat-token "Hel")", R"(chat-token "lo")", "chat-done null"));

  const auto prompt = json::Members(server.requests().front().body).read<std::string>("prompt");
  // The help chosen for the page /settings stands in the prompt itself, with its line ends
  // unchanged.
  EXPECT_THAT(prompt,
              HasSubstr("=== QUORVA KNOWLEDGE BASE ===\n\n--- settings.md ---\n# Settings\r\n\r\n## "));
  EXPECT_THAT(prompt, Not(HasSubstr("SSN 123")));
  EXPECT_THAT(prompt, HasSubstr(models->ollama.model() + " in Ollama, on this computer."));
  // Earlier messages are listed with their roles. The last one is the question and stands by
  // itself at the very end.
  EXPECT_THAT(prompt,
              EndsWith("\n\nConversation so far:\nuser: Hi\nassistant: Yes?\n\nMy SSN is 123-45-6789"));
}

TEST_F(ChatTest, ThoughtsAreNotShown) {
  for (const auto strategy : {LLMStrategy::kCloud, LLMStrategy::kLocalOllama}) {
    models->set_llm_strategy(strategy);
    // The marks are split over pieces: "[TH" and "INK]" open the thought, "[/THINK" and "]" close
    // it, and "Hel" is the first text to show. "lo [1" has to come through although its bracket
    // could be the beginning of a mark.
    server.play(
        R"([{"text": "<think>Hm.</think>Hello"}, {"text": ["[TH", "INK] Hm", ". [/THINK", "]Hel", "lo [1"]}])");
    EXPECT_EQ(ask("chat_send_message"), R"("Hello")");
    EXPECT_EQ(ask("chat_send_message_stream"), "null");
    // The closing event differs between the two, an id from the service and null from Ollama, so
    // it is left out of the comparison.
    events.heard.pop_back();
    EXPECT_THAT(events.heard, ElementsAre(R"(chat-token "Hel")", R"(chat-token "lo [1")"));
  }
}

// With LM Studio no question leaves the computer. It answers in one piece.
TEST_F(ChatTest, LmStudioAnswersWhenItIsChosen) {
  models->set_llm_strategy(LLMStrategy::kLmStudio);
  models->lm_studio.set_org_hosted_config(
      {.endpoint = chat_completions_url(server.url("lmstudio")), .model = "a"});
  server.play(R"([{"text": "Hello"}, {"text": "Hello"}])");
  EXPECT_EQ(ask("chat_send_message"), R"("Hello")");
  EXPECT_EQ(ask("chat_send_message_stream"), "null");
  // The stream command works here too, but with a single token that holds the whole answer.
  EXPECT_THAT(events.heard, ElementsAre(R"(chat-token "Hello")", "chat-done null"));
  for (const ModelRequest& request : server.requests()) EXPECT_EQ(request.role, "lmstudio");
}

TEST_F(ChatTest, EachFailureHasItsTextAndOnlyABegunAnswerItsEvent) {
  // One failure, seen through both commands. The texts differ, since the stream may add what the
  // server said, as in "No model." for status 503.
  struct Row {
    LLMStrategy strategy;
    const char* script;
    const char* whole;
    const char* streamed;
    // Of the stream command only, because every call clears the list. A service that refuses at
    // once causes no event, an answer broken off after "Hel" causes chat-error, and so does a
    // missing key, although no token came before it.
    std::vector<std::string> heard;
    std::vector<std::string> codes;  // Of both, for pages.
  };
  constexpr auto kCloud = LLMStrategy::kCloud;
  const Row rows[] = {
      {kCloud,
       R"([{"status": 429, "always": true}])",
       "Rate limited — please wait a moment and try again.",
       "Rate limited — please wait a moment and try again.",
       {},
       {"llm.busy", "llm.busy"}},
      {kCloud,
       R"([{"status": 503, "body": "No model.", "always": true}])",
       "Chat request failed (503 Service Unavailable)",
       "Chat stream failed (503 Service Unavailable): No model.",
       {},
       {"llm.refuses", "llm.refuses"}},
      {kCloud,
       R"([{"body": "{}"}, {"text": ["Hel"], "error": "overloaded"}])",
       "Failed to parse chat response: missing field `content` at line 1 column 2",
       "overloaded",
       {R"(chat-token "Hel")", R"(chat-error "overloaded")"},
       {"llm.unreadable", "llm.refuses"}},
      {LLMStrategy::kByok,
       "[]",
       "Chat LLM error: Provider unavailable: No API key configured for BYOK provider",
       "Provider unavailable: No API key configured for BYOK provider",
       {R"(chat-error "Provider unavailable: No API key configured for BYOK provider")"},
       {"llm.no_key", "llm.no_key"}},
  };
  for (const Row& row : rows) {
    models->set_llm_strategy(row.strategy);
    // A script with "always" serves both calls. In the third row the first entry is for the whole
    // answer and the second for the stream. Without a key nothing is requested, so that script is
    // empty.
    server.play(row.script);
    EXPECT_EQ(ask("chat_send_message"), "refused: " + json::json_quote_text(row.whole));
    EXPECT_THAT(phrase, HasSubstr(row.codes[0]));
    EXPECT_EQ(ask("chat_send_message_stream"), "refused: " + json::json_quote_text(row.streamed));
    EXPECT_THAT(phrase, HasSubstr(row.codes[1]));
    EXPECT_EQ(events.heard, row.heard) << row.script;
  }
}

TEST_F(ChatTest, AStreamEndsOnceHoweverTheServiceEndsIt) {
  // The backslashes belong to the script, where each body is a JSON string. First row: "done" ends
  // the stream, so "b" is not heard, and the id 7 is no text and becomes null. Second: an empty
  // token is no event, and [DONE] ends as well. Third: "done" outweighs an error in the same line.
  const std::pair<const char*, std::vector<std::string>> rows[] = {
      {R"(data: {\"token\":\"a\",\"done\":true,\"message_id\":7}\ndata: {\"token\":\"b\"}\n)",
       {R"(chat-token "a")", "chat-done null"}},
      {R"(data: {\"token\":\"\"}\ndata: [DONE]\ndata:{\"token\":\"b\"}\n)", {"chat-done null"}},
      {R"(data: {\"done\":true,\"error\":\"x\",\"message_id\":\"m1\"}\n)", {R"(chat-done "m1")"}},
  };
  for (const auto& [body, heard] : rows) {
    server.play(std::string(R"([{"body": ")") + body + R"("}])");
    EXPECT_EQ(ask("chat_send_message_stream"), "null");
    EXPECT_EQ(events.heard, heard) << body;
  }
}

TEST_F(ChatTest, AConversationIsKeptAsItWasFirstSaved) {
  const std::string save = R"({"conversationId": "c", "title": ")";
  call("save_chat_session",
       save + R"(One", "pagePath": "/sort", "messages": [{"role": "user", "content": "a"}]})");
  // Saved again under the same id with a changed first message and one more.
  call("save_chat_session",
       save + R"(Two", "pagePath": "/files", "messages": [{"role": "user", "content": "changed"},
                                                                              {"role": "assistant", "content": "b"}]})");
  // The title is the new one and both messages count, but the page is still that of the first
  // save.
  EXPECT_THAT(call("get_chat_history", "{}"),
              HasSubstr(R"("id":"c","title":"Two","pagePath":"/sort","messageCount":2,)"));
  const auto messages =
      json::from_json<std::vector<json::Value>>(call("get_chat_conversation", R"({"conversationId": "c"})"));
  ASSERT_EQ(messages.size(), 2u);
  // A message already stored keeps its text; only the second one was added. Its id is made of the
  // conversation's id and its position, counted from 0.
  EXPECT_EQ(*messages[0].find("content"), json::Value("a"));
  EXPECT_EQ(*messages[1].find("id"), json::Value("c_1"));

  // There is one conversation, so skipping one leaves none.
  EXPECT_EQ(call("get_chat_history", R"({"offset": 1})"), "[]");
  EXPECT_THAT(call("get_chat_history", R"({"limit": -1})"), HasSubstr("refused"));
  EXPECT_EQ(call("delete_chat_session", R"({"conversationId": "c"})"), "null");
  // A conversation that does not exist is an empty list, not a refusal.
  EXPECT_EQ(call("get_chat_conversation", R"({"conversationId": "c"})"), "[]");
}

TEST_F(ChatTest, WhatWasStoredBeforeAFailureStays) {
  const std::string save = R"({"conversationId": "c", "title": "One", "messages": [
      {"role": "user", "content": "a"}, {"role": "assistant", "content": "b"}]})";
  // Lets SQLite refuse the second message only. The first is found afterwards, so a failed save
  // does not take back what it has already written.
  Connection(database).run(
      "CREATE TRIGGER full BEFORE INSERT ON chat_messages WHEN NEW.content = 'b' "
      "BEGIN SELECT RAISE(ABORT, 'full'); END");
  EXPECT_EQ(call("save_chat_session", save), R"(refused: "Failed to save message: full")");
  EXPECT_THAT(call("get_chat_conversation", R"({"conversationId": "c"})"), HasSubstr(R"("content":"a")"));

  // The first trigger is still there, yet the error names the conversation: its row is written
  // before the messages, and again with every save, even if it exists.
  Connection(database).run(
      "CREATE TRIGGER no_more BEFORE INSERT ON chat_conversations BEGIN SELECT RAISE(ABORT, 'full'); END");
  EXPECT_EQ(call("save_chat_session", save), R"(refused: "Failed to save conversation: full")");
}

TEST(PageHelpTest, APageHasTheHelpOfTheLongestRouteThatItBeginsWith) {
  // What follows the route, such as "#ai" or "/1", does not matter. An empty page gets
  // getting-started.md.
  const std::pair<const char*, const char*> rows[] = {
      {"/settings#ai", "settings.md"}, {"/sort/1", "getting-started.md"},
      {"/history", "history.md"},      {"/entities", "search.md"},
      {"", "getting-started.md"},      {"/automations/create/x", "getting-started.md"}};
  for (const auto& [page, document] : rows)
    EXPECT_THAT(page_help_for_route(page), HasSubstr(document)) << page;
}

}  // namespace
}  // namespace quorva
