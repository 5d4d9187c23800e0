/*
 * Stores model settings, lets the service read them, and judges by the request that reaches a
 * local model server. LLMSettingsTest builds a new service for every question, so nothing but the
 * database and the files in the sandbox carries over, as at a program start. SettingsPageTest
 * keeps one service running and changes it through the save_llm_settings command. Both take the
 * last recorded request as the answer to what they have just asked.
 */
#include "llm/settings.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include "base/clock.h"
#include "db/settings.h"
#include "json/members.h"
#include "llm/commands.h"
#include "net/endpoints.h"
#include "os/secrets.h"
#include "tests/bridge/run_command.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class LLMSettingsTest : public testing::Test {
 protected:
  LLMSettingsTest() {
    // The last argument overwrites what the environment had, so that the stored secrets and the
    // team policy of the person running the tests are neither read nor changed.
    setenv("HOME", home.path().c_str(), 1);
    setenv("XDG_DATA_HOME", home.path().c_str(), 1);
    replace_endpoints("ollama=" + server.url("ollama") + ";lmstudio=" + server.url("lmstudio") +
                      ";openai=" + server.url("openai") + ";openrouter=" + server.url("openrouter"));
  }

  // The request that reaches a model server after a start with what is stored.
  ModelRequest ask_after_start() {
    // A new service each time: whatever an earlier call had in memory cannot make up for a setting
    // that was not stored.
    LLMService service(tokens);
    use_stored_settings(service, database);
    service.llm_generate({.task_type = TaskType::kSearchParse}, quorva::Run());
    // Needs a recorded request. A generation that throws leaves before this line, and the tests
    // that expect it look at the server themselves.
    return server.requests().back();
  }

  ModelServer server;
  // Stands before the database and the tokens, which take their paths from it. Members are built
  // in this order and destroyed in reverse.
  Sandbox home;
  std::shared_ptr<Database> database = Database::open(home / "quorva.db", {});
  Tokens tokens{home / "auth.json", "", nullptr};
};

// The rows add up in one database, so a switch must leave older settings unused rather than mixed
// in: the last row still has byok_openai_model "gpt-4o" stored, yet OpenRouter is asked for its
// own default.
TEST_F(LLMSettingsTest, TheChoiceHoldsAtTheNextStart) {
  struct Row {
    std::vector<std::pair<const char*, std::string>> stored;  // Each row on top of those before.
    const char* role;
    const char* model;
  };
  const Row rows[] = {
      {{{"llm_strategy", "local"}}, "ollama", "llama3.2"},
      {{{"ollama_model", "qwen3:8b"}}, "ollama", "qwen3:8b"},
      {{{"llm_strategy", "org_hosted"}, {"lmstudio_model", "gemma"}}, "lmstudio", "gemma"},
      {{{"llm_strategy", "byok"}, {"openai_api_key", "sk-plain"}}, "openai", "gpt-4o-mini"},
      {{{"byok_openai_model", "gpt-4o"}}, "openai", "gpt-4o"},
      {{{"byok_provider", "openrouter"}, {"openrouter_api_key", protect("sk-or")}},
       "openrouter",
       "openai/gpt-4o-mini"},
  };
  for (const auto& [stored, role, model] : rows) {
    for (const auto& [key, value] : stored) write_setting(database, key, value);
    const ModelRequest request = ask_after_start();
    EXPECT_EQ(request.role, role);
    EXPECT_EQ(json::Members(request.body).read<std::string>("model"), model);
  }
  // The last row stored this key protected, the row with "sk-plain" stored one as it is. Both
  // forms are accepted, and what is sent is the readable key.
  EXPECT_EQ(server.requests().back().headers.at("authorization"), "Bearer sk-or");
}

TEST_F(LLMSettingsTest, AKeyOfAnEarlierVersionIsReadableInTheFileNoMore) {
  write_setting(database, "openai_api_key", "sk-plain");
  write_setting(database, "llm_strategy", "byok");
  // Lets go of the database, so that the file is read when nobody is writing to it.
  database.reset();
  // Without this the last check would prove nothing: it shows that a key stored plainly can be
  // found in the raw file.
  ASSERT_THAT(home.read("quorva.db"), HasSubstr("sk-plain"));

  database = Database::open(home / "quorva.db", {});
  EXPECT_EQ(ask_after_start().headers.at("authorization"), "Bearer sk-plain");
  // The second start has to get the same key out of whatever the first one left in the database.
  EXPECT_EQ(ask_after_start().headers.at("authorization"), "Bearer sk-plain");
  database.reset();
  // The whole file is searched, not only the row, because SQLite can leave old bytes in space that
  // it has freed.
  EXPECT_THAT(home.read("quorva.db"), Not(HasSubstr("sk-plain")));
}

TEST_F(LLMSettingsTest, AKeyThatCannotBeReadAnyMoreIsSentNowhere) {
  write_setting(database, "llm_strategy", "byok");
  write_setting(database, "openai_api_key", protect("sk-1"));
  // Has to come after protect(): the value is stored by then, and what is needed to read it again
  // goes with this folder.
  std::filesystem::remove_all(home / "com.quorva.direct");
  EXPECT_THROW(ask_after_start(), LLMError);
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(LLMSettingsTest, AChoiceThatCannotBeReadIsNotTakenForNone) {
  for (const char* key : {"llm_strategy", "byok_provider", "lmstudio_host"}) {
    write_setting(database, "llm_strategy", "lmstudio");
    // Makes sure that the row exists, for the UPDATE below changes nothing where there is none. In
    // the first round it replaces the "lmstudio" just written.
    write_setting(database, key, "");
    // A blob instead of text. Even an unreadable byok_provider has to stop the call, although the
    // strategy "lmstudio" has no use for it.
    Connection(database).run("UPDATE settings SET value = x'00' WHERE key = ?", key);
    try {
      ask_after_start();
      ADD_FAILURE() << key;
    } catch (const LLMError& error) {
      EXPECT_TRUE(error.is(kModelChoiceUnreadable)) << key;
    }
    // Otherwise the broken byok_provider would still be there in the next round and cause the
    // failure that lmstudio_host is to cause.
    Connection(database).run("DELETE FROM settings");
  }
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(LLMSettingsTest, WithoutAChoiceTheServiceAnswers) {
  LLMService service(tokens);
  use_stored_settings(service, database);
  EXPECT_EQ(service.current_llm_strategy(), LLMStrategy::kCloud);
  // Names count only in their exact spelling: "Ollama" is as unknown as an empty text, and both
  // give the cloud.
  for (const char* text : {"", "Ollama", "LMSTUDIO"})
    EXPECT_EQ(parse_llm_strategy(text), LLMStrategy::kCloud) << text;
}

// As the settings page does it, while the program runs.
class SettingsPageTest : public LLMSettingsTest {
 protected:
  // What the commands work on is handed over, and the commands are added, before the table opens.
  SettingsPageTest() {
    table.manage(*database);
    table.manage(service);
    table.manage(analytics);
    add_model_commands(table);
    table.open();
  }

  // The request is pasted in as JSON, not as a quoted string. A refusal comes back as text, too,
  // so callers compare both in the same way.
  std::string save(const std::string& request) {
    return run_command(table, "save_llm_settings", R"({"request": )" + request + "}");
  }
  // Asks the running service without reading the database again, so it shows whether a save took
  // effect at once.
  ModelRequest ask() {
    service.llm_generate({.task_type = TaskType::kSort}, quorva::Run());
    return server.requests().back();
  }
  // The mode is not asked for directly: an event is tracked, the queue is written to a file, and
  // the newest event in it tells the mode.
  std::string processing_mode() {
    analytics.track("any", {});
    analytics.save_queue(home / "events");
    const auto events = json::from_json<std::vector<AnalyticsEvent>>(home.read("events"));
    return events.back().processing_mode;
  }

  NoEvents events;
  LLMService service{tokens};
  AnalyticsService analytics;
  // Declared last and so destroyed first, while the service and the analytics it was given still
  // exist.
  CommandTable table{events};
};

TEST_F(SettingsPageTest, WithNothingChosenAllDefaultsAreShown) {
  EXPECT_EQ(run_command(table, "get_llm_settings"),
            R"({"strategy":"cloud","byokProvider":"openai","openaiKeyPreview":"","anthropicKeyPreview":"",)"
            R"("openrouterKeyPreview":"","ollamaModel":"llama3.2","openaiModel":"","anthropicModel":"",)"
            R"("openrouterModel":"","lmstudioHost":")" +
                server.url("lmstudio") + R"(","lmstudioModel":""})");
}

TEST_F(SettingsPageTest, ANewChoiceWorksAtOnceAndWhatIsNotSaidStays) {
  struct Row {
    const char* request;  // Each row on top of those before.
    const char* shown;
    const char* mode;
    const char* role;
    const char* model;
  };
  // An empty text clears a value and null leaves it: the fourth row falls back to "gpt-4o-mini"
  // but keeps the key. Spaces around a model are dropped. "sk-12345" is shown only as "***", while
  // the longer "sk-or-é89" shows its first three and last four characters, with é counted as one.
  // The last row finds the model of the first again.
  const Row rows[] = {
      {R"({"strategy": "local", "ollamaModel": "qwen3:8b"})", R"("strategy":"ollama")", "ollama", "ollama",
       "qwen3:8b"},
      {R"({"strategy": "org_hosted", "lmstudioModel": "gemma"})", R"("strategy":"lmstudio")", "org_hosted",
       "lmstudio", "gemma"},
      {R"({"strategy": "byok", "openaiApiKey": "sk-12345", "openaiModel": " gpt-4o "})",
       R"("openaiKeyPreview":"***")", "byok_openai", "openai", "gpt-4o"},
      {R"({"strategy": "byok", "openaiModel": "", "openaiApiKey": null})", R"("openaiKeyPreview":"***")",
       "byok_openai", "openai", "gpt-4o-mini"},
      {R"({"strategy": "byok", "byokProvider": "openrouter", "openrouterApiKey": "sk-or-é89"})",
       R"("openrouterKeyPreview":"sk-...-é89")", "byok_openrouter", "openrouter", "openai/gpt-4o"},
      {R"({"strategy": "ollama"})", R"("ollamaModel":"qwen3:8b")", "ollama", "ollama", "qwen3:8b"},
  };
  for (const auto& [request, shown, mode, role, model] : rows) {
    EXPECT_THAT(save(request), HasSubstr(shown)) << request;
    EXPECT_EQ(processing_mode(), mode) << request;
    const ModelRequest asked = ask();
    EXPECT_EQ(asked.role, role) << request;
    EXPECT_EQ(json::Members(asked.body).read<std::string>("model"), model) << request;
  }
  EXPECT_THAT(*read_setting(database, "openai_api_key"), Not(HasSubstr("12345")));
}

TEST_F(SettingsPageTest, WhatATeamHasLockedStaysForEveryCaller) {
  // The name is pasted between quotes, so the later call with `ai_strategy", "ai_provider` makes a
  // list of two. Each call replaces the policy before it.
  const auto lock = [&](const char* setting) {
    home.write(".quorva/team_policy.json",
               fmt::format(R"({{"policy": {{"locked_settings": ["{}"]}}, "fetched_at": {}}})", setting,
                           unix_seconds()));
  };
  const auto refusal = HasSubstr("Your team manages which AI provider is used.");
  save(R"({"strategy": "ollama", "openaiApiKey": "sk-1"})");
  lock("ai_strategy");
  for (const char* other : {"cloud", "lmstudio", "byok", "unreadable"})
    EXPECT_THAT(save(fmt::format(R"({{"strategy": "{}", "ollamaModel": "new"}})", other)), refusal) << other;
  // The refused requests also named a new model. A refusal has to leave everything as it was, not
  // only the strategy.
  const ModelRequest asked = ask();
  EXPECT_EQ(json::Members(asked.body).read<std::string>("model"), "llama3.2");
  // Naming the locked strategy itself is no change, so the rest of the request is carried out, and
  // the empty key removes the stored one.
  EXPECT_THAT(save(R"({"strategy": "ollama", "ollamaModel": "new", "openaiApiKey": ""})"),
              AllOf(HasSubstr(R"("ollamaModel":"new")"), HasSubstr(R"("openaiKeyPreview":"")")));

  lock("ai_provider");
  // The provider is locked even while another strategy is in use. Naming the current one, as in
  // the next line, is allowed, and the strategy is free again.
  EXPECT_THAT(save(R"({"strategy": "ollama", "byokProvider": "anthropic"})"), refusal);
  EXPECT_THAT(save(R"({"strategy": "byok", "byokProvider": "openai"})"), HasSubstr(R"("strategy":"byok")"));

  // Nobody can tell any more what it was: it is chosen anew, and that stays.
  lock("ai_strategy\", \"ai_provider");
  write_setting(database, "llm_strategy", "unreadable");
  // The line above went past the service, which has to read the database again to learn of it.
  use_stored_settings(service, database);
  EXPECT_THAT(save(R"({"strategy": "byok", "byokProvider": "anthropic"})"),
              HasSubstr(R"("byokProvider":"anthropic")"));
  EXPECT_THAT(save(R"({"strategy": "cloud"})"), refusal);
}

TEST_F(SettingsPageTest, WhenTheDiskFailsInTheMiddleTheOldChoiceGoesOnWorking) {
  save(R"({"strategy": "ollama"})");
  // Only the insert of this one key fails, so the save breaks off between its steps.
  Connection(database).run(
      "CREATE TRIGGER full BEFORE INSERT ON settings WHEN NEW.key = 'lmstudio_host' "
      "BEGIN SELECT RAISE(ABORT, 'full'); END");
  EXPECT_EQ(
      save(
          R"({"strategy": "lmstudio", "ollamaModel": "new", "lmstudioHost": "http://a", "lmstudioModel": "b"})"),
      R"(refused: "Failed to save lmstudio host: full")");
  // Shows the order of the steps: the Ollama model was stored before the failure and is used
  // below, the LM Studio model comes after it, and the strategy has not changed.
  EXPECT_EQ(read_setting(database, "lmstudio_model"), std::nullopt);
  const ModelRequest asked = ask();
  EXPECT_EQ(asked.role, "ollama");
  EXPECT_EQ(json::Members(asked.body).read<std::string>("model"), "new");
}

}  // namespace
}  // namespace quorva
