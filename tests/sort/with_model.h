// For tests of what models say about a sort: somebody's own access to a model, and a server that plays it.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "json/value.h"
#include "llm/service.h"
#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {

class WithModel : public testing::Test {
 protected:
  WithModel() {
    replace_endpoints("openai=" + server.url("openai"));
    models.byok.set_byok_config(
        {.openai_api_key = "key", .openai_model = "gpt-4o", .openai_nano_model = "gpt-4o-mini"});
    models.set_llm_strategy(LLMStrategy::kByok);
  }

  // To the next question.
  void answer(const std::string& text) {
    server.play(json::to_json_string(json::Value::Array{json::Value::Object{{"text", text}}}));
  }

  // The last question.
  std::string instruction() const { return last_message("0"); }
  std::string question() const { return last_message("1"); }

  ModelServer server;
  Sandbox sandbox;
  Tokens tokens{sandbox / "auth.json", "", nullptr};
  LLMService models{tokens};

 private:
  std::string last_message(const char* place) const {
    const json::Value asked = json::parse(server.requests().back().body);
    return *asked.text_at(std::string("/messages/") + place + "/content");
  }
};

}  // namespace quorva
