// The conversations of the assistant's chat. `account` is the address of their owner in lower case, empty
// while nobody is signed in; whoever names another one finds nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"

namespace quorva {

struct ChatConversationSummary {
  std::string id;
  std::string title;
  std::optional<std::string> page_path;  // The page on which it began.
  int64_t message_count = 0;
  std::string created_at;
  std::string updated_at;
  static const json::Record record;
};

struct StoredChatMessage {
  std::string id;
  std::string role;
  std::string content;
  std::string created_at;
  static const json::Record record;
};

// Saving a conversation again renames it, sets its count and puts it on top of the list.
void upsert_chat_conversation(const Connection& db, std::string_view account, std::string_view id,
                              std::string_view title, std::optional<std::string_view> page_path,
                              int64_t message_count);
// Does nothing when there is a message with that id.
void add_chat_message(const Connection& db, std::string_view id, std::string_view conversation_id,
                      std::string_view role, std::string_view content);

// The last saved first.
std::vector<ChatConversationSummary> select_chat_conversations(const Connection& db, std::string_view account,
                                                               int64_t limit, int64_t offset);
std::vector<StoredChatMessage> chat_messages_of(const Connection& db, std::string_view account,
                                                std::string_view conversation_id);

void delete_chat_conversation_rows(const Connection& db, std::string_view account, std::string_view id);

// Those from before conversations had an owner belong to the first account that signs in.
void claim_chat_conversations(const Connection& db, std::string_view account);

// After damage to the database: messages whose conversation's own row was lost get one again. Not where
// several accounts have chats here, because nothing tells whose they were.
void restore_lost_conversations(const Connection& db);

}  // namespace quorva
