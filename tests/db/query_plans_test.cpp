// Every question about the ledger must find its rows through
// an index: an undo asks some of them for each file.
#include <gmock/gmock.h>
#include <sqlite3.h>

#include "db/ledger/file_tracing.h"
#include "db/ledger/renamed_folders.h"
#include "db/ledger/session_history.h"
#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

// Borrowed from the Database that opened it, so it may be used only while that object is alive.
sqlite3* newest_connection = nullptr;

// Has the form of an SQLite extension entry point, which SQLite calls for each connection opened
// while it is registered. Any other result than SQLITE_OK would make the opening fail.
int remember_connection(sqlite3* connection, char**, const struct sqlite3_api_routines*) {
  newest_connection = connection;
  return SQLITE_OK;
}

struct Step {
  std::string way;  // Such as "SEARCH o USING INDEX idx_file_ops_session (session_id=?)".
  std::string sql;
};

// How the engine goes about each statement that was asked on this connection.
std::vector<Step> plans(sqlite3* connection) {
  // The texts are gathered first because each EXPLAIN prepared below would itself join the list
  // being walked. The walk finds statements that are still prepared, so it relies on the
  // connection keeping them after use.
  std::vector<std::string> statements;
  for (sqlite3_stmt* each = nullptr; (each = sqlite3_next_stmt(connection, each));) {
    statements.push_back(sqlite3_sql(each));
  }
  std::vector<Step> steps;
  for (const std::string& sql : statements) {
    sqlite3_stmt* explain = nullptr;
    // The parameters stay unbound: the plan is asked for, and the statement itself isn't run.
    sqlite3_prepare_v2(connection, ("EXPLAIN QUERY PLAN " + sql).c_str(), -1, &explain, nullptr);
    while (sqlite3_step(explain) == SQLITE_ROW) {
      // Column 3 of the plan holds its readable description.
      steps.push_back({reinterpret_cast<const char*>(sqlite3_column_text(explain, 3)), sql});
    }
    sqlite3_finalize(explain);
  }
  return steps;
}

TEST(QueryPlans, LedgerQuestionsUseAnIndex) {
  Sandbox sandbox;
  // The file is set up before the hook is registered, so that work isn't done on the watched
  // connection.
  Database::open(sandbox / "quorva.db", {});
  sqlite3_auto_extension(reinterpret_cast<void (*)()>(remember_connection));
  auto db = Database::open(sandbox / "quorva.db", {});
  // The registration holds for the whole process; left in place, a later opening would replace the
  // remembered connection.
  sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(remember_connection));

  create_in_progress_session(db, "s", "/t", {});
  insert_file_operation(
      db, "s", "move",
      {.id = "1", .file_name = "a", .source_path = "/t/a", .target_path = "/t/x/a", .identity = "1 2"});
  // The results don't matter here. Each call leaves its statements prepared on the connection for
  // plans() to find.
  file_history_by_path(db, "/t/x/a");
  operations_into_path(db, "/t/x/a");
  list_session_operations(db, "s");
  find_operations_by_file_name(db, "a");
  set_aside_duplicate_fingerprints(db);
  place_of_moved_folder(db, "1 2");
  delete_empty_in_progress_session(db, "s");
  close_undo_children(db, "s");
  list_undoable_sessions(db);
  list_sort_history(db, {});
  list_restorable_sessions(db, {}, false);
  list_interrupted_undos_by_parent(db, "");
  usage_digest_counts(db, 30);
  settle_file_operations(db, {{.id = "1", .session = "s", .number = 1}});
  mark_session_undone(db, "s");

  int path_questions = 0;
  for (const Step& step : plans(newest_connection)) {
    // SCAN means a walk through the whole table or index, with o as the short name of the table in
    // some statements.
    EXPECT_FALSE(step.way.starts_with("SCAN o") || step.way.starts_with("SCAN file_operations")) << step.sql;
    const bool reads_ledger =
        step.way.starts_with("SEARCH o ") || step.way.starts_with("SEARCH file_operations ");
    // What remains are lookups of a path regardless of case. A NOCASE comparison can't search an
    // index sorted by another collation, hence the check for the index made for it.
    if (!reads_ledger || step.sql.find("_path = ?1 COLLATE NOCASE") == std::string::npos) continue;
    EXPECT_THAT(step.way, testing::HasSubstr("_path_nocase")) << step.sql;
    ++path_questions;
  }
  // Guards the filter above: if the SQL were worded differently, the loop would check nothing and
  // still pass.
  EXPECT_EQ(path_questions, 2);
}

}  // namespace
}  // namespace quorva
