#include "db/chat_store.h"

#include <gmock/gmock.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;

TEST(ChatStore, SavingAgainAddsOnlyWhatIsNew) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  upsert_chat_conversation(db, "c1", "Bills", "/sort", 1);
  add_chat_message(db, "c1_0", "c1", "user", "Where are my bills?");
  upsert_chat_conversation(db, "c2", "Photos", {}, 0);
  const ChatConversationSummary before = select_chat_conversations(db, 1, 1).at(0);

  upsert_chat_conversation(db, "c1", "Old bills", "/history", 2);
  add_chat_message(db, "c1_0", "c1", "user", "something else");
  add_chat_message(db, "c1_1", "c1", "assistant", "In Documents.");

  const auto list = select_chat_conversations(db, 10, 0);
  EXPECT_THAT(list, ElementsAre(Field(&ChatConversationSummary::id, "c1"),
                                Field(&ChatConversationSummary::id, "c2")));
  EXPECT_EQ(list[0].title, "Old bills");
  EXPECT_EQ(list[0].message_count, 2);
  EXPECT_EQ(list[0].page_path, "/sort");
  EXPECT_EQ(list[0].created_at, before.created_at);
  EXPECT_THAT(chat_messages_of(db, "c1"),
              ElementsAre(Field(&StoredChatMessage::content, "Where are my bills?"),
                          Field(&StoredChatMessage::content, "In Documents.")));
  EXPECT_THAT(select_chat_conversations(db, 10, 2), IsEmpty());
}

TEST(ChatStore, MessagesComeAndGoWithTheirConversation) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  EXPECT_THROW(add_chat_message(db, "c1_0", "c1", "user", "Hello"), DatabaseError);
  upsert_chat_conversation(db, "c1", "Greetings", {}, 1);
  add_chat_message(db, "c1_0", "c1", "user", "Hello");

  delete_chat_conversation_rows(db, "unknown");
  EXPECT_EQ(chat_messages_of(db, "c1").size(), 1u);
  delete_chat_conversation_rows(db, "c1");
  EXPECT_THAT(chat_messages_of(db, "c1"), IsEmpty());
  EXPECT_FALSE(Connection(db).exists("SELECT 1 FROM chat_messages"));
}

}  // namespace
}  // namespace quorva
