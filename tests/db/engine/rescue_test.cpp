// Overwrites pages of a database that has rows in all its tables, and looks at what is left. The tests try a
// few pages; RUNS=500 tries more, SEED=7 RUNS=1 repeats one.
#include "db/engine/rescue.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <map>
#include <random>
#include <set>

#include "base/text.h"
#include "db/engine/damage.h"
#include "db/engine/damaged_file.h"
#include "db/engine/encryption.h"
#include "db/engine/machine_key.h"
#include "tests/disk_trouble.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::IsEmpty;

// The tests cut database files into pieces of this size, so it has to match the page size of the
// databases they open.
constexpr size_t kPageSize = 4096;

// A variable that is set but holds no number counts as 0, because that is what atoi answers;
// RUNS=abc would run no round at all.
int number_of(const char* name, int otherwise) {
  const char* given = getenv(name);
  return given ? atoi(given) : otherwise;
}

// What stands in the row of one table, by its first text.
using Rows = std::map<std::string, std::string>;
using Tables = std::map<std::string, Rows>;

// A word that stands all over a row, so that each page tells which rows it has.
std::string mark_of(std::string_view table, int row) {
  // The period closes the number, so a search for rules#1. does not also find rules#12. in the
  // same bytes.
  return fmt::format("{}#{}.", table, row);
}

// Notes of files that nobody knows go when the program has lost track of having cleaned up.
std::vector<std::string> tables_with_marks(const Connection& db) {
  // Virtual tables have rootpage 0 and stay out, as do tables with _fts_ inside their names. The
  // order by name makes the same random numbers fall to the same tables each time.
  return db.all(
      "SELECT name FROM sqlite_schema WHERE type = 'table' AND rootpage > 0 AND name NOT GLOB '*_fts_*'"
      " AND name NOT IN ('handoff_stage', 'metadata', 'schema_copy', 'lost_rows', 'ingest_attempts')"
      " ORDER BY name",
      [](const Row& row) { return row.text(0); });
}

const std::set<std::string> kLongColumns{"content", "value", "raw_json", "conditions", "excerpt", "payload"};

// As realistic as it gets without knowing what the columns mean: most rows are short, some need several
// pages.
void fill(const Connection& db, std::string_view table, int rows, std::mt19937& random) {
  struct Column {
    std::string name;
    std::string type;
    bool is_needed;
  };
  // pk is the column's place in the primary key, counted from 1, or 0 outside it. The sum is above
  // 0 if the column is NOT NULL or belongs to the key, and fill then never puts NULL there.
  const auto columns = db.all(
      "SELECT name, type, \"notnull\" + pk FROM pragma_table_info(?)",
      [](const Row& row) {
        return Column{row.text(0), row.text(1), row.integer(2) > 0};
      },
      table);
  for (int n = 0; n < rows; ++n) {
    std::string values;
    bool has_mark = false;
    const std::string mark = mark_of(table, n);
    for (const Column& column : columns) {
      std::string value = "NULL";
      if (column.type == "TEXT") {
        // 9,000 characters do not fit in two pages of 4,096 bytes, so such a row continues on
        // overflow pages and can be hit in the middle.
        const bool is_long = kLongColumns.contains(column.name) && random() % 20 == 0;
        std::string text = column.name + " " + mark;
        for (size_t length = is_long ? 9'000 : random() % 60; text.size() < length;) text += mark;
        // The fixed texts here and below replace the mark, so these columns cannot tell which row
        // they belong to; another column has to.
        if (column.name == "state") text = "done";
        if (column.name == "status" && table == "clio_upload_queue") text = "done";
        if (column.name == "tombstone") text = "0";
        value = "'" + text + "'";
      } else if (column.name == "id") {
        value = std::to_string(n + 1);
      } else if (column.name != "tombstone" && column.name != "lacks_words") {
        value = std::to_string(random() % 100'000);
      } else {
        value = "0";
      }
      // NULL is allowed only once an earlier column holds the mark. Otherwise a row could end up
      // without one, and read_all could not tell it from others.
      if (!column.is_needed && has_mark && random() % 5 == 0) value = "NULL";
      has_mark |= value.find(mark) != value.npos;
      values += (values.empty() ? "" : ", ") + value;
    }
    db.batch(fmt::format("INSERT INTO {} VALUES ({})", table, values));
  }
}

// Turns each row into one text of all its quoted columns and files it under the first mark in that
// text. Two states of a database can then be compared with ==, and a single changed column shows
// as a changed row.
Tables read_all(const Connection& db) {
  Tables all;
  for (const std::string& table : tables_with_marks(db)) {
    // Builds the pieces of the SELECT below: columns id and name become quote("id") || ',' ||
    // quote("name"). quote() writes NULL as a word, so an empty column does not turn the whole
    // joined text into NULL.
    const auto columns = db.all(
        "SELECT 'quote(\"' || name || '\")' FROM pragma_table_info(?)",
        [](const Row& row) { return row.text(0); }, table);
    Rows& rows = all[table];
    db.each(fmt::format("SELECT {} FROM {}", fmt::join(columns, " || ',' || "), table), [&](const Row& row) {
      const std::string text = row.text(0);
      // Goes from the first # back to the space before it, then on to the period. 'name
      // rules#7.rules#7.' gives the key rules#7. and the key may name another table than the one
      // being read.
      const size_t begin = text.rfind(' ', text.find('#')) + 1;  // A start makes some rows out of others.
      rows[text.substr(begin, text.find('.', begin) + 1 - begin)] = text;
    });
  }
  return all;
}

std::shared_ptr<Database> open_as_the_program_does(const std::filesystem::path& file) {
  return open_or_rescue(file, [&](const std::optional<std::string>& key) {
    // The whole file is read only when damage has been noted. If look_through throws,
    // forget_damage is not reached and the note stays for the next attempt.
    if (is_damage_noted(file)) {
      look_through(Database::open_bare(file, key));
      forget_damage(file);
    }
    return Database::open(file, key);
  });
}

// Builds one filled database per suite and keeps its bytes in memory. Each test writes them into a
// sandbox of its own, damages them there, and compares what opening brings back with before_.
class Rescue : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    const Sandbox sandbox;
    std::mt19937 random(1);
    {
      const auto database = Database::open(sandbox / "quorva.db", std::nullopt);
      const Connection db(database);
      db.batch("PRAGMA foreign_keys = OFF");
      db.transaction([&] {
        for (const std::string& table : tables_with_marks(db)) {
          // From an empty table, over one that may fit on a single page, to one that needs many,
          // so that damage meets trees of different depth.
          const int sizes[] = {0, 3, 60, 900};
          fill(db, table, sizes[random() % 4], random);
        }
        // These get fixed sizes whatever was drawn above. They are emptied first because fill
        // counts from 0 again and would repeat the same keys.
        for (const char* table : {"rules", "file_operations", "sort_sessions", "settings", "entities"}) {
          db.run(fmt::format("DELETE FROM {}", table));
          fill(db, table, table == std::string_view("settings") ? 30 : 1'200, random);
        }
        // FTS5 reads its index anew from the content table, so that the index matches the rows
        // just written in bulk.
        db.run("INSERT INTO entities_fts (entities_fts) VALUES ('rebuild')");
      });
      db.run("DELETE FROM chat_messages WHERE rowid % 3 = 0");  // Leaves free pages.
      db.run("DELETE FROM sync_events");
    }
    const auto database = open_as_the_program_does(sandbox / "quorva.db");  // What a start changes.
    // Taken after the second opening, so that changes which a start makes to the rows do not later
    // count as loss or as new rows.
    before_ = new Tables(read_all(database));
    // Moves everything from the log into the main file. Without this the bytes read below could
    // lack the newest pages.
    Connection(database).batch("PRAGMA wal_checkpoint (TRUNCATE)");
    first_page_ = new std::string(sandbox.read("quorva.db.first-page"));
    bytes_ = new std::string(sandbox.read("quorva.db"));
  }

  size_t pages() const { return bytes_->size() / kPageSize; }
  // Pages count from 1, as in SQLite: page 3 is the bytes from 8,192 up to 12,287.
  std::string_view page(size_t number) const {
    return std::string_view(*bytes_).substr((number - 1) * kPageSize, kPageSize);
  }

  // Overwrites pages with zeros, one letter or chance.
  void damage_and_look(const std::vector<size_t>& numbers, int kind) {
    const Sandbox sandbox;
    std::string damaged = *bytes_;
    // Seeded with the first page number, so the same pages get the same random bytes in a repeated
    // run. The list must therefore hold at least one page.
    std::mt19937 random(static_cast<unsigned>(numbers.front()));
    std::string gone;
    for (const size_t number : numbers) {
      // Taken from the undamaged bytes, so it is still right if a page is drawn twice.
      gone += page(number);
      for (size_t i = (number - 1) * kPageSize; i < number * kPageSize; ++i)
        damaged[i] = static_cast<char>(kind == 0 ? 0 : kind == 1 ? 'x' : random());
    }
    const auto file = sandbox.write("quorva.db", damaged);
    sandbox.write("quorva.db.first-page", *first_page_);
    // Without the note, open_as_the_program_does would skip look_through and might open the file
    // without touching the bad page.
    note_damage(file.c_str());  // Somebody has met it.
    SCOPED_TRACE(fmt::format("pages {}", fmt::join(numbers, ", ")));
    open_and_look(file, *before_, gone);
  }

  // Says what was lost but isn't in the bytes that are gone.
  static void open_and_look(const std::filesystem::path& file, const Tables& before, std::string_view gone) {
    const auto database = open_as_the_program_does(file);
    const Tables after = read_all(database);
    std::set<std::string> lacking;
    for (const auto& [table, rows] : before) {
      const auto left = after.find(table);
      for (const auto& [mark, row] : rows) {
        const bool is_there = left != after.end() && left->second.contains(mark);
        // Entered before the check of the lost bytes: a loss that is excused must still be told to
        // the user.
        if (!is_there) lacking.insert(table);
        // A row whose mark stood on the overwritten bytes may be missing or changed. All others
        // must be there, letter for letter.
        if (gone.find(mark) != gone.npos) continue;
        EXPECT_TRUE(is_there) << mark << " did not stand there";
        EXPECT_TRUE(!is_there || left->second.at(mark) == row) << mark << " was changed";
      }
      if (left == after.end()) continue;
      // Catches rows that come back from old bytes, such as deleted rows on free pages.
      for (const auto& [mark, row] : left->second) EXPECT_TRUE(rows.contains(mark)) << mark << " is new";
    }
    std::set<std::string> told;
    for (const auto& [table, rows] : before) {
      if (!take_lost_rows(database, table).empty()) told.insert(table);
    }
    // Put on both sides, this table drops out of the comparison whatever happens to it.
    lacking.insert("entity_mentions");  // A start brings some of them back.
    told.insert("entity_mentions");
    if (told.contains("entity_words")) lacking.insert("entity_words");  // Told though all are there: no harm.
    // Compares in both directions: a table that lacks rows without a word fails, and so does a
    // report for a table that lacks none.
    EXPECT_EQ(told, lacking);
    EXPECT_NO_THROW(look_through(database));
  }

  // Set by SetUpTestSuite, which runs again for each suite derived from this class, and only read
  // by the tests.
  static inline const Tables* before_ = nullptr;
  static inline const std::string* bytes_ = nullptr;
  static inline const std::string* first_page_ = nullptr;  // The copy that lies beside it.
};

TEST_F(Rescue, OnePageCostsAtMostWhatStoodOnIt) {
  const int first = number_of("SEED", 1);
  for (int seed = first; seed < first + number_of("RUNS", 25); ++seed) {
    std::mt19937 random(static_cast<unsigned>(seed));
    std::vector<size_t> numbers(number_of("PAGES", 1));
    // Several pages may turn out to be the same one, which only makes the damage smaller.
    for (size_t& number : numbers) number = 1 + random() % pages();
    SCOPED_TRACE(fmt::format("SEED={}", seed));
    damage_and_look(numbers, static_cast<int>(random() % 3));
  }
}

// In four parts, which run side by side.
class RescueOfFirstPages : public Rescue, public testing::WithParamInterface<size_t> {};
INSTANTIATE_TEST_SUITE_P(Part, RescueOfFirstPages, testing::Range<size_t>(0, 4));

TEST_P(RescueOfFirstPages, EachTableAndIndexCostsNothingElse) {
  const Sandbox sandbox;
  const auto file = sandbox.write("quorva.db", *bytes_);
  // One entry for each table and index with a page of its own, and one for page 1, where the
  // schema begins and which has no row in sqlite_schema.
  const auto entries = Connection(Database::open_bare(file))
                           .all(
                               "SELECT name, rootpage FROM sqlite_schema WHERE rootpage > 1"
                               " UNION SELECT 'sqlite_schema', 1",
                               [](const Row& row) { return std::pair(row.text(0), row.integer(1)); });
  // Each part takes every fourth entry from its own start: of ten entries, part 1 takes 1, 5 and
  // 9. Together the four parts cover the list once.
  for (size_t i = GetParam(); i < entries.size(); i += 4) {
    SCOPED_TRACE(entries[i].first);
    // The root of a large table with rowids holds only references to other pages, so no mark is
    // among the lost bytes and each of its rows has to come back.
    damage_and_look({static_cast<size_t>(entries[i].second)}, 1);
  }
}

TEST_F(Rescue, WhatIsEncryptedStaysSo) {
  const Sandbox whole;
  const auto file = whole.write("quorva.db", *bytes_);
  migrate_to_encrypted(file, derive_machine_key());
  // The test itself puts no first-page copy into this sandbox; the one read below comes from the
  // migration or from this opening.
  open_as_the_program_does(file);
  const std::string bytes = whole.read("quorva.db");
  const std::string first_page = whole.read("quorva.db.first-page");
  const int first = number_of("SEED", 1);
  for (int seed = first; seed < first + number_of("RUNS", 8); ++seed) {
    SCOPED_TRACE(fmt::format("SEED={}", seed));
    std::mt19937 random(static_cast<unsigned>(seed));
    const Sandbox sandbox;
    std::string damaged = bytes;
    // Here pages count from 0. Seed 1 takes the first page, so a run with the default seeds
    // includes it.
    const size_t page = seed == 1 ? 0 : random() % (bytes.size() / kPageSize);
    damaged.replace(page * kPageSize, kPageSize, kPageSize, 'x');
    sandbox.write("quorva.db", damaged);
    sandbox.write("quorva.db.first-page", first_page);
    note_damage((sandbox / "quorva.db").c_str());
    const Tables after = read_all(open_as_the_program_does(sandbox / "quorva.db"));
    // Marks cannot be looked up in encrypted bytes, so this test counts rows instead of excusing
    // single ones as open_and_look does.
    std::set<std::string> lacking;
    size_t lost = 0;
    for (const auto& [table, rows] : *before_) {
      const size_t left = after.contains(table) ? after.at(table).size() : 0;
      if (left < rows.size()) lacking.insert(table);
      // The sizes are unsigned; without the minimum, a table that has gained rows would wrap
      // around to a huge loss.
      lost += rows.size() - std::min(rows.size(), left);
    }
    // A page belongs to one table or index, so at most one table may lack rows.
    EXPECT_LE(lacking.size(), 1u);
    EXPECT_LE(lost, 150u);  // As many as a page can hold.
    // Goes through all files beside the database as well, since a rescue could leave a plain copy
    // there. One readable mark is enough to fail.
    for (const auto& entry : std::filesystem::directory_iterator(sandbox.path()))
      EXPECT_EQ(sandbox.read(entry.path().filename().native()).find("rules#1."), std::string::npos)
          << entry.path();
  }
}

TEST_F(Rescue, OneDamagedPageDoesNotCloseTheRestOfAnEncryptedFile) {
  const Sandbox sandbox;
  const auto file = sandbox.write("quorva.db", *bytes_);
  const std::string key = derive_machine_key();
  migrate_to_encrypted(file, key);
  const auto root = Connection(Database::open_bare(file, key))
                        .first("SELECT rootpage FROM sqlite_schema WHERE name = 'rules'",
                               [](const Row& row) { return row.integer(0); });
  std::string damaged = sandbox.read("quorva.db");
  // rootpage counts from 1, the offset in the file from 0.
  damaged.replace((root.value() - 1) * kPageSize, kPageSize, kPageSize, 'x');
  sandbox.write("quorva.db", damaged);
  // Opened bare, so that nothing looks for damage or repairs it before the queries below meet it.
  const auto database = Database::open_bare(file, key);
  // The second round shows that the failed read has not spoiled the shared database: the other
  // table still answers, and the bad page still fails.
  for (int time = 0; time < 2; ++time) {
    EXPECT_THROW(Connection(database).exists("SELECT name FROM rules WHERE name = 'a'"), DatabaseError);
    EXPECT_TRUE(Connection(database).exists("SELECT 1 FROM settings"));
  }
  // Nobody calls note_damage in this test, so the note has to come from the failed reads.
  EXPECT_TRUE(is_damage_noted(file));
}

TEST_F(Rescue, WithoutRoomOnTheDiskAllStaysAndTheNextStartTriesAgain) {
  const Sandbox sandbox;
  std::string damaged = *bytes_;
  damaged.replace(5 * kPageSize, kPageSize, kPageSize, 'x');
  const auto file = sandbox.write("quorva.db", damaged);
  note_damage(file.c_str());
  // By default this signal ends the process when a file grows past the limit. Ignored, it lets the
  // write fail with an error that the code under test can handle.
  signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  // The limit holds for the size of a single file, so these three stop a copy near its beginning,
  // in the middle and shortly before its end.
  for (const size_t room : {damaged.size() / 20, damaged.size() / 2, damaged.size() * 9 / 10}) {
    // Only the soft limit is lowered. The hard one stays, so that the old value can be set again
    // without special rights.
    const rlimit little{room, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    EXPECT_THROW(open_as_the_program_does(file), Error);
    // Lifted before the checks, so that nothing but the opening runs under the limit.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(sandbox.read("quorva.db"), damaged);
    for (const char* left : {".rescued", ".successor", ".damaged-1"})
      EXPECT_FALSE(std::filesystem::exists(file.string() + left)) << left;
  }
  // With room again the same file must open, and this page may not cost a single rule.
  EXPECT_EQ(read_all(open_as_the_program_does(file)).at("rules").size(), before_->at("rules").size());
}

TEST_F(Rescue, WithoutRoomForACopyWithTheFirstPageNoneIsLeft) {
  const Sandbox sandbox;
  std::string damaged = *bytes_;
  damaged.replace(0, kPageSize, kPageSize, 'x');
  const auto file = sandbox.write("quorva.db", damaged);
  // With page 1 overwritten the header of the file is gone, so this copy is the place where it can
  // still be found.
  sandbox.write("quorva.db.first-page", *first_page_);
  note_damage(file.c_str());
  signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  for (const size_t room : {damaged.size() / 20, damaged.size() / 2, damaged.size() * 9 / 10}) {
    const rlimit little{room, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
    EXPECT_THROW(open_as_the_program_does(file), Error);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(sandbox.read("quorva.db"), damaged);
    // Also looks for .copy, a name the test with a page further back does not check.
    for (const char* left : {".rescued", ".successor", ".damaged-1", ".copy"})
      EXPECT_FALSE(std::filesystem::exists(file.string() + left)) << left;
  }
  EXPECT_EQ(read_all(open_as_the_program_does(file)).at("rules").size(), before_->at("rules").size());
}

// The service's database, which is looked through at each start: a small one with 500 accounts.
class RescueOfAccounts : public testing::Test {
 protected:
  // Reads the whole file at each start, without asking for a note as open_as_the_program_does
  // does. The calls of DiskTrouble::next add moments between the steps at which a test can let
  // something happen.
  static std::shared_ptr<Database> start(const std::filesystem::path& file) {
    auto database = open_or_rescue(file, [&](const DatabaseKey& key) {
      DiskTrouble::next();
      auto opened = Database::open_bare(file, key);
      look_through(opened);
      DiskTrouble::next();
      return opened;
    });
    // UNIQUE brings an index, so each address stands both in the table and in the index, on
    // different pages.
    Connection(database).batch("CREATE TABLE IF NOT EXISTS accounts (id INTEGER PRIMARY KEY, email UNIQUE)");
    DiskTrouble::next();
    keep_for_rescue(*database);
    return database;
  }

  // Numbers run from first up to but not including end, so 0, 500 and then 500, 800 join without a
  // gap or a repeat.
  static void add_accounts(const Connection& db, int first, int end) {
    for (int n = first; n < end; ++n)
      db.run("INSERT INTO accounts (email) VALUES (?)", mark_of("accounts", n));
  }

  // The page goes bad; what stood there is kept for the test.
  static void damage(const Sandbox& sandbox, size_t page, char letter) {
    const auto place = static_cast<std::streamoff>((page - 1) * kPageSize);
    std::string gone(kPageSize, '\0');
    std::fstream file(sandbox / "service.db", std::ios::in | std::ios::out | std::ios::binary);
    // Reading and writing share one position in an fstream, so the place has to be sought again
    // before the write.
    file.seekg(place).read(gone.data(), kPageSize);
    file.seekp(place) << std::string(kPageSize, letter);
    // Goes into a file because damage may be called from within a start, far from the code that
    // later needs the lost bytes.
    std::ofstream(sandbox / "gone", std::ios::binary) << gone;
  }
};

TEST_F(RescueOfAccounts, APageMayGoBadAtAnyMomentOfAStartAndTheNextOneMayBeKilled) {
  const Sandbox whole;
  add_accounts(start(whole / "service.db"), 0, 500);
  const std::string bytes = whole.read("service.db");
  const std::string first_page = whole.read("service.db.first-page");
  const int first = number_of("SEED", 1);
  for (int seed = first; seed < first + number_of("RUNS", 12); ++seed) {
    SCOPED_TRACE(fmt::format("SEED={}", seed));
    std::mt19937 random(static_cast<unsigned>(seed));
    const Sandbox sandbox;
    const auto file = sandbox.write("service.db", bytes);
    sandbox.write("service.db.first-page", first_page);
    int accounts = 500;
    if (random() % 2) {  // The newest are only in the log.
      accounts = 800;
      dies_at(0, {}, [&] {
        const auto database = start(file);
        add_accounts(database, 500, accounts);
        // Leaves without running destructors, so the database is not closed and the 300 new
        // accounts are not moved out of the log.
        _exit(0);
      });
    }
    // Half of the rounds take page 1, and the others draw from all pages of the file with 500
    // accounts.
    const size_t page = random() % 2 ? 1 : 1 + random() % (bytes.size() / kPageSize);
    const char letter = random() % 2 ? '\0' : 'x';
    {
      DiskTrouble goes_bad(static_cast<int>(1 + random() % 16), [&] { damage(sandbox, page, letter); });
      start(file);
      // A start may have fewer moments than the number drawn. The page then goes bad after it, so
      // that each round has its damage.
      if (!goes_bad.came()) damage(sandbox, page, letter);
    }
    // None, one or two more starts, each to be killed at a moment from 1 to 100, so a rescue may
    // be cut off and taken up again.
    for (int kills = static_cast<int>(random() % 3); kills > 0; --kills)
      dies_at(static_cast<int>(1 + random() % 100), {}, [&] { start(file); });
    const Connection db(start(file));
    const std::string gone = sandbox.read("gone");
    for (int n = 0; n < accounts; ++n) {
      const std::string mark = mark_of("accounts", n);
      // An account may be missing only if its mark stood on the page that went bad; the
      // interrupted starts excuse nothing.
      EXPECT_TRUE(db.exists("SELECT 1 FROM accounts WHERE email = ?", mark) || gone.find(mark) != gone.npos)
          << mark;
    }
  }
}

// What a program leaves that is killed: its newest rows are only in the log (-wal).
class RescueOfLog : public Rescue {
 protected:
  void SetUp() override {
    const Sandbox sandbox;
    const auto database = Database::open(sandbox.write("quorva.db", *bytes_), std::nullopt);
    const Connection db(database);
    // Empties the log first, so that it holds only what the rounds below write.
    db.batch("PRAGMA foreign_keys = OFF; PRAGMA wal_checkpoint (TRUNCATE)");
    std::mt19937 random(1);
    for (int round = 0; round < 12; ++round) {
      db.transaction([&] {
        for (const char* table : {"rules", "file_operations", "sort_sessions", "chat_messages"}) {
          const bool is_refilled = random() % 3 == 0;
          // The flag is printed as true or false: with true all rows go, with false only those
          // whose rowid leaves 1 when divided by 7.
          db.run(fmt::format("DELETE FROM {} WHERE {} OR rowid % 7 = 1", table, is_refilled));
          // Marks start at 0 again, so one mark can stand for different texts in different states.
          // This is how an old state is told from a new one.
          if (is_refilled) fill(db, table, static_cast<int>(random() % 400), random);
        }
      });
      // One state for each transaction, in order; the tests rely on this to see how far back a
      // file has fallen.
      states_.push_back(read_all(db));
    }
    // Copied while the database is still open, since closing it would move the log into the main
    // file.
    keep(sandbox, left_);
    // Copies the pages into the main file but leaves the log in place, so the second set has the
    // rows in both.
    db.batch("PRAGMA wal_checkpoint (PASSIVE)");
    keep(sandbox, left_after_checkpoint_);
  }

  using Files = std::map<std::string, std::string>;
  static void keep(const Sandbox& sandbox, Files& files) {
    for (const char* part : {"quorva.db", "quorva.db-wal", "quorva.db-shm"}) files[part] = sandbox.read(part);
  }

  // Overwrites 4 KB of the log, as a bad place on the disk does, and answers what stood there.
  static std::string damage(Files& files, unsigned seed) {
    // A log begins with a 32-byte header, and each frame is a 24-byte header followed by one page.
    constexpr size_t kFrame = 24 + kPageSize;
    std::mt19937 random(seed);
    std::string& log = files["quorva.db-wal"];
    const size_t begin = random() % (log.size() / kPageSize) * kPageSize;
    // The place is aligned to 4,096 bytes but the frames are not, so it can touch two. With begin
    // at 4,096, first is 4,064 / 4,120 = 0 and last is 8,159 / 4,120 = 1.
    const size_t first = begin < 32 ? 0 : (begin - 32) / kFrame;
    const size_t last = (begin + kPageSize - 1 - 32) / kFrame;
    // Whole frames, not only the overwritten bytes: a frame with a wrong checksum is lost as a
    // whole.
    const std::string gone = log.substr(32 + first * kFrame, (last - first + 1) * kFrame);
    const bool is_empty = random() % 2 == 0;
    for (size_t i = begin; i < begin + kPageSize; ++i) log[i] = static_cast<char>(is_empty ? 0 : random());
    return gone;
  }

  static std::filesystem::path write(const Sandbox& sandbox, const Files& files) {
    for (const auto& [name, bytes] : files) sandbox.write(name, bytes);
    return sandbox / "quorva.db";
  }

  std::vector<Tables> states_;  // After each transaction.
  Files left_;
  Files left_after_checkpoint_;
};

TEST_F(RescueOfLog, ABadPlaceCostsAtMostWhatStoodOnIt) {
  const int first = number_of("SEED", 1);
  for (int seed = first; seed < first + number_of("RUNS", 12); ++seed) {
    SCOPED_TRACE(fmt::format("SEED={}", seed));
    Files files = left_;
    const std::string gone = damage(files, seed);
    const Sandbox sandbox;
    // No damage is noted here, so the opening itself has to find the bad place in the log.
    open_and_look(write(sandbox, files), states_.back(), gone);

    Files copied = left_after_checkpoint_;
    damage(copied, seed);
    const Sandbox other;
    // The main file already has all pages of this log, so the empty text excuses no row.
    open_and_look(write(other, copied), states_.back(), "");
  }
}

TEST_F(RescueOfLog, AfterAPowerCutItEndsThereBetweenTwoTransactionsAndThisIsTold) {
  const int first = number_of("SEED", 1);
  for (int seed = first; seed < first + number_of("RUNS", 6); ++seed) {
    SCOPED_TRACE(fmt::format("SEED={}", seed));
    Files files = left_;
    damage(files, seed);
    const Sandbox sandbox;
    const auto file = write(sandbox, files);
    using namespace std::chrono_literals;
    // After a power cut the index may be there, and newer than what has reached the disk of the log.
    if (seed % 2 == 0)
      std::filesystem::remove(file.string() + "-shm");
    else
      std::filesystem::last_write_time(file.string() + "-shm",
                                       std::filesystem::file_time_type::clock::now() - 10'000h);
    const auto database = open_as_the_program_does(file);
    const Tables after = read_all(database);
    // Whole states are compared, so a mixture of two transactions matches none of them.
    const auto state = std::ranges::find(states_, after);
    EXPECT_TRUE(state != states_.end() || after == *before_);
    const bool is_told = !take_lost_rows(database, "rules").empty();
    // Of the 12 states, the last gives 1 and the one before it 2, and both may pass without a
    // report. The third from the end gives 3 and has to be told.
    EXPECT_TRUE(is_told || states_.end() - state <= 2);
  }
}

}  // namespace
}  // namespace quorva
