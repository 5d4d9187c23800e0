/*
 * Checks how the source paths in a plan are carried through the moves that a run has recorded in
 * the ledger. The test records a history first, then hands each row alone to
 * remap_plan_for_continuation, which changes the plan in place and returns what it changed.
 */
#include "sort/apply/continuation.h"

#include <gtest/gtest.h>

#include "tests/db/ledger_test_base.h"

namespace quorva {
namespace {

class ContinuationTest : public LedgerTestBase {};

TEST_F(ContinuationTest, RowsFollowTheirFilesThroughTheRun) {
  record("run", "/in/Invoice/a.txt", "/in/Invoices/a.txt");
  record("run", "/in/b.txt", "/in/c.txt");  // Its place is taken by another, which
  record("run", "/in/x.txt", "/in/b.txt");  // moves on.
  // Order counts here: /in/b.txt is left by one file, taken by x.txt and left again. A row for
  // b.txt must stop at c.txt, while one for x.txt follows two moves to d.txt.
  record("run", "/in/b.txt", "/in/d.txt");
  mark_undone(record("run", "/in/back.txt", "/in/Away/back.txt"));
  record("run", "/in/copy.txt", "/in/_Duplicates/copy.txt", "duplicate_move");
  record("run", "/in/one/same.txt", "/in/all/same.txt");
  record("run", "/in/two/same.txt", "/in/all/same (1).txt");
  record("another run", "/in/e.txt", "/in/f.txt");

  using Path = std::optional<std::string>;
  const struct {
    const char* file;
    Path source_path;
    Path becomes;
  } rows[] = {
      {"a.txt", "/in/Invoice/a.txt", "/in/Invoices/a.txt"},
      {"b.txt", "/in/b.txt", "/in/c.txt"},
      {"x.txt", "/in/x.txt", "/in/d.txt"},
      {"back.txt", "/in/back.txt", "/in/back.txt"},
      {"copy.txt", "/in/copy.txt", "/in/copy.txt"},
      {"e.txt", "/in/e.txt", "/in/e.txt"},
      // A namesake that moved is another file.
      {"a.txt", "/in/Gone/a.txt", "/in/Gone/a.txt"},
      {"a.txt", {}, {}},
      {"same.txt", "/in/two/same.txt", "/in/all/same (1).txt"},
  };
  for (const auto& row : rows) {
    std::vector<SortingPlan> plan{{row.file, "New", {}, {}, {}, row.source_path}};
    // One entry is expected for a changed path and none otherwise, so the comparison serves as 1
    // or 0. The row without a source path compares two empty optionals and expects 0.
    EXPECT_EQ(remap_plan_for_continuation(plan, *db, "run").size(), row.becomes != row.source_path)
        << row.file;
    EXPECT_EQ(plan[0].source_path, row.becomes) << row.file;
  }
}

}  // namespace
}  // namespace quorva
