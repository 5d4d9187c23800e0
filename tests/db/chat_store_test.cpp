/*
 * Saves conversations and their messages in a fresh database for each test and reads them back as
 * lists. Conversations belong to an account, and messages to a conversation that must be stored
 * first. Saving is repeatable: a known conversation is updated in part, and a known message id is
 * passed over. Reading and deleting both go by the account, so a wrong one finds nothing and
 * changes nothing.
 */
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
  upsert_chat_conversation(db, "ann@example.org", "c1", "Bills", "/sort", 1);
  add_chat_message(db, "c1_0", "c1", "user", "Where are my bills?");
  upsert_chat_conversation(db, "ann@example.org", "c2", "Photos", {}, 0);
  // c2 was saved last and leads the list, so one entry after skipping one is c1 as it was first
  // stored.
  const ChatConversationSummary before = select_chat_conversations(db, "ann@example.org", 1, 1).at(0);

  // Saving again renames c1 and moves it to the front, but the page it began on and its time of
  // creation stay.
  upsert_chat_conversation(db, "ann@example.org", "c1", "Old bills", "/history", 2);
  // The id is taken, so the first text remains and this one is dropped without an error.
  add_chat_message(db, "c1_0", "c1", "user", "something else");
  add_chat_message(db, "c1_1", "c1", "assistant", "In Documents.");

  const auto list = select_chat_conversations(db, "ann@example.org", 10, 0);
  EXPECT_THAT(list, ElementsAre(Field(&ChatConversationSummary::id, "c1"),
                                Field(&ChatConversationSummary::id, "c2")));
  EXPECT_EQ(list[0].title, "Old bills");
  EXPECT_EQ(list[0].message_count, 2);
  EXPECT_EQ(list[0].page_path, "/sort");
  EXPECT_EQ(list[0].created_at, before.created_at);
  EXPECT_THAT(chat_messages_of(db, "ann@example.org", "c1"),
              ElementsAre(Field(&StoredChatMessage::content, "Where are my bills?"),
                          Field(&StoredChatMessage::content, "In Documents.")));
  // Skipping as many as there are gives an empty list, not a failure.
  EXPECT_THAT(select_chat_conversations(db, "ann@example.org", 10, 2), IsEmpty());
}

TEST(ChatStore, MessagesComeAndGoWithTheirConversation) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  // A message without its conversation is refused by the database, so the conversation has to be
  // saved first.
  EXPECT_THROW(add_chat_message(db, "c1_0", "c1", "user", "Hello"), DatabaseError);
  upsert_chat_conversation(db, "ann@example.org", "c1", "Greetings", {}, 1);
  add_chat_message(db, "c1_0", "c1", "user", "Hello");

  // An unknown id is no error and leaves the others alone.
  delete_chat_conversation_rows(db, "ann@example.org", "unknown");
  EXPECT_EQ(chat_messages_of(db, "ann@example.org", "c1").size(), 1u);
  delete_chat_conversation_rows(db, "ann@example.org", "c1");
  EXPECT_THAT(chat_messages_of(db, "ann@example.org", "c1"), IsEmpty());
  // The list above would be empty for a missing conversation anyway, so the table itself is asked
  // whether rows stayed behind.
  EXPECT_FALSE(Connection(db).exists("SELECT 1 FROM chat_messages"));
}

TEST(ChatStore, EachAccountHasItsOwnAndTheFirstTakesTheOlderOnes) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  const auto ids = [&](std::string_view account) {
    std::vector<std::string> ids;
    for (const auto& chat : select_chat_conversations(db, account, 10, 0)) ids.push_back(chat.id);
    return ids;
  };
  // The empty account marks a conversation that has no owner yet.
  upsert_chat_conversation(db, "", "older", "Before there were owners", {}, 0);
  upsert_chat_conversation(db, "bob@example.org", "b", "Bob's", {}, 1);
  add_chat_message(db, "b_0", "b", "user", "Private");
  // The empty account can't claim. ann is the first real one and takes "older"; bob finds nothing
  // left and keeps only his own.
  claim_chat_conversations(db, "");
  claim_chat_conversations(db, "ann@example.org");
  claim_chat_conversations(db, "bob@example.org");
  EXPECT_THAT(ids("ann@example.org"), ElementsAre("older"));
  EXPECT_THAT(ids("bob@example.org"), ElementsAre("b"));
  EXPECT_THAT(ids(""), IsEmpty());

  // For ann, bob's conversation looks like one without messages, and her deletion doesn't reach
  // it.
  EXPECT_THAT(chat_messages_of(db, "ann@example.org", "b"), IsEmpty());
  delete_chat_conversation_rows(db, "ann@example.org", "b");
  EXPECT_EQ(chat_messages_of(db, "bob@example.org", "b").size(), 1u);
}

}  // namespace
}  // namespace quorva
