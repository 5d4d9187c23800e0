// What a model answers.
#pragma once

#include <cstdint>
#include <string>

#include "json/record.h"
#include "llm/protocol/errors.h"

namespace quorva {

struct TokenUsage {
  uint32_t input = 0;
  uint32_t output = 0;
  static const json::Record record;
};

struct LLMResponse {
  std::string content;
  TokenUsage tokens_used;
  std::string provider;  // Who answered: "ollama".
  static const json::Record record;
};

// What a server answers, whole. Throws LLMError when the line breaks or something else comes.
template <class Reply>
Reply read_reply(HttpResponse& response) {
  std::string text;
  try {
    text = response.text();
  } catch (const HttpError& error) {
    throw no_response_error(error);
  }
  try {
    return json::from_json<Reply>(text);
  } catch (const Error& error) {
    if (!sentence_in(text).empty() || text.starts_with('<')) throw no_answer_error(text);
    throw LLMError(LLMError::kInvalidResponse, error.what());
  }
}

}  // namespace quorva
