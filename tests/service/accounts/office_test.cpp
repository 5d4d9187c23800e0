/*
 * Checks what a start of the service does when its database cannot be read, is damaged or was only
 * half replaced. Each Office that is constructed stands for one start; the tests prepare the
 * folder by copying files, overwriting 4096-byte pages or renaming. Without Sharing, an Office
 * recovers what it can and keeps the damaged file aside. With Sharing, it either has all its rows
 * or throws ProgramError.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "service/accounts/office.h"
#include "tests/sandbox.h"

namespace {

// A test sets this to n to make the nth read fail. If it is still above 0 afterwards, fewer than n
// reads took place.
int reads_until_failure = 0;  // Of databases. At 0 none fails.

}  // namespace

// The dynamic linker finds this definition before the one in the C library, so the database's
// reads pass through here. RTLD_NEXT looks up the real function behind it.
extern "C" ssize_t pread64(int file, void* bytes, size_t count, off64_t place) {
  static const auto real = reinterpret_cast<decltype(&pread64)>(dlsym(RTLD_NEXT, "pread64"));
  if (reads_until_failure > 0) {
    std::error_code unknown;
    // A read gets only a descriptor, and the link under /proc/self/fd tells its path. The
    // error_code overload keeps an exception from leaving this C function.
    const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), unknown);
    // The prefix also covers the log "service.db-wal". Other files do not count, and once the
    // counter is at 0, later reads succeed again.
    if (path.filename().native().starts_with("service.db") && --reads_until_failure == 0) {
      errno = EIO;
      return -1;
    }
  }
  return real(file, bytes, count, place);
}

namespace quorva::service {
namespace {

TEST(OfficeTest, NoSingleFailedReadCostsTheAccounts) {
  const Sandbox killed;  // As a service leaves it that the system has killed: the newest rows are in the log.
  const Sandbox running;
  Office before(running.path());
  before.accounts.create("anna@example.org", "correct horse", "", "");
  for (int i = 0; i < 50; ++i) {  // As many as it has: their definitions take several pages.
    Connection(before.database).run("CREATE TABLE other_" + std::to_string(i) + " (id TEXT PRIMARY KEY)");
  }
  // The copy is made while "before" is still open, because SQLite moves the log into the database
  // and deletes it when the last connection closes.
  for (const char* file : {"service.db", "service.db-wal"})
    std::filesystem::copy_file(running / file, killed / file);

  bool was_last = false;
  // Early reads are tried one by one, later ones with growing gaps: 1 to 8, then 10, 12, 14, 16,
  // 19. The loop ends at the first step that no read reached.
  for (int step = 1; !was_last; step += 1 + step / 8) {
    const Sandbox folder;
    for (const char* file : {"service.db", "service.db-wal"})
      std::filesystem::copy_file(killed / file, folder / file);
    reads_until_failure = step;
    try {
      const Office office(folder.path());
    } catch (const Error&) {
      // Quorva starts the service again.
    }
    was_last = reads_until_failure > 0;
    // Without this reset, a failure still pending would hit the checks below.
    reads_until_failure = 0;
    EXPECT_TRUE(Office(folder.path()).accounts.find_email("anna@example.org")) << "after read " << step;
    // A failed read is no damage, so the file may not have been set aside.
    EXPECT_FALSE(std::filesystem::exists(folder / "service.db.damaged-1")) << "after read " << step;
    EXPECT_FALSE(was_last && step < 20) << "hardly a read was seen";
  }
}

TEST(OfficeTest, DamagedAccountsAreKeptAsideAndNewOnesCanBeMade) {
  const Sandbox folder;
  const std::string damaged(5000, 'x');
  folder.write("service.db", damaged);
  folder.write("service.db-wal", damaged);
  // The first start makes the account and the second has to find it, so the new database must
  // last.
  for (int start = 0; start < 2; ++start) {
    Office office(folder.path());
    if (start == 0) office.accounts.create("anna@example.org", "correct horse", "", "");
    EXPECT_TRUE(office.accounts.find_email("anna@example.org"));
  }
  EXPECT_EQ(folder.read("service.db.unreadable-1"), damaged);
  EXPECT_EQ(folder.read("service.db.unreadable-1-wal"), damaged);
}

TEST(OfficeTest, DamageElsewhereCostsNobodyTheirAccount) {
  const Sandbox folder;
  std::string token;
  int64_t damaged_page = 0;
  {
    Office office(folder.path());
    const Account anna = office.accounts.create("anna@example.org", "correct horse", "", "");
    token = office.sign_ins.start(anna).access_token;
    const Connection db(office.database);
    db.run("CREATE TABLE events (id TEXT PRIMARY KEY)");
    db.run("INSERT INTO events (id) VALUES ('a')");
    // SQLite counts pages from 1, so page n starts at byte (n - 1) * 4096.
    damaged_page = *db.first("SELECT rootpage FROM sqlite_schema WHERE name = 'events'",
                             [](const Row& row) { return row.integer(0); });
  }
  // The Office and its connection are closed by now, so the log has been written into service.db
  // and this one file holds everything.
  std::string bytes = folder.read("service.db");
  bytes.replace((damaged_page - 1) * 4096, 4096, 4096, 'x');
  folder.write("service.db", bytes);
  // The second start must find the repaired file sound; a further repair would leave a
  // "damaged-2".
  for (int start = 0; start < 2; ++start) {
    const Office office(folder.path());
    EXPECT_EQ(office.sign_ins.account_of(token).email, "anna@example.org");
    EXPECT_NO_THROW(Connection(office.database).batch("CREATE TABLE IF NOT EXISTS events (id TEXT)"));
    EXPECT_FALSE(Connection(office.database).exists("SELECT 1 FROM events"));
  }
  EXPECT_EQ(folder.read("service.db.damaged-1"), bytes);
  EXPECT_FALSE(std::filesystem::exists(folder / "service.db.damaged-2"));
}

TEST(OfficeTest, NoPageCostsAnAccountThatDidNotStandOnIt) {
  const Sandbox whole;
  {
    Office office(whole.path());
    office.accounts.create("anna@example.org", "correct horse", "", "");
    const Connection db(office.database);
    // Copies the one account 2000 times, with addresses from anna1 to anna2000, so that the table
    // takes many pages.
    db.run(R"sql(
      WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
      INSERT INTO accounts SELECT id || i, 'anna' || i || '@example.org', password, '', '', created_at
      FROM accounts, n)sql");
  }
  { const Office later(whole.path()); }  // Its tables are all known now.
  const std::string bytes = whole.read("service.db");
  // Tries each of the first pages, then leaves growing gaps to save time: after page 12 comes 14.
  for (size_t page = 0; page < bytes.size() / 4096; page += 1 + page / 12) {
    const Sandbox folder;
    std::string damaged = bytes;
    // Keeps the page's old bytes. An account may be missing only if its address stood among them.
    const std::string lost = damaged.substr(page * 4096, 4096);
    damaged.replace(page * 4096, 4096, 4096, 'x');
    folder.write("service.db", damaged);
    folder.write("service.db.first-page", whole.read("service.db.first-page"));
    const Office office(folder.path());
    for (int n = 1; n <= 2'000; n += 7) {
      const std::string email = "anna" + std::to_string(n) + "@example.org";
      if (lost.find(email) == std::string::npos)
        ASSERT_TRUE(office.accounts.find_email(email)) << email << " after page " << page + 1;
    }
  }
}

// Else anybody could take the address of a lost one.
TEST(OfficeTest, ASharedServiceStartsWithAllAccountsOrLeavesTheFileAsItIs) {
  const Sharing sharing{"https://example.org"};
  const Sandbox whole;
  // Each call adds one account and 100 copies of it, so two calls make the 202 that are expected
  // below.
  const auto add_accounts = [&](const std::string& name) {
    Office office(whole.path(), sharing);
    office.accounts.create(name + "@example.org", "correct horse", "", "");
    Connection(office.database)
        .run(R"sql(
      WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100)
      INSERT INTO accounts SELECT id || i, i || email, password, '', '', created_at
      FROM accounts, n WHERE email = ?)sql",
             name + "@example.org");
  };
  const auto count = [](const Office& office) {
    // NOT INDEXED makes SQLite count the rows of the table itself, so an intact index cannot hide
    // rows that are lost.
    return Connection(office.database).first("SELECT count(*) FROM accounts NOT INDEXED", [](const Row& row) {
      return row.integer(0);
    });
  };
  add_accounts("anna");
  // Taken between the two calls, so its pages are well formed but know nothing of bob's accounts.
  const std::string earlier = whole.read("service.db");
  add_accounts("bob");
  const std::string bytes = whole.read("service.db");

  int starts = 0;
  int stops = 0;
  for (const bool is_earlier : {false, true}) {  // A page that never reached the disk reads well.
    for (size_t place = 0; place < (is_earlier ? earlier : bytes).size(); place += 4096) {
      const Sandbox folder;
      std::string damaged = bytes;
      damaged.replace(place, 4096, is_earlier ? earlier.substr(place, 4096) : std::string(4096, 'x'));
      folder.write("service.db", damaged);
      folder.write("service.db.first-page", whole.read("service.db.first-page"));
      for (int start = 0; start < 2; ++start) {
        try {
          const Office office(folder.path(), sharing);
          ASSERT_EQ(count(office), 202) << "page " << place / 4096 + 1 << (is_earlier ? ", earlier" : "");
          ++starts;
        } catch (const ProgramError&) {
          // A start that refuses must leave the file byte for byte as it was, and the second start
          // must be able to refuse in the same way.
          ASSERT_EQ(folder.read("service.db"), damaged) << "page " << place / 4096 + 1;
          ++stops;
        }
      }
    }
  }
  EXPECT_GT(starts, 2 * stops);  // Most pages hold no account.
  // Guards against a loop in which no page mattered.
  EXPECT_GT(stops, 0);
}

TEST(OfficeTest, ASharedServiceNeverGoesOnWithoutSomeOfItsRows) {
  const Sharing sharing{"https://example.org"};
  const Sandbox whole;
  // The rows are in a table other than accounts, so the rule is checked for the rest of the data
  // too. The temporary Office closes at the end of this statement, before the file is read.
  Connection(Office(whole.path(), sharing).database).batch(R"sql(
    CREATE TABLE moved (id TEXT PRIMARY KEY, old_place TEXT NOT NULL);
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000)
    INSERT INTO moved SELECT 'file' || i, 'where file ' || i || ' had been before it was moved' FROM n)sql");
  const std::string bytes = whole.read("service.db");
  int stops = 0;
  // Starts at the second page and so leaves the first one whole.
  for (size_t place = 4096; place < bytes.size(); place += 4096) {
    const Sandbox folder;
    std::string damaged = bytes;
    damaged.replace(place, 4096, std::string(4096, 'x'));
    folder.write("service.db", damaged);
    folder.write("service.db.first-page", whole.read("service.db.first-page"));
    try {
      const Office office(folder.path(), sharing);
      EXPECT_EQ(
          Connection(office.database)
              .first("SELECT count(*) FROM moved NOT INDEXED", [](const Row& row) { return row.integer(0); }),
          1000)
          << place;
    } catch (const ProgramError&) {
      ++stops;
    }
  }
  EXPECT_GT(stops, 0);
}

TEST(OfficeTest, AStartThatWasKilledWhileItReplacedADamagedFileIsFinished) {
  // Covers both moments of the replacement: the damaged file is still in place beside its
  // successor, or it is already gone and only the successor is there.
  for (const bool is_aside : {false, true}) {
    const Sandbox folder;
    Office(folder.path()).accounts.create("anna@example.org", "correct horse", "", "");
    std::filesystem::rename(folder / "service.db", folder / "service.db.successor");
    if (!is_aside) folder.write("service.db", "damaged");
    for (int start = 0; start < 2; ++start)
      EXPECT_TRUE(Office(folder.path()).accounts.find_email("anna@example.org"));
    // Only a damaged file that was still in place can be set aside by the start.
    EXPECT_EQ(std::filesystem::exists(folder / "service.db.damaged-1"), !is_aside);
  }
}

}  // namespace
}  // namespace quorva::service
