/*
 * Turns plain databases into encrypted ones while they are in use and checks that nothing is lost
 * or left behind. migrate_to_encrypted writes a copy beside the file and puts it in its place, and
 * the Database objects of this program that were open before go on with the new file. Another
 * program that has the file open makes it refuse. Those tests fork a child before they open their
 * own database and talk with it through pipes; one kills the child at varying moments and then
 * looks at what the file still holds.
 */
#include "db/engine/encryption.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <random>
#include <thread>

#include "db/engine/handle.h"
#include "db/engine/machine_key.h"
#include "db/settings.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Another program: runs `body` in a process of its own. Begun before this one opens a database, because an
// open one can't be used in both.
class Child {
 public:
  template <class Body>
  explicit Child(Body body) : pid_(fork()) {
    // The parent returns with the child's id. The child runs the body and leaves through _exit, so
    // it neither goes on with the test nor runs the parent's exit handlers.
    if (pid_ != 0) return;
    body();
    _exit(0);
  }
  ~Child() { end(); }
  void end() {
    // After a failed fork the id is -1, with which kill would reach every process it may signal. 0
    // means already ended, so the destructor can call this again.
    if (pid_ <= 0) return;
    // SIGKILL leaves the child no moment to tidy up, as in a crash. Once waitpid returns, its
    // files and locks are gone.
    kill(pid_, SIGKILL);
    waitpid(pid_, nullptr, 0);
    pid_ = 0;
  }

 private:
  pid_t pid_;
};

// Lets one process wait for another: await blocks until a byte comes through the pipe. It has to
// be made before the fork, so that both have its ends.
class Signal {
 public:
  Signal() { EXPECT_EQ(pipe(ends_), 0); }
  ~Signal() {
    close(ends_[0]);
    close(ends_[1]);
  }
  void give() { EXPECT_EQ(write(ends_[1], "x", 1), 1); }
  void await() {
    char got;
    EXPECT_EQ(read(ends_[0], &got, 1), 1);
  }

 private:
  int ends_[2];
};

// Looks at the file to decide whether the key is needed, because after a kill it can be in either
// form.
std::shared_ptr<Database> open_as_it_is(const fs::path& file, const std::string& key) {
  return Database::open(file, database_file_is_encrypted(file) ? std::optional(key) : std::nullopt);
}

std::vector<std::string> names_in(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
  // A directory lists its entries in no fixed order.
  std::sort(names.begin(), names.end());
  return names;
}

TEST(Encryption, TellsFilesApart) {
  Sandbox sandbox;
  EXPECT_FALSE(database_file_is_encrypted(sandbox / "missing"));
  EXPECT_FALSE(database_file_is_encrypted(sandbox.write("empty", "")));
  // The header of a plain database takes 16 bytes, so 15 are too few to tell.
  EXPECT_FALSE(database_file_is_encrypted(sandbox.write("short", std::string(15, 'x'))));
  // The length is given because the header ends with a zero byte, at which the text would
  // otherwise be cut.
  EXPECT_FALSE(database_file_is_encrypted(sandbox.write("plain", std::string("SQLite format 3\0...", 19))));
  // Whatever is long enough and has another beginning counts as encrypted, even if it is no
  // database.
  EXPECT_TRUE(database_file_is_encrypted(sandbox.write("other", std::string(16, 'x'))));
}

TEST(Encryption, EverybodyGoesOnWithTheEncryptedFile) {
  Sandbox sandbox;
  // The apostrophes here and in the key would end a quoted text in SQL if they were put in as they
  // are.
  const fs::path file = sandbox / "it's mine.db";
  auto database = Database::open(file, {});
  auto second = Database::open(file, {});
  write_setting(database, "before", "1");

  migrate_to_encrypted(file, "a'key");

  EXPECT_TRUE(database_file_is_encrypted(file));
  EXPECT_EQ(read_setting(second, "before"), "1");
  write_setting(database, "after", "2");
  EXPECT_EQ(read_setting(second, "after"), "2");
  // A second encryption is refused, and the file keeps its first key.
  EXPECT_THROW(migrate_to_encrypted(file, "another"), Error);
  EXPECT_EQ(read_setting(second, "after"), "2");

  database.reset();
  second.reset();
  // Once both are closed, neither the copy nor the engine's side files remain.
  EXPECT_EQ(names_in(sandbox.path()), std::vector<std::string>{"it's mine.db"});
  EXPECT_THROW(Database::open(file, {}), DatabaseError);
  EXPECT_THROW(Database::open(file, "wrong"), DatabaseError);
  EXPECT_EQ(read_setting(Database::open(file, "a'key"), "after"), "2");
}

// The search table for entities points at row numbers, and those have gaps.
TEST(Encryption, SearchStillFindsTheRightEntity) {
  Sandbox sandbox;
  auto database = Database::open(sandbox / "quorva.db", {});
  {
    Connection db(database);
    for (const char* name : {"anna", "bert", "carla"}) {
      db.run("INSERT INTO entities (id, kind, name, created_at, updated_at) VALUES (?, 'person', ?, '', '')",
             name, name);
    }
    db.run("INSERT INTO entities_fts (rowid, name, properties) SELECT rowid, name, properties FROM entities");
    // The index must be told the old values to forget them, so this comes before the row is
    // deleted.
    db.run(
        "INSERT INTO entities_fts (entities_fts, rowid, name, properties)"
        " SELECT 'delete', rowid, name, properties FROM entities WHERE name = 'anna'");
    // Leaves a gap before bert and carla. Had the copy numbered the rows anew, carla would be row
    // 2 while the index still said 3, and the search would miss her.
    db.run("DELETE FROM entities WHERE name = 'anna'");
    db.run("INSERT INTO file_search (path, name) VALUES ('/a/letter.txt', 'letter.txt')");
  }
  migrate_to_encrypted(sandbox / "quorva.db", "key");
  Connection db(database);
  auto text = [](const Row& row) { return row.text(0); };
  EXPECT_EQ(db.first("SELECT e.id FROM entities_fts f JOIN entities e ON e.rowid = f.rowid"
                     " WHERE entities_fts MATCH 'carla'",
                     text),
            "carla");
  // The index of file names has to follow changes in the encrypted file, too: "friend" is a word
  // it did not know before.
  db.run("UPDATE file_search SET name = 'dear friend.txt'");
  EXPECT_EQ(db.first("SELECT path FROM file_search WHERE id IN (SELECT rowid FROM file_names_fts ('friend'))",
                     text),
            "/a/letter.txt");
}

TEST(Encryption, OnlyTheUserCanReadTheFiles) {
  Sandbox sandbox;
  auto database = Database::open(sandbox / "quorva.db", {});
  auto expect_private = [&] {
    // The write comes first, so that the engine's two side files are there to be looked at.
    write_setting(database, "a", "1");
    EXPECT_EQ(names_in(sandbox.path()).size(), 3u);
    for (const auto& entry : fs::directory_iterator(sandbox.path())) {
      EXPECT_EQ(entry.status().permissions(), fs::perms::owner_read | fs::perms::owner_write) << entry.path();
    }
  };
  expect_private();
  migrate_to_encrypted(sandbox / "quorva.db", "key");
  // The encrypted file and its side files are new ones, so their permissions are checked again.
  expect_private();
}

TEST(Encryption, RefusesWhileAnotherProgramHasTheFileOpen) {
  Sandbox sandbox;
  const fs::path file = sandbox / "quorva.db";
  Signal opened;
  Child other([&] {
    auto database = Database::open(file, {});
    database_file_is_encrypted(file);  // A careless look would drop the locks that tell of the use.
    opened.give();
    // Keeps the database open until the child is killed.
    pause();
  });
  opened.await();
  auto database = Database::open(file, {});
  write_setting(database, "a", "1");

  EXPECT_THROW(migrate_to_encrypted(file, "key"), Error);

  // The refusal leaves no trace: the file is plain, no copy lies beside it, and the open database
  // can be read and written.
  EXPECT_FALSE(database_file_is_encrypted(file));
  EXPECT_FALSE(fs::exists(sandbox / "quorva.db.encrypted"));
  EXPECT_EQ(read_setting(database, "a"), "1");
  write_setting(database, "a", "2");

  // With the process its use of the file ends, and the same call now succeeds.
  other.end();
  migrate_to_encrypted(file, "key");
  EXPECT_EQ(read_setting(database, "a"), "2");
}

TEST(Encryption, GoesOnWithThePlainFileWhenTheCopyFails) {
  Sandbox sandbox;
  const fs::path file = sandbox / "quorva.db";
  auto database = Database::open(file, {});
  write_setting(database, "a", "1");
  sandbox.write("quorva.db.encrypted/in the way", "");  // A folder can't be written as a file.

  EXPECT_THROW(migrate_to_encrypted(file, "key"), Error);
  // The failed try must not leave the open database closed or held.
  write_setting(database, "a", "2");
  fs::remove_all(sandbox / "quorva.db.encrypted");
  // A file left under the name of the copy is no hindrance, unlike the folder before.
  sandbox.write("quorva.db.encrypted", "left by a try that was cut off");
  migrate_to_encrypted(file, "key");
  EXPECT_EQ(read_setting(database, "a"), "2");
}

// One that closes just then, as after each read here, would pass for another program.
TEST(Encryption, FindsNoConnectionOfThisProgramOpen) {
  Sandbox sandbox;
  const fs::path file = sandbox / "quorva.db";
  auto database = Database::open(file, {});
  std::atomic is_done = false;
  std::jthread reader([&] {
    while (!is_done) {
      const auto beside = database->beside();
      for (int i = 0; i < 250; ++i) {  // Each is kept, so closing takes a while.
        Connection(beside).run("SELECT key FROM settings WHERE value = " + std::to_string(i));
      }
    }
  });
  int still_open = 0;
  for (int round = 0; round < 100; ++round) {
    // Waits from 0 to almost 5 ms, so that the rounds meet the reader at different points of its
    // opening and closing.
    std::this_thread::sleep_for(round * 50us);
    // Stands in for the step that writes the copy, at which no connection of this program may have
    // the file open. Since it throws, the file is never replaced and each round begins alike.
    auto look = [&](const fs::path&, const DatabaseKey&) -> DatabaseKey {
      for (const auto& entry : fs::directory_iterator("/proc/self/fd")) {
        std::error_code closed_meanwhile;
        // The links in this folder name the files that the process has open. One may close between
        // listing and reading, so that error is passed over.
        if (fs::read_symlink(entry, closed_meanwhile) == file) ++still_open;
      }
      throw std::runtime_error("only looked");
    };
    EXPECT_THROW(replace_database_file(file, look), std::runtime_error);
  }
  // Must be set before the end of the scope, where the thread is joined; otherwise it would read
  // on for ever.
  is_done = true;
  EXPECT_EQ(still_open, 0);
}

// A child writes numbers and encrypts the file meanwhile. Killed at any moment, each number that it
// reported is there when the file is opened again, and the file can be encrypted after all.
TEST(Encryption, LosesNothingWhenKilled) {
  std::mt19937 random(std::random_device{}());
  for (int round = 0; round < 12; ++round) {
    Sandbox sandbox;
    const fs::path file = sandbox / "quorva.db";
    int reports[2];
    ASSERT_EQ(pipe(reports), 0);
    Signal ready;
    Child writer([&] {
      auto database = Database::open(file, {});
      // Twenty thousand rows make the copying last longer, so that more of the kills fall into it.
      Connection(database).run(
          "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 20000)"
          " INSERT INTO file_search (path, name) SELECT '/some/folder/' || i, 'name ' || i FROM n");
      ready.give();
      std::thread writing([&] {
        for (int number = 1;; ++number) {
          // A number is reported only after its setting was stored, so whatever arrives in the
          // pipe must be in the file.
          write_setting(database, std::to_string(number), "saved");
          if (write(reports[1], &number, sizeof number) < 0) _exit(1);
        }
      });
      migrate_to_encrypted(file, "key");
      // The writing has no end, so the child stays here until it is killed and goes on with the
      // encrypted file.
      writing.join();
    });
    ready.await();
    // Each round has its own span of 30 ms with a random moment in it: round 0 kills within the
    // first 30 ms, round 11 between 330 and 360.
    std::this_thread::sleep_for(std::chrono::microseconds(round * 30'000 + random() % 30'000));
    writer.end();
    // While this process kept the writing end open, the loop below would never come to the end of
    // the pipe.
    close(reports[1]);
    int saved = 0;
    // The numbers only rise, so the last one read is the highest; it stays 0 if the kill came
    // before the first report.
    while (read(reports[0], &saved, sizeof saved) > 0) {
    }
    close(reports[0]);

    auto database = open_as_it_is(file, "key");
    for (int number = 1; number <= saved; ++number) {
      ASSERT_EQ(read_setting(database, std::to_string(number)), "saved") << number << " of " << saved;
    }
    auto count = [](const Row& row) { return row.integer(0); };
    EXPECT_EQ(Connection(database).first("SELECT count(*) FROM file_search", count), 20000);
    EXPECT_EQ(Connection(database).first("PRAGMA quick_check", [](const Row& row) { return row.text(0); }),
              "ok");
    // A try that was cut off must not stand in the way of the next. If the kill came after the
    // switch, there is nothing left to do.
    if (!database_file_is_encrypted(file)) migrate_to_encrypted(file, "key");
    EXPECT_EQ(Connection(database).first("SELECT count(*) FROM file_search", count), 20000);
  }
}

TEST(MachineKey, IsTheSameEveryTime) {
  const std::string key = derive_machine_key();
  // The key is 32 lower-case hexadecimal digits, and a second call derives the same again.
  EXPECT_EQ(key.size(), 32u);
  EXPECT_EQ(key.find_first_not_of("0123456789abcdef"), std::string::npos);
  EXPECT_EQ(key, derive_machine_key());
}

}  // namespace
}  // namespace quorva
