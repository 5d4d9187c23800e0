#include "llm/settings.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "db/settings.h"
#include "json/members.h"
#include "net/endpoints.h"
#include "os/secrets.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

class LLMSettingsTest : public testing::Test {
 protected:
  LLMSettingsTest() {
    setenv("XDG_DATA_HOME", home.path().c_str(), 1);
    replace_endpoints("ollama=" + server.url("ollama") + ";lmstudio=" + server.url("lmstudio") +
                      ";openai=" + server.url("openai") + ";openrouter=" + server.url("openrouter"));
  }

  // The request that reaches a model server after a start with what is stored.
  ModelRequest ask_after_start() {
    LLMService service(tokens);
    use_stored_settings(service, database);
    service.llm_generate({.task_type = TaskType::kSearchParse}, quorva::Run());
    return server.requests().back();
  }

  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> database = Database::open(home / "quorva.db", {});
  Tokens tokens{home / "auth.json", "", nullptr};
};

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
  EXPECT_EQ(server.requests().back().headers.at("authorization"), "Bearer sk-or");
}

TEST_F(LLMSettingsTest, AKeyThatCannotBeReadAnyMoreIsSentNowhere) {
  write_setting(database, "llm_strategy", "byok");
  write_setting(database, "openai_api_key", protect("sk-1"));
  std::filesystem::remove_all(home / "com.quorva.direct");
  EXPECT_THROW(ask_after_start(), LLMError);
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(LLMSettingsTest, WithoutAChoiceTheServiceAnswers) {
  LLMService service(tokens);
  use_stored_settings(service, database);
  EXPECT_EQ(service.current_llm_strategy(), LLMStrategy::kCloud);
  for (const char* text : {"", "Ollama", "LMSTUDIO"})
    EXPECT_EQ(parse_llm_strategy(text), LLMStrategy::kCloud) << text;
}

}  // namespace
}  // namespace quorva
