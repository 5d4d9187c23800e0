// For tests of what models say about a sort: a model server on this computer and a program that uses it.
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
    models.lm_studio.set_org_hosted_config({.endpoint = chat_completions_url(server.url("lmstudio"))});
    models.set_llm_strategy(LLMStrategy::kLmStudio);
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
