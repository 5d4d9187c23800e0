/*
 * Runs one SQL statement per function on the caller's Connection, so several calls form a unit
 * only inside the caller's transaction. An empty account is stored as NULL; the queries that list,
 * read and delete turn '' into NULL with nullif and compare with IS, which unlike = takes NULL as
 * equal to NULL. Conversations saved while signed out are thus found under '' until
 * claim_chat_conversations() gives them an owner. Results are built by column position, so a
 * SELECT and the struct it fills must change together.
 */
#include "db/chat_store.h"

#include "base/clock.h"
#include "json/words.h"

namespace quorva {

const json::Record ChatConversationSummary::record{
    "ChatConversationSummary",
    json::field("id", &ChatConversationSummary::id),
    json::field("title", &ChatConversationSummary::title),
    json::field("pagePath", &ChatConversationSummary::page_path),
    json::field("messageCount", &ChatConversationSummary::message_count),
    json::field("createdAt", &ChatConversationSummary::created_at),
    json::field("updatedAt", &ChatConversationSummary::updated_at),
};

constexpr auto kChatRoles = json::words("user", "assistant", "system");
const json::Record StoredChatMessage::record{
    "StoredChatMessage",
    json::field("id", &StoredChatMessage::id),
    json::word_field<kChatRoles>("role", &StoredChatMessage::role),
    json::field("content", &StoredChatMessage::content),
    json::field("createdAt", &StoredChatMessage::created_at),
};

void upsert_chat_conversation(const Connection& db, std::string_view account, std::string_view id,
                              std::string_view title, std::optional<std::string_view> page_path,
                              int64_t message_count) {
  // ?5 fills both times of a new row. For a known id only the title, the count and updated_at
  // change; page_path, created_at and account keep what the first save gave them.
  db.run(
      "INSERT INTO chat_conversations (id, title, page_path, message_count, created_at, updated_at, account)"
      " VALUES (?1, ?2, ?3, ?4, ?5, ?5, nullif(?6, ''))"
      " ON CONFLICT (id) DO UPDATE SET title = excluded.title, message_count = excluded.message_count,"
      " updated_at = excluded.updated_at",
      id, title, page_path, message_count, stored_now(), account);
}

void add_chat_message(const Connection& db, std::string_view id, std::string_view conversation_id,
                      std::string_view role, std::string_view content) {
  db.run(
      "INSERT OR IGNORE INTO chat_messages (id, conversation_id, role, content, created_at)"
      " VALUES (?, ?, ?, ?, ?)",
      id, conversation_id, role, content, stored_now());
}

std::vector<ChatConversationSummary> select_chat_conversations(const Connection& db, std::string_view account,
                                                               int64_t limit, int64_t offset) {
  return db.all(
      "SELECT id, title, page_path, message_count, created_at, updated_at FROM chat_conversations"
      " WHERE account IS nullif(?, '') ORDER BY updated_at DESC LIMIT ? OFFSET ?",
      [](const Row& row) {
        return ChatConversationSummary{row.text(0),    row.text(1), row.maybe_text(2),
                                       row.integer(3), row.text(4), row.text(5)};
      },
      account, limit, offset);
}

std::vector<StoredChatMessage> chat_messages_of(const Connection& db, std::string_view account,
                                                std::string_view conversation_id) {
  // For a conversation of another account the inner SELECT yields NULL, and = NULL matches no
  // message, so the answer is an empty list and not an error.
  return db.all(
      "SELECT id, role, content, created_at FROM chat_messages WHERE conversation_id ="
      " (SELECT id FROM chat_conversations WHERE id = ? AND account IS nullif(?, ''))"
      " ORDER BY created_at, rowid",  // Earlier versions gave some messages the same time.
      [](const Row& row) {
        return StoredChatMessage{row.text(0), row.text(1), row.text(2), row.text(3)};
      },
      conversation_id, account);
}

void delete_chat_conversation_rows(const Connection& db, std::string_view account, std::string_view id) {
  db.run("DELETE FROM chat_conversations WHERE id = ? AND account IS nullif(?, '')", id, account);
}

void claim_chat_conversations(const Connection& db, std::string_view account) {
  // The test for '' matters: an account stored as '' would match no caller, because the other
  // queries look for NULL in its place.
  db.run("UPDATE chat_conversations SET account = ?1 WHERE account IS NULL AND ?1 <> ''", account);
}

void restore_lost_conversations(const Connection& db) {
  // count(DISTINCT account) skips NULL: owners a, a and NULL count as 1 and the rows are restored,
  // a and b count as 2 and nothing is added. A restored row has no account, so it shows up under
  // '' until it is claimed. Both of its times are that of its earliest message.
  db.run(R"sql(
    INSERT INTO chat_conversations (id, title, message_count, created_at, updated_at)
      SELECT conversation_id, substr(content, 1, 60), count(*), min(created_at), min(created_at) FROM chat_messages
      WHERE conversation_id NOT IN (SELECT id FROM chat_conversations)
        AND (SELECT count(DISTINCT account) FROM chat_conversations) < 2
      GROUP BY conversation_id)sql");
}

}  // namespace quorva
