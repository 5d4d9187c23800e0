#include "llm/catalog.h"

#include <gtest/gtest.h>

#include "db/settings.h"
#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

class CatalogTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  // What the service tells at the start of the program, as it stands in a script.
  void refresh(std::string_view catalog) {
    set_service_address(server.url("service"));
    server.play(R"([{"path": "/api/v2/config/models", "body": )" + json::json_quote_text(catalog) + "}]");
    refresh_model_catalog(*database, Run());
  }
  std::string models_of(const std::string& service, std::string_view choice = "") {
    const ProviderModels models = effective_byok_model(load_model_catalog(database), service, choice);
    return models.model + " " + models.nano;
  }

  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> database = Database::open(home / "quorva.db", {});
};

TEST_F(CatalogTest, AChosenModelDoesAllWorkUnlessItHasRetired) {
  EXPECT_EQ(models_of("openrouter"), "openai/gpt-4o openai/gpt-4o-mini");
  EXPECT_EQ(models_of("openai", " gpt-4o "), "gpt-4o gpt-4o");
  EXPECT_EQ(models_of("anthropic", "claude-3-opus-20240229"), "claude-opus-5 claude-haiku-4-5-20251001");
}

TEST_F(CatalogTest, TheServiceTellsNewDefaultsAndEndsRetiredChoices) {
  write_setting(database, "byok_openai_model", " old ");
  write_setting(database, "byok_anthropic_model", "claude-sonnet-5");
  refresh(R"({"version": 7, "retired": {"old": "a", "a": "b", "c": "d", "d": "c"}, "defaults":
              {"openai": {"model": "old", "nano": "c"}, "anthropic": {"model": "x", "nano": "x"}}})");
  EXPECT_EQ(models_of("openai"), "b c");
  EXPECT_EQ(models_of("anthropic"), "x x");
  EXPECT_EQ(models_of("openrouter"), "openai/gpt-4o openai/gpt-4o-mini");
  EXPECT_EQ(read_setting(database, "byok_openai_model"), "");
  EXPECT_EQ(read_setting(database, "byok_anthropic_model"), "claude-sonnet-5");
}

TEST_F(CatalogTest, LightWorkKeepsAModelOfItsOwn) {
  refresh(R"({"defaults": {"openai": {"model": "x", "nano": "y"}, "anthropic":
              {"model": "claude-3-opus-20240229", "nano": "claude-3-5-haiku-20241022"}}})");
  EXPECT_EQ(models_of("anthropic"), "claude-opus-5 claude-haiku-4-5-20251001");
}

TEST_F(CatalogTest, AnUnusableCatalogChangesNothing) {
  refresh(
      R"({"defaults": {"openai": {"model": "x", "nano": "y"}, "anthropic": {"model": "z", "nano": "z"}}})");
  for (const char* catalog :
       {"{", "[]", R"({"defaults": {"openai": {"model": "a", "nano": "a"}}})",
        R"({"defaults": {"openai": {"model": "a", "nano": "a"}, "anthropic": {"model": "a"}}})"}) {
    refresh(catalog);
    EXPECT_EQ(models_of("openai"), "x y") << catalog;
  }
  write_setting(database, "byok_model_catalog_cache", "{");
  EXPECT_EQ(models_of("openai"), "gpt-4o-mini gpt-4o-mini");
}

}  // namespace
}  // namespace quorva
