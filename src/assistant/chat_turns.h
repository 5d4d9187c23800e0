// One turn of the assistant's chat: the person has written something, the assistant answers. The model
// that the person has chosen answers; with Quorva Cloud its chat service does.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "account/tokens.h"
#include "bridge/events.h"
#include "llm/protocol/chat_completion.h"
#include "llm/service.h"

namespace quorva {

inline constexpr Event<std::string> kChatToken{"chat-token"};  // A piece of the answer.
inline constexpr Event<std::optional<std::string>> kChatDone{
    "chat-done"};                                              // The service's name for the answer.
inline constexpr Event<std::string> kChatError{"chat-error"};  // It failed after it had begun.

struct ChatTurn {
  std::string token;  // The person's sign-in, for the service. It may be an old one.
  std::vector<ChatMessage> messages;
  std::string current_page;
  std::optional<std::string> page_context;  // What the page shows.
  std::string language = {};                // Of the pages, such as "de". The service may answer by itself.
};

// What any model is asked, to answer the last message.
LLMRequest chat_question(const ChatTurn& turn);

// Answers the whole text.
std::string chat_send_message(LLMService& models, Tokens& tokens, ChatTurn turn, const Run& run);

// Reports the answer piece by piece.
void chat_send_message_stream(LLMService& models, Tokens& tokens, ChatTurn turn, const Run& run);

}  // namespace quorva
