/*
 * Checks when a person is told about files that rules have moved: once for the first file, then at
 * most weekly with a count. The count comes from sessions written to a real ledger, and the week
 * from a clock that the test moves. Notices go to a lambda that collects their text, and tracked
 * facts to another.
 */
#include "spaces/on_change/notices.h"

#include <gmock/gmock.h>

#include "base/bytes.h"
#include "base/clock.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "tests/sandbox.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class NoticesTest : public testing::Test {
 protected:
  // Writes the ledger rows of a rule run that moved one file. A new session id per call makes the
  // digest add up several sessions.
  void file_by_rule() {
    const std::string session = random_uuid();
    create_in_progress_session(db_, session, "/in", "Rule: Bills (1)");
    insert_file_operation(db_, session, "move",
                          {random_uuid(), "a.pdf", "/in/a.pdf", "/in/Bills/a.pdf", {}, {}, {}});
    add_session_counts(db_, session, 1, 0, 0);
  }
  // Empties the list too, so a later check sees just what was shown since.
  std::vector<std::string> shown() { return std::exchange(shown_, {}); }

  FixedClock clock_{wall_now()};
  Sandbox data_;
  std::shared_ptr<Database> db_ = Database::open(data_ / "quorva.db", std::nullopt);
  std::vector<std::string> shown_;
  WatcherNotices notices_{*db_,
                          [this](const Sentence&, const Sentence& body) { shown_.push_back(body.text); }};
  std::vector<std::string> tracked_;
  quorva::Run run_{[this](std::string_view, std::string facts) { tracked_.push_back(facts); }};
};

TEST_F(NoticesTest, TheFirstFileIsToldOnceAndTheFirstDigestAWeekLater) {
  notices_.first_fire_notice("/in/a.pdf", "/in/Bills/a.pdf", run_);
  notices_.first_fire_notice("/in/b.pdf", "/in/Bills/b.pdf", run_);
  EXPECT_THAT(
      shown(),
      ElementsAre("Quorva just filed a.pdf into Bills. It will keep doing this as new files arrive."));

  // One second short of a week (7 * 86,400 = 604,800), counted from the first notice. The file is
  // already there, so time alone holds the digest back.
  clock_.advance(604'799s);
  file_by_rule();
  notices_.weekly_watcher_digest(run_);
  EXPECT_THAT(shown(), IsEmpty());
  clock_.advance(1s);
  notices_.weekly_watcher_digest(run_);
  notices_.weekly_watcher_digest(run_);
  EXPECT_THAT(shown(), ElementsAre("Quorva filed 1 file automatically this week."));
}

TEST_F(NoticesTest, AWeekWithoutFilesIsNotToldAndDoesNotPutTheDigestOff) {
  // Finds no files and must not use up the week, or the call below would stay silent.
  notices_.weekly_watcher_digest(run_);
  file_by_rule();
  file_by_rule();
  notices_.weekly_watcher_digest(run_);
  EXPECT_THAT(shown(), ElementsAre("Quorva filed 2 files automatically this week."));
}

TEST_F(NoticesTest, ANoticeThatTheDesktopRefusesDoesNotComeAgain) {
  WatcherNotices refused(*db_, [](const Sentence&, const Sentence&) { throw ProgramError("No desktop"); });
  refused.first_fire_notice("/in/a.pdf", "/a.pdf", run_);
  refused.first_fire_notice("/in/b.pdf", "/b.pdf", run_);
  // One fact after two calls: the failed attempt is recorded as not shown, and the second file
  // does not lead to another try.
  EXPECT_THAT(tracked_, ElementsAre(HasSubstr(R"("shown":false)")));
}

}  // namespace
}  // namespace quorva::spaces
