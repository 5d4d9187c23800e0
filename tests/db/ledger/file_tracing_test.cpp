#include "db/ledger/file_tracing.h"

#include "base/clock.h"
#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

using FileTracing = LedgerTestBase;

constexpr const char* kBeforeAll = "2000-01-01T00:00:00+00:00";

struct Operation {
  const char* from;
  const char* to;
  const char* kind = "move";
  bool undone = false;
};

struct Journey {
  const char* what;
  std::vector<Operation> operations;  // Oldest first.
  const char* start;
  std::optional<std::string> end;
};

TEST_F(FileTracing, FollowsAFileToWhereItIsNow) {
  const std::vector<Journey> journeys = {
      {"never moved", {{"/t/b", "/t/c"}}, "/t/a", {}},
      {"sorted, renamed, sorted again",
       {{"/t/a", "/t/x/a"}, {"/t/x/a", "/t/x/b"}, {"/t/x/b", "/t/y/b"}},
       "/t/a",
       "/t/y/b"},
      {"moved and put back",
       {{"/t/a", "/t/x/a", "move", true}, {"/t/x/a", "/t/a", "undo_move"}},
       "/t/x/a",
       "/t/a"},
      {"put back before the question is asked",
       {{"/t/a", "/t/x/a", "move", true}, {"/t/x/a", "/t/a", "undo_move"}},
       "/t/a",
       {}},
      {"there and back again", {{"/t/a", "/t/b"}, {"/t/b", "/t/a"}}, "/t/a", {}},
      {"one name takes the place of another", {{"/t/b", "/t/c"}, {"/t/a", "/t/b"}}, "/t/a", "/t/b"},
      {"its folder moved", {{"/t/P", "/u/Q", "folder_move"}}, "/t/P/sub/a", "/u/Q/sub/a"},
      {"a folder far above moved, then the file, then its new folder",
       {{"/t/P", "/u/Q", "folder_move"}, {"/u/Q/1/2/a", "/t/new/a"}, {"/t/new", "/t/old", "folder_move"}},
       "/t/P/1/2/a",
       "/t/old/a"},
      {"the earlier of two: the file left before its folder did",
       {{"/t/P/a", "/t/a"}, {"/t/P", "/t/Q", "folder_move"}},
       "/t/P/a",
       "/t/a"},
      {"the earlier of two: the folder took the file along",
       {{"/t/P", "/t/Q", "folder_move"}, {"/t/P/a", "/t/other"}},
       "/t/P/a",
       "/t/Q/a"},
      {"its folder's move was written with separators at the end",
       {{"/t/P/", "/u/Q//", "folder_move"}, {"/u/Q/a", "/u/b"}},
       "/t/P/a",
       "/u/b"},
      {"a folder with a longer name moved", {{"/t/P", "/u/P", "folder_move"}}, "/t/P2/a", {}},
      {"a folder with wildcards in its name moved", {{"/t/P_%", "/u/P", "folder_move"}}, "/t/P12/a", {}},
      {"a file lay where the folder is now", {{"/t/P", "/u/P", "move"}}, "/t/P/a", {}},
      {"the folder's move was undone", {{"/t/P", "/u/P", "folder_move", true}}, "/t/P/a", {}},
      {"another file whose name has other letters", {{"/t/A.TXT", "/t/x/A.TXT"}}, "/t/a.txt", {}},
      {"a folder whose name has other letters", {{"/t/docs", "/t/x", "folder_move"}}, "/t/Docs/a", {}},
      {"only its letters changed", {{"/t/a.txt", "/t/A.TXT"}}, "/t/a.txt", "/t/A.TXT"},
      {"a backslash is part of a name", {{"/t/a\\b", "/t/c"}}, "/t/a/b", {}},
      {"a path of another system, in other letters",
       {{R"(C:\P)", R"(D:\Q)", "folder_move"}, {R"(D:\Q\sub\f.txt)", R"(D:\f.txt)"}},
       R"(\\?\c:\p\Sub\F.TXT)",
       R"(D:\f.txt)"},
  };
  for (const Journey& journey : journeys) {
    SCOPED_TRACE(journey.what);
    Connection(db).run("DELETE FROM file_operations");
    for (const Operation& operation : journey.operations) {
      const std::string id = record("s", operation.from, operation.to, operation.kind);
      if (operation.undone) mark_undone(id);
    }
    EXPECT_EQ(trace_file_current_location(db, journey.start, kBeforeAll), journey.end);
  }
}

TEST_F(FileTracing, BeginsAfterTheGivenTime) {
  record("first", "/t/a", "/t/x/a");
  record("second", "/t/x/a", "/t/a");
  record("second", "/t/a", "/t/y/a");  // In one run, directly after each other.
  const std::vector<FileOperation> second = list_session_operations(db, "second");

  EXPECT_EQ(trace_file_current_location(db, "/t/a", second[0].created_at), "/t/y/a");
  EXPECT_EQ(trace_file_current_location(db, "/t/y/a", second[1].created_at), std::nullopt);
}

TEST_F(FileTracing, GoesOnAfterTheClockWasSetBackBetweenTwoStarts) {
  const WallTime noon{std::chrono::days(20000)};
  std::optional<FixedClock> clock(noon);
  record("offline", "/t/a", "/t/b");
  clock.reset();

  clock.emplace(noon - std::chrono::hours(2));
  db = Database::open(sandbox_ / "quorva.db", {});
  record("online", "/t/b", "/t/c");
  EXPECT_EQ(trace_file_current_location(db, "/t/a", kBeforeAll), "/t/c");
  clock.reset();

  clock.emplace(noon - std::chrono::days(400));  // Times that were wrong by years aren't carried on.
  db = Database::open(sandbox_ / "quorva.db", {});
  EXPECT_EQ(parse_time(stored_now()), wall_now());
}

// "2 /t/a > /t/b" for the operation with the id "op2"
std::vector<std::string> steps_of(const Connection& db, std::string_view path) {
  std::vector<std::string> steps;
  for (const HistoryStep& step : file_history_by_path(db, path)) {
    steps.push_back(step.operation.id.substr(2) + " " + step.operation.source_path + " > " +
                    step.operation.target_path);
  }
  return steps;
}

TEST_F(FileTracing, TellsThePastOfAPath) {
  record("sort", "/t/a", "/t/x/a");
  record("sort", "/t/b", "/t/x/b");
  record("chat", "/t/x", "/t/y", "folder_move");
  record("chat", "/t/y/a", "/t/y/A");
  mark_undone(record("later", "/t/y/A", "/t/z/A"));
  record("undo", "/t/z/A", "/t/y/A", "undo_move");

  EXPECT_EQ(steps_of(db, "/t/y/A"),
            (std::vector<std::string>{"1 /t/a > /t/x/a", "3 /t/x/a > /t/y/a", "4 /t/y/a > /t/y/A",
                                      "5 /t/y/A > /t/z/A", "6 /t/z/A > /t/y/A"}));
  EXPECT_EQ(steps_of(db, "/t/y/b"), (std::vector<std::string>{"2 /t/b > /t/x/b", "3 /t/x/b > /t/y/b"}));
  EXPECT_EQ(steps_of(db, "/t/y/c"),
            (std::vector<std::string>{"3 /t/x/c > /t/y/c"}));  // Lay in the folder all along.
  EXPECT_EQ(steps_of(db, "/t/y2/b"), std::vector<std::string>{});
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
  Connection(db).run(
      "UPDATE file_operations SET created_at = '2026-01-0' || length(id) || 'T00:00:00+00:00'");
  Connection(db).run("UPDATE sort_sessions SET created_at = '2026-01-01T00:00:00+00:00'");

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

TEST_F(FileTracing, KnowsWhoSetAFileAside) {
  record("sort", "/t/a", "/t/x/a");
  record("sort", "/t/x/a", "/t/x/b");
  record("duplicates", "/t/x/b", "/t/_Duplicates/b", "duplicate_move");
  EXPECT_EQ(later_moves_of_path(db, "/t/a", kBeforeAll), "/home/t/duplicates");
  EXPECT_EQ(later_moves_of_path(db, "/t/_Duplicates/b", kBeforeAll),
            "/home/t/duplicates");  // It came there so.
  EXPECT_EQ(later_moves_of_path(db, "/t/other", kBeforeAll), std::nullopt);
  EXPECT_EQ(later_moves_of_path(db, "/T/A", kBeforeAll), std::nullopt);

  const std::string aside = list_session_operations(db, "duplicates")[0].id;
  mark_undone(aside);
  EXPECT_EQ(later_moves_of_path(db, "/t/a", kBeforeAll), "/home/t/duplicates");
  EXPECT_EQ(later_moves_of_path(db, "/t/_Duplicates/b", kBeforeAll), std::nullopt);
}

}  // namespace
}  // namespace quorva
