/*
 * Exercises the layer between the program and SQLite: values, statements, transactions, threads
 * and the errors that people see. A Connection holds the database for as long as it lives, and the
 * same thread may take a further hold, while other threads wait. Most tests write numbered rows
 * into one table and count them, often through a second Database on the same file, which sees only
 * what was committed.
 */
#include "db/engine/database.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include <thread>

#include "db/engine/failures.h"
#include "db/engine/joint_writes.h"
#include "db/settings.h"
#include "os/child_process.h"
#include "os/regular_file.h"
#include "os/system_error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;

std::string text(const Row& row) {
  return row.text(0);
}
int64_t number(const Row& row) {
  return row.integer(0);
}

class DatabaseTest : public testing::Test {
 protected:
  // Callers may pass the shared pointer itself; a Connection is then made from it and holds the
  // database just for this call.
  void add(const Connection& db, int number) {
    db.run("INSERT INTO clio_index_meta (key, value) VALUES (?, ?)", std::to_string(number), "v");
  }
  int64_t count(const Connection& db) {
    return db.first("SELECT count(*) FROM clio_index_meta", number).value();
  }

  Sandbox sandbox_;
  std::shared_ptr<Database> database_ = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(DatabaseTest, ValuesComeBackAsTheyWentIn) {
  Connection db(database_);
  db.batch("CREATE TABLE t (a, b, c, d, e, f)");
  // The text has a zero byte inside, so its length is given. An empty string_view is stored as
  // empty text, an empty optional as NULL.
  db.run("INSERT INTO t VALUES (?, ?, ?, ?, ?, ?)", std::string("a\0b", 3), std::string_view(), -5, 0.5, true,
         std::optional<std::string>());
  db.each("SELECT * FROM t", [](const Row& row) {
    EXPECT_EQ(row.text(0), std::string("a\0b", 3));
    EXPECT_EQ(row.text(1), "");
    EXPECT_EQ(row.integer(2), -5);
    EXPECT_EQ(row.real(3), 0.5);
    EXPECT_TRUE(row.flag(4));
    EXPECT_EQ(row.maybe_text(5), std::nullopt);
    // NULL is no text and text is no number: a reader throws instead of turning one into the
    // other.
    EXPECT_THROW(row.text(5), UnreadableValue);
    EXPECT_THROW(row.maybe_integer(0), UnreadableValue);
  });
  // Two places and one value: the missing one is refused, not taken as NULL.
  EXPECT_THROW(db.run("INSERT INTO t VALUES (?, ?, 0, 0, 0, 0)", 1), DatabaseError);
  // A statement with values runs alone. A second one in the same text is an error, not passed
  // over.
  EXPECT_THROW(db.run("DELETE FROM t; DELETE FROM settings"), DatabaseError);
}

// The trace says who held it.
TEST_F(DatabaseTest, WhoeverHoldsItWhileWaitingForAFileOrAnotherProgramEndsTheTest) {
  // The pattern spans several lines, as the message is followed by a trace that has to name this
  // file.
  constexpr const char* kFault = "waits while it holds the database:(.|\n)*database_test.cpp:";
  const auto read_file = [] { try_open_regular_file("/etc/hostname"); };
  const auto run_program = [] { run_child({{"true"}}, quorva::Run()); };
  {
    const Connection db(database_);
    Connection(database_).exists("SELECT 1");  // Gives back only its own hold.
    EXPECT_DEATH(read_file(), kFault);
    EXPECT_DEATH(run_program(), kFault);
  }
  // The same two calls pass once the hold is given back.
  read_file();
  run_program();
}

TEST_F(DatabaseTest, OfThoseWhoWriteTogetherOnlyTheOneThatFailsStoresNothing) {
  // Twenty threads write through one JointWrites, and the numbers 5, 10, 15 and 20 throw after
  // they have added their row. Those four rows must go without taking along the rows of others
  // that were written together with them, which leaves 16.
  JointWrites writes(*database_);
  const auto fails = [](int number) { return number % 5 == 0; };
  const auto write = [&](int number) {
    writes.run([&](const Connection& db) {
      add(db, number);
      if (fails(number)) throw std::runtime_error("no room");
    });
  };
  std::vector<std::thread> threads;
  {
    // Holds the database while the threads start, so that their writes pile up and can be done
    // together.
    const Connection all_wait(database_);
    for (int number = 1; number <= 20; ++number) {
      // The number is copied, because the loop goes on counting while the thread runs.
      threads.emplace_back([&, number] {
        if (fails(number)) {
          EXPECT_THROW(write(number), std::runtime_error);
        } else {
          write(number);
        }
      });
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  // Only after all_wait is gone: joined within its block, the threads would wait for the database
  // and this one for them.
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count(database_), 16);
}

TEST_F(DatabaseTest, AStatementIsFreeAgainAfterItsReaderThrew) {
  Connection db(database_);
  for (int i = 0; i < 3; ++i) add(db, i);
  const char* all = "SELECT key FROM clio_index_meta ORDER BY key";
  // Throws at the first of three rows, so the statement is left halfway through its answer.
  EXPECT_THROW(db.each(all, [](const Row&) { throw ProgramError("enough"); }), Error);
  EXPECT_THROW(db.first(all, [](const Row& row) { return row.integer(0); }), UnreadableValue);

  db.batch("DROP TABLE clio_index_meta");  // Refused while anybody still reads it.
}

TEST_F(DatabaseTest, WhatCanBeReadOfADamagedAnswerIsKept) {
  Connection db(database_);
  db.batch(
      "CREATE TABLE t (id INTEGER PRIMARY KEY, a); INSERT INTO t (a) VALUES ('1'), (2), ('3'), ('{'), ('5')");
  // The second value is stored as a number, which text refuses; only that row is left out and the
  // reading goes on.
  EXPECT_THAT(db.all_readable("SELECT a FROM t ORDER BY id", text), ElementsAre("1", "3", "{", "5"));
  // Here json turns 2 into text, but fails at "{" within the engine. That ends the answer, so "5"
  // is not reached, while the three rows before it are kept.
  EXPECT_THAT(db.all_readable("SELECT json(a) FROM t ORDER BY id", text), ElementsAre("1", "2", "3"));
  // A statement that can't even begin is still an error, not an empty answer.
  EXPECT_THROW(db.all_readable("SELECT a FROM nowhere", text), DatabaseError);
}

TEST_F(DatabaseTest, AStatementRunsInsideItself) {
  Connection db(database_);
  for (int i = 0; i < 3; ++i) add(db, i);
  // Begins with the empty text, which lies before each key: the outer run sees 0, 1 and 2, and the
  // inner one the keys after the current. For 0 that gives "0(12)", for 2 "2()".
  const char* after = "SELECT key FROM clio_index_meta WHERE key > ? ORDER BY key";
  std::string seen;
  db.each(
      after,
      [&](const Row& row) {
        seen += row.text(0) + "(";
        // The same text with another value while the outer run is still reading, so the two can't
        // share one prepared statement.
        db.each(
            after, [&](const Row& inner) { seen += inner.text(0); }, row.text(0));
        // More texts than are kept, so that idle ones go meanwhile.
        for (int i = 0; i < 300; ++i) db.first("SELECT " + std::to_string(i), number);
        seen += ")";
      },
      "");
  EXPECT_EQ(seen, "0(12)1(2)2()");
}

TEST_F(DatabaseTest, ATransactionIsWholeOrNothing) {
  Connection db(database_);
  // The count within the transaction already sees the row that it has just added.
  EXPECT_EQ(db.transaction([&] { return add(db, 1), count(db); }), 1);
  auto fail_inside = [&] {
    db.transaction([&] {
      add(db, 2);
      db.transaction([&] { add(db, 3); });  // Shares the fate of the outer one.
      throw ProgramError("no");
    });
  };
  EXPECT_THROW(fail_inside(), Error);
  EXPECT_EQ(count(db), 1);

  // A COMMIT can fail, too; what follows is not swallowed by a transaction that stayed open.
  auto break_a_promise = [&] {
    db.transaction([&] {
      // Puts the check of foreign keys off until the COMMIT, so the INSERT passes and the COMMIT
      // fails.
      db.batch("PRAGMA defer_foreign_keys = ON");
      db.run("INSERT INTO chat_messages VALUES ('m', 'no such conversation', 'user', '', '')");
    });
  };
  EXPECT_THROW(break_a_promise(), DatabaseError);
  add(db, 4);
  // A connection of its own sees only committed rows: 1 and 4, but not 2 and 3, which went back
  // together.
  EXPECT_EQ(count(Database::open(sandbox_ / "quorva.db", {})), 2);
}

TEST_F(DatabaseTest, WhatADeletionAnswersIsDeleted) {
  add(database_, 1);
  add(database_, 2);
  // Only the first of two answers is read, yet both rows must be deleted and committed.
  EXPECT_TRUE(Connection(database_).first("DELETE FROM clio_index_meta RETURNING key", text));
  EXPECT_EQ(count(Database::open(sandbox_ / "quorva.db", {})), 0);
}

TEST_F(DatabaseTest, ManyThreadsAndTwoConnectionsShareTheFile) {
  auto second = Database::open(sandbox_ / "quorva.db", {});
  std::vector<std::thread> threads;
  for (int thread = 0; thread < 8; ++thread) {
    threads.emplace_back([&, thread] {
      for (int i = 0; i < 50; ++i) {
        // Odd and even threads use different connections, so the writers meet both within the
        // program and at the file.
        Connection db(thread % 2 ? database_ : second);
        db.transaction([&] {
          // Nobody may write between the two counts. Keys such as 300 to 349 for thread 3 don't
          // overlap, and eight times fifty rows make 400.
          const int64_t before = count(db);
          add(db, thread * 100 + i);
          EXPECT_EQ(count(db), before + 1);
        });
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(count(database_), 400);
  EXPECT_EQ(count(second), count(database_));  // Two holds in one expression.
}

TEST_F(DatabaseTest, ALongReadBesideHoldsNobodyUp) {
  const auto database = Database::open(sandbox_ / "locked.db", "key");
  add(database, 1);
  const auto beside = database->beside();
  // The write is awaited while the read is still open; if it had to wait for the read, neither
  // would ever end.
  Connection(beside).each("SELECT key FROM clio_index_meta",
                          [&](const Row&) { std::thread([&] { add(database, 2); }).join(); });
  EXPECT_EQ(count(beside), 2);
}

TEST_F(DatabaseTest, AFileThatCantBeReadIsToldAndLeftAlone) {
  write_setting(database_, "a", "1");
  // Closed first, so that the bytes of the file are at rest and can be compared afterwards.
  database_.reset();
  const std::string plain = sandbox_.read("quorva.db");
  const auto refusal = [&](const char* name, std::optional<std::string> key) {
    try {
      Database::open(sandbox_ / name, key);
      // Empty when the file opens after all, which no expected message equals.
      return std::string();
    } catch (const DatabaseError& error) {
      return std::string(error.what());
    }
  };
  // A key for a plain file is refused, and the attempt leaves each byte as it was.
  EXPECT_EQ(refusal("quorva.db", "a key"), "file is not a database");
  EXPECT_EQ(sandbox_.read("quorva.db"), plain);
  sandbox_.write("letter.txt", "Dear all, this is no database. It is a letter.");
  EXPECT_EQ(refusal("letter.txt", {}), "file is not a database");
  EXPECT_EQ(sandbox_.read("letter.txt"), "Dear all, this is no database. It is a letter.");
  // Opening creates no missing folder.
  EXPECT_EQ(refusal("no folder/quorva.db", {}), "unable to open database file");
}

TEST_F(DatabaseTest, PeopleHearWhatHasFailedByTheEnginesCode) {
  // The finer codes of the engine fall under the phrase of their family, except that
  // SQLITE_IOERR_SHMSIZE means a full disk and not a failing one. A constraint gets the general
  // phrase.
  const struct {
    int code;
    Phrase phrase;
  } cases[] = {
      {SQLITE_BUSY_SNAPSHOT, kDatabaseHeld}, {SQLITE_LOCKED, kDatabaseHeld},
      {SQLITE_NOTADB, kDatabaseDamaged},     {SQLITE_CORRUPT_INDEX, kDatabaseDamaged},
      {SQLITE_IOERR_READ, kDiskFailure},     {SQLITE_FULL, kDiskFull},
      {SQLITE_IOERR_SHMSIZE, kDiskFull},     {SQLITE_READONLY, kDatabaseClosed},
      {SQLITE_CONSTRAINT, kDatabaseFailed},
  };
  for (const auto& [code, phrase] : cases) {
    const DatabaseError error(code, "reworded");
    EXPECT_TRUE(error.is(phrase)) << phrase.code;
    // The engine's own words stay available beside the phrase.
    EXPECT_STREQ(error.what(), "reworded");
  }
}

}  // namespace
}  // namespace quorva
