/*
 * Registers the assistant's commands: four for stored conversations and two that carry out a chat
 * turn. The conversation commands work on the database for the account that is signed in, and wrap
 * its failures in phrases that say which operation failed. The turn commands gather a ChatTurn
 * from the page's arguments and the language of the pages, and pass it to the chat code. Carrying
 * out a turn stores nothing by itself; a page saves the conversation with a command of its own.
 */
#include "assistant/commands.h"

#include <fmt/format.h>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "assistant/chat_turns.h"
#include "db/chat_store.h"
#include "llm/language.h"

namespace quorva {
namespace {

// In this and the next four, the person's sentence is just the cause. The operation is named in
// the Fixed text alone.
constexpr Phrase kConversationNotSaved{"assistant.conversation_not_saved", "{cause}",
                                       Fixed("Failed to save conversation: {cause}")};
constexpr Phrase kMessageNotSaved{"assistant.message_not_saved", "{cause}",
                                  Fixed("Failed to save message: {cause}")};
constexpr Phrase kConversationsNotListed{"assistant.conversations_not_listed", "{cause}",
                                         Fixed("Failed to get chat history: {cause}")};
constexpr Phrase kConversationNotRead{"assistant.conversation_not_read", "{cause}",
                                      Fixed("Failed to get conversation: {cause}")};
constexpr Phrase kConversationNotDeleted{"assistant.conversation_not_deleted", "{cause}",
                                         Fixed("Failed to delete conversation: {cause}")};

// Used when a page gives no limit. With it, an offset of 50 leads to the second batch.
constexpr uint32_t kShownConversations = 50;

// When the database fails, the page also hears what it was about.
template <class Body>
auto or_tell(const Phrase& failure, Body body) {
  // Works for bodies with and without a result. Only a DatabaseError is translated; anything else
  // passes through as it is, which save_conversation relies on when it nests two of these calls.
  try {
    return body();
  } catch (const DatabaseError& error) {
    throw Error(failure, {{"cause", error.sentence()}});
  }
}

// Messages that are stored already stay as they are.
void save_conversation(const Connection& db, const std::string& account, const std::string& id,
                       const std::string& title, const std::optional<std::string>& page_path,
                       const std::vector<ChatMessage>& messages) {
  const auto save = [&] {
    // A failure here leaves as an Error, not as a DatabaseError, so the outer or_tell doesn't
    // rename it to kMessageNotSaved. The conversation is written before its messages, which carry
    // its id.
    or_tell(kConversationNotSaved, [&] {
      upsert_chat_conversation(db, account, id, title, page_path, static_cast<int64_t>(messages.size()));
    });
    for (size_t i = 0; i < messages.size(); ++i) {
      // The id is made of the conversation and the position: for "abc" the first messages are
      // abc_0 and abc_1. A page therefore has to send the whole conversation from its start each
      // time. If it left out the first message, the others would move to ids that are taken
      // already.
      add_chat_message(db, fmt::format("{}_{}", id, i), id, messages[i].role, messages[i].content);
    }
  };
  // One transaction for the conversation and its messages. The phrase here covers the messages and
  // the transaction's own failures.
  or_tell(kMessageNotSaved, [&] { db.transaction_up_to_failure(save); });
}

void add_conversation_commands(CommandTable& table) {
  table.quick(
      "get_chat_history", {"db", "tokens", "limit", "offset"},
      [](Database& db, Tokens& tokens, std::optional<uint32_t> limit, std::optional<uint32_t> offset) {
        return or_tell(kConversationsNotListed, [&] {
          // The account comes from the sign-in and not from the page, so a page can't ask for
          // another account's list. Reading, saving and deleting do the same.
          return select_chat_conversations(db, tokens.account(), limit.value_or(kShownConversations),
                                           offset.value_or(0));
        });
      });
  table.quick("get_chat_conversation", {"db", "tokens", "conversationId"},
              [](Database& db, Tokens& tokens, std::string id) {
                return or_tell(kConversationNotRead,
                               [&] { return chat_messages_of(db, tokens.account(), id); });
              });
  table.quick("save_chat_session", {"db", "tokens", "conversationId", "title", "pagePath", "messages"},
              [](Database& db, Tokens& tokens, std::string id, std::string title,
                 std::optional<std::string> page_path, std::vector<ChatMessage> messages) {
                save_conversation(db, tokens.account(), id, title, page_path, messages);
              });
  table.quick("delete_chat_session", {"db", "tokens", "conversationId"},
              [](Database& db, Tokens& tokens, std::string id) {
                or_tell(kConversationNotDeleted,
                        [&] { delete_chat_conversation_rows(db, tokens.account(), id); });
              });
}

void add_turn_commands(CommandTable& table) {
  table.event(kChatToken);
  table.event(kChatDone);
  table.event(kChatError);
  // The names stand in the order of the handlers' parameters, eight of each, and "taskId?" is in
  // the place of the Run. Both turn commands share the list, so a parameter that is added to one
  // has to be added to the other.
  const CommandTable::Names names = {"db",       "llmService",  "tokens",      "token",
                                     "messages", "currentPage", "pageContext", "taskId?"};
  table.task(
      "chat_send_message", names,
      [](Database& db, LLMService& models, Tokens& tokens, std::string token,
         std::vector<ChatMessage> messages, std::string page, std::optional<std::string> context, Run run) {
        // Not in the call, or it would hold the database.
        const std::string language = language_of_pages(db);
        // The braces fill ChatTurn in the order of its fields. Token, page and language are all
        // strings, so the compiler would not notice if two of them were exchanged.
        return chat_send_message(models, tokens, {token, messages, page, context, language}, run);
      });
  table.task(
      "chat_send_message_stream", names,
      [](Database& db, LLMService& models, Tokens& tokens, std::string token,
         std::vector<ChatMessage> messages, std::string page, std::optional<std::string> context, Run run) {
        // Read before the call for the same reason as above; an answer that streams takes even
        // longer.
        const std::string language = language_of_pages(db);
        chat_send_message_stream(models, tokens, {token, messages, page, context, language}, run);
      });
}

}  // namespace

void add_assistant_commands(CommandTable& table) {
  // Each phrase that or_tell is given in this code has to be listed here.
  table.phrases({kConversationNotSaved, kMessageNotSaved, kConversationsNotListed, kConversationNotRead,
                 kConversationNotDeleted});
  add_conversation_commands(table);
  add_turn_commands(table);
}

}  // namespace quorva
