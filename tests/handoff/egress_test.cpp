/*
 * Checks the log of documents sent elsewhere: record_egress writes to it, and
 * egress_digest_report, egress_resends and egress_totals_since read it back. Content hashes come
 * from file_index, which index fills directly. The fixture opens a database in a new sandbox for
 * each test, so a test may break its tables.
 */
#include "handoff/egress.h"

#include <gmock/gmock.h>

#include "db/egress_log.h"
#include "tests/sandbox.h"

namespace quorva::handoff {
namespace {

class Egress : public testing::Test {
 protected:
  void index(std::string_view path, std::string_view hash) {
    Connection(db).run(
        "INSERT INTO file_index (file_path, space_id, last_indexed_at, mtime_epoch, content_hash) VALUES (?, "
        "'', '', 0, ?)",
        path, hash);
  }
  std::string stored_name_of(const std::string& path) {
    record_egress(*db, {path, {}, {}, "picker"});
    // The newest row is read, so several calls in one test can share the log.
    return *Connection(db).first("SELECT filename FROM egress_log ORDER BY id DESC",
                                 [](const Row& row) { return row.text(0); });
  }

  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

TEST_F(Egress, TheReportListsDestinationsAndResendsAndNoNameForgesALine) {
  index("/in/cv.pdf", "same");
  // Sharing a hash with cv.pdf makes the send of this copy the one re-send. unread.pdf has no
  // index row, and its second send is not counted as one.
  index("/in/copy\nof cv.pdf", "same");
  record_egress(*db, {"/in/cv.pdf", "firefox", "jobs.example", "picker"});
  record_egress(*db, {"/in/unread.pdf", {}, "jobs.example", "picker"});
  record_egress(*db, {"/in/unread.pdf", {}, {}, "picker"});
  // The carriage return, line feed and U+0085 each become one space, so "mail" and "99" end up
  // four spaces apart and the destination stays on one line.
  record_egress(*db, {"/in/copy\nof cv.pdf", "mail\r\n  99\u0085bank", {}, "picker"});
  // The day of sending changes from run to run, so the expected one is taken from the log.
  const std::string day = egress_resends(db, "", 1).front().sent_at.substr(0, 10);

  EXPECT_EQ(egress_digest_report(*db, "2000", "this week"),
            "Quorva Egress Audit - this week\n"
            "4 documents sent, 3 distinct files, 1 re-sends\n"
            "\n"
            "By destination:\n"
            "     2  jobs.example\n"
            "     1  mail    99 bank\n"
            "     1  unknown\n"
            "\n"
            "Re-sends (a file already filed, sent again):\n"
            "  " +
                day + "  copy of cv.pdf -> mail    99 bank\n");
  EXPECT_EQ(egress_digest_report(*db, "9999", "later"),
            "Quorva Egress Audit - later\n"
            "0 documents sent, 0 distinct files, 0 re-sends\n"
            "\n"
            "No documents were sent through Quorva in this period.\n");
}

TEST_F(Egress, AFileNameEndsThePathOrIsAllOfIt) {
  // A path without "/" is kept whole, backslashes included, and so is one whose end gives no name,
  // such as "/in/..".
  const std::pair<const char*, const char*> cases[] = {
      {"/in/a\\b.pdf", "a\\b.pdf"},
      {"C:\\in\\b.pdf", "C:\\in\\b.pdf"},
      {"/in/deeds/./", "deeds"},
      {"/in/..", "/in/.."},
      {"/", "/"},
  };
  for (const auto& [path, name] : cases) EXPECT_EQ(stored_name_of(path), name);
}

TEST_F(Egress, ASendIsKeptWithoutTheIndexButNoReportIsMadeWithoutTheLog) {
  Connection(db).run("ALTER TABLE file_index RENAME TO broken_index");
  EXPECT_EQ(stored_name_of("/in/cv.pdf"), "cv.pdf");

  Connection(db).run("DROP TABLE egress_log");
  // This must return quietly although its table is gone, as a throw here would fail the test. The
  // two readers below must throw.
  record_egress(*db, {"/in/cv.pdf", {}, {}, "picker"});
  EXPECT_THROW(egress_digest_report(*db, "", "this week"), DatabaseError);
  EXPECT_THROW(egress_totals_since(db, ""), DatabaseError);
}

}  // namespace
}  // namespace quorva::handoff
