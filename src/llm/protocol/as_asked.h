// An answer in the form that was asked for. About any other the model is asked once more, with what is wrong:
// nobody knows as well what a form of its own means as the model that chose it.
//
//   return read_as_asked(request, ask, [](const std::string& reply) { return parse_verdict(reply); });
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"
#include "llm/protocol/request.h"

namespace quorva {

LLMRequest asked_once_more(LLMRequest request, std::string_view reply, std::string_view fault);

// Throws what `ask` throws, and what `read` throws for the second answer.
template <class Ask, class Read>
auto read_as_asked(const LLMRequest& request, const Ask& ask, const Read& read)
    -> decltype(read(std::string())) {
  const std::string reply = ask(request);
  std::string fault;
  try {
    return read(reply);
  } catch (const Error& strange) {
    fault = strange.what();
  }
  return read(ask(asked_once_more(request, reply, fault)));
}

}  // namespace quorva
