/*
 * Checks how the ledger follows a file through its moves. One test makes sure that stored times
 * still rise when the clock falls back between two openings of the database, since steps are told
 * in order. The others write chains of file and folder moves and ask file_history_by_path() for
 * them, first as short texts made by steps_of() and then as the JSON that pages receive.
 */
#include "db/ledger/file_tracing.h"

#include "base/clock.h"
#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

using FileTracing = LedgerTestBase;

TEST_F(FileTracing, GoesOnAfterTheClockWasSetBackBetweenTwoStarts) {
  const WallTime noon{std::chrono::days(20000)};
  std::optional<FixedClock> clock(noon);
  record("offline", "/t/a", "/t/b");
  clock.reset();

  clock.emplace(noon - std::chrono::hours(2));
  // Opening the same file again stands for a second start of the program, now two hours earlier by
  // the clock. The next stored time must still come after the last one in the ledger.
  db = Database::open(sandbox_ / "quorva.db", {});
  record("online", "/t/b", "/t/c");
  EXPECT_LT(list_session_operations(db, "offline")[0].created_at,
            list_session_operations(db, "online")[0].created_at);
  clock.reset();

  clock.emplace(noon - std::chrono::days(400));  // Times that were wrong by years aren't carried on.
  db = Database::open(sandbox_ / "quorva.db", {});
  EXPECT_EQ(parse_time(stored_now()), wall_now());
}

// "2 /t/a > /t/b" for the operation with the id "op2"
std::vector<std::string> steps_of(const Connection& db, std::string_view path) {
  std::vector<std::string> steps;
  for (const HistoryStep& step : file_history_by_path(db, path)) {
    // Cutting two characters turns "op2" into "2", so this suits ids made by record().
    steps.push_back(step.operation.id.substr(2) + " " + step.operation.source_path + " > " +
                    step.operation.target_path);
  }
  return steps;
}

TEST_F(FileTracing, TellsThePastOfAPath) {
  record("sort", "/t/a", "/t/x/a");
  record("sort", "/t/b", "/t/x/b");
  // One row moves the whole folder. The history has to apply it to each file inside, so for a it
  // reads /t/x/a > /t/y/a.
  record("chat", "/t/x", "/t/y", "folder_move");
  record("chat", "/t/y/a", "/t/y/A");
  // This step is undone and the next one reverses it, yet both remain part of the history.
  mark_undone(record("later", "/t/y/A", "/t/z/A"));
  record("undo", "/t/z/A", "/t/y/A", "undo_move");

  EXPECT_EQ(steps_of(db, "/t/y/A"),
            (std::vector<std::string>{"1 /t/a > /t/x/a", "3 /t/x/a > /t/y/a", "4 /t/y/a > /t/y/A",
                                      "5 /t/y/A > /t/z/A", "6 /t/z/A > /t/y/A"}));
  EXPECT_EQ(steps_of(db, "/t/y/b"), (std::vector<std::string>{"2 /t/b > /t/x/b", "3 /t/x/b > /t/y/b"}));
  EXPECT_EQ(steps_of(db, "/t/y/c"),
            (std::vector<std::string>{"3 /t/x/c > /t/y/c"}));  // Lay in the folder all along.
  // /t/y2 merely begins with the same letters as /t/y; the folder move must match whole path
  // components.
  EXPECT_EQ(steps_of(db, "/t/y2/b"), std::vector<std::string>{});
  // Case counts for these paths, so the row for /t/x/b doesn't answer.
  EXPECT_EQ(steps_of(db, "/t/X/B"), std::vector<std::string>{});
}

TEST_F(FileTracing, WritesAStepForThePages) {
  create_in_progress_session(db, "s", "/t", "By year");
  insert_file_operation(db, "s", "folder_move",
                        {.id = "op", .file_name = "P", .source_path = "/t/P", .target_path = "/u/Q"});
  insert_file_operation(db, "s", "move",
                        {.id = "op2",
                         .file_name = "a",
                         .source_path = "/u/Q/sub/a",
                         .target_path = "/u/b",
                         .rename_to = "b",
                         .file_size = 7,
                         .file_hash = "h7"});
  // The day is taken from the length of the id: "op" gives day 2 and "op2" day 3. That makes the
  // times both predictable and ordered.
  Connection(db).run(
      "UPDATE file_operations SET created_at = '2026-01-0' || length(id) || 'T00:00:00+00:00'");
  Connection(db).run("UPDATE sort_sessions SET created_at = '2026-01-01T00:00:00+00:00'");

  // The stored folder row names P, but its step is told for the file: fileName is "a" and /sub/a
  // is added to both paths. The folder's own paths follow in two extra fields, which the step for
  // the plain move doesn't have. Comparing text also fixes the order of the fields.
  EXPECT_EQ(
      json::to_json_string(file_history_by_path(db, "/u/b")),
      R"([{"id":"op","sessionId":"s","fileName":"a","sourcePath":"/t/P/sub/a","targetPath":"/u/Q/sub/a",)"
      R"("renameTo":null,"operationType":"folder_move","createdAt":"2026-01-02T00:00:00+00:00","undone":false,)"
      R"("fileSize":null,"fileHash":null,"session":{"folderPath":"/t","prompt":"By year",)"
      R"("createdAt":"2026-01-01T00:00:00+00:00","sessionType":"sort"},)"
      R"("folderSourcePath":"/t/P","folderTargetPath":"/u/Q"},)"
      R"({"id":"op2","sessionId":"s","fileName":"a","sourcePath":"/u/Q/sub/a","targetPath":"/u/b",)"
      R"("renameTo":"b","operationType":"move","createdAt":"2026-01-03T00:00:00+00:00","undone":false,)"
      R"("fileSize":7,"fileHash":"h7","session":{"folderPath":"/t","prompt":"By year",)"
      R"("createdAt":"2026-01-01T00:00:00+00:00","sessionType":"sort"}}])");
}

}  // namespace
}  // namespace quorva
