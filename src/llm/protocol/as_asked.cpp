/*
 * Extends the user prompt by the model's reply, stripped of its thoughts, and the fault; the rest
 * of the request stays as it was.
 */
#include "llm/protocol/as_asked.h"

#include <fmt/format.h>

#include "llm/protocol/thoughts.h"

namespace quorva {

LLMRequest asked_once_more(LLMRequest request, std::string_view reply, std::string_view fault) {
  request.user_prompt += fmt::format(
      "\n\nYou have answered so:\n{}\n\nThat isn't the format: {}. Write the same answer once more in it, "
      "and "
      "change no decision.",
      without_thoughts(reply), fault);
  return request;
}

}  // namespace quorva
