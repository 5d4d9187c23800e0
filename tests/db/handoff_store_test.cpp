/*
 * Checks two kinds of short-lived values in the database: the file staged for a handoff and the
 * cached facets. The reader names the greatest age it accepts, and a clock that the tests move by
 * hand makes the limits exact to the second.
 */
#include "db/handoff_store.h"

#include <gtest/gtest.h>

#include "base/clock.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using std::chrono::seconds;

class HandoffStore : public testing::Test {
 protected:
  Sandbox sandbox_;
  FixedClock clock_{WallTime(std::chrono::hours(500'000))};
  std::shared_ptr<Database> db_ = Database::open(sandbox_ / "quorva.db", {});
};

TEST_F(HandoffStore, GivesOutTheLastStagedFileOnceAndOnlyForAWhile) {
  EXPECT_EQ(take_staged_handoff_file(db_, seconds(30)), std::nullopt);
  stage_handoff_file(db_, "/in/a.pdf");
  stage_handoff_file(db_, "/in/b.pdf");
  clock_.advance(seconds(30));
  // An age of exactly 30 seconds still counts. The second staging replaced the first, so nothing
  // is left for the next take.
  EXPECT_EQ(take_staged_handoff_file(db_, seconds(30)), "/in/b.pdf");
  EXPECT_EQ(take_staged_handoff_file(db_, seconds(30)), std::nullopt);

  stage_handoff_file(db_, "/in/a.pdf");
  clock_.advance(seconds(31));
  EXPECT_EQ(take_staged_handoff_file(db_, seconds(30)), std::nullopt);
  // At 31 seconds the file would be young enough for this call, but the take before it, which
  // found it too old, has removed it.
  EXPECT_EQ(take_staged_handoff_file(db_, seconds(60)), std::nullopt);
}

TEST_F(HandoffStore, ForgivesAClockThatWasSetBackALittle) {
  const WallTime staged = wall_now();
  for (auto [back, found] : {std::pair(5, true), std::pair(6, false)}) {
    clock_.set_wall(staged);
    // Staged anew in each round, since a take uses the file up.
    stage_handoff_file(db_, "/in/a.pdf");
    clock_.set_wall(staged - seconds(back));
    EXPECT_EQ(take_staged_handoff_file(db_, seconds(30)).has_value(), found) << back;
  }
}

TEST_F(HandoffStore, ForgetsFacetsAfterAnHour) {
  put_facet_cache(db_, "one", "{}");
  clock_.advance(seconds(900));
  EXPECT_EQ(get_facet_cache(db_, "one", seconds(900)), "{}");
  EXPECT_EQ(get_facet_cache(db_, "two", seconds(900)), std::nullopt);
  clock_.advance(seconds(1));
  EXPECT_EQ(get_facet_cache(db_, "one", seconds(900)), std::nullopt);
  EXPECT_EQ(get_facet_cache(db_, "one", seconds(3600)), "{}");

  // "one" is now 900 + 1 + 2700 = 3601 seconds old. Storing "two" deletes it, which the query on
  // the table shows; a get could also have hidden it by its age.
  clock_.advance(seconds(2700));
  put_facet_cache(db_, "two", "[]");
  EXPECT_FALSE(Connection(db_).exists("SELECT 1 FROM handoff_facet_cache WHERE ctx_hash = 'one'"));
}

}  // namespace
}  // namespace quorva
