/*
 * Runs the upload queue against a database of its own in a sandbox: jobs are enqueued, their items
 * claimed one at a time and ended with a status, and the tests compare the order of the files with
 * the state and counts of the job. A claimed item stays in flight until end_item or
 * requeue_in_flight_uploads touches it, so a claim without an end stands for an upload that was
 * cut off. Owners separate the jobs, and the helpers act for ann unless told otherwise.
 */
#include "clio/queue/jobs.h"

#include <gmock/gmock.h>

#include "clio/api/failures.h"
#include "tests/sandbox.h"

namespace quorva::clio {
namespace {

constexpr const char* kAnn = "ann@example.com";
constexpr const char* kBob = "bob@example.com";

class JobsTest : public testing::Test {
 protected:
  // Returns the job's id. Each name serves as both strings of its decision, and the order given
  // here is the order in which items come back, apart from copies.
  std::string enqueue(const std::vector<std::string>& files, std::string owner = kAnn) {
    NewJob job{"/in", true, std::move(owner), "US/1", {}};
    for (const std::string& file : files) job.decisions.push_back({file, file, 57});
    return enqueue_clio_uploads(*db, job);
  }

  // The next item's file.
  std::string claim_and_end(ItemStatus status = ItemStatus::kDone, std::string_view owner = kAnn) {
    // An empty queue answers "none", so that a test can compare it just like a file name.
    const auto item = claim_next_clio_upload(db, owner);
    if (!item) return "none";
    end_item(db, *item, {status});
    return item->file_path;
  }

  // The job must exist, as the counts are used without a look at whether there are any.
  JobState state_of(const std::string& job) { return clio_job_counts(db, job)->state; }

  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
};

TEST_F(JobsTest, ItemsComeInTheirOrderAndAPausedJobLetsOthersPass) {
  const std::string first = enqueue({"c", "a", "b"}), second = enqueue({"z"});
  // Both jobs are active here, and the newer one is told.
  EXPECT_EQ(latest_active_clio_job(db, kAnn)->job_id, second);
  // The older job goes first, and the failure of "c" doesn't end it.
  EXPECT_EQ(claim_and_end(ItemStatus::kFailed), "c");
  pause_job(db, first);
  EXPECT_EQ(claim_and_end(), "z");
  // "a" and "b" still wait, but their job is paused.
  EXPECT_EQ(claim_and_end(), "none");
  EXPECT_EQ(latest_active_clio_job(db, kAnn)->state, JobState::kPaused);

  resume_job(db, first);
  EXPECT_EQ(claim_and_end(ItemStatus::kSkipped), "a");
  EXPECT_EQ(claim_next_clio_upload(db, kAnn)->file_path, "b");
  // "c" failed, "a" was skipped and "b" is claimed but not ended, which makes up the three.
  EXPECT_EQ(json::to_json_string(clio_job_counts(db, first)->counts),
            R"({"total":3,"pending":0,"in_flight":1,"done":0,"failed":1,"skipped":1})");
  // Puts "b" back among the waiting and answers how many items it moved; without it the next claim
  // would find nothing.
  EXPECT_EQ(requeue_in_flight_uploads(db), 1);
  EXPECT_EQ(claim_and_end(), "b");
  EXPECT_FALSE(latest_active_clio_job(db, kAnn));
}

TEST_F(JobsTest, AJobWaitsForItsOwnerAndAnOlderOneGoesToTheFirstWhoSignsIn) {
  const std::string anns = enqueue({"ann's", "ann's too"}), older = enqueue({"older"});
  // Makes a job without an owner by hand. Neither the empty owner nor bob may see it before it is
  // claimed.
  Connection(db).run("UPDATE clio_upload_jobs SET owner = NULL WHERE job_id = ?", older);
  for (const char* owner : {"", kBob}) {
    EXPECT_EQ(claim_and_end(ItemStatus::kDone, owner), "none");
    EXPECT_FALSE(latest_active_clio_job(db, owner));
    EXPECT_FALSE(clio_get_job(db, owner, anns));
  }
  // The order matters: the empty owner takes nothing, bob takes the job without an owner, and ann
  // comes too late for it.
  for (const char* owner : {"", kBob, kAnn}) claim_clio_jobs(db, owner);
  EXPECT_EQ(claim_and_end(ItemStatus::kDone, kBob), "older");
  for (const char* file : {"ann's", "ann's too", "none"}) EXPECT_EQ(claim_and_end(), file);
}

TEST_F(JobsTest, CopiesComeAfterTheirOriginals) {
  enqueue({"Copy of a.pdf", "b (1).pdf", "b.pdf", "a.pdf"});
  // Originals keep their order among themselves, and so do the copies behind them.
  for (const char* file : {"b.pdf", "a.pdf", "Copy of a.pdf", "b (1).pdf"}) EXPECT_EQ(claim_and_end(), file);
}

TEST_F(JobsTest, AJobPausedDuringItsLastItemIsDoneWhenResumedAndStaysSo) {
  const std::string job = enqueue({"a"});
  const auto item = claim_next_clio_upload(db, kAnn);
  pause_job(db, job);
  end_item(db, *item, {});
  // With nothing left to do the job still counts as paused; only resuming it makes it done.
  EXPECT_EQ(state_of(job), JobState::kPaused);
  EXPECT_TRUE(resume_job(db, job));
  EXPECT_EQ(state_of(job), JobState::kDone);
  pause_job(db, job);
  EXPECT_FALSE(resume_job(db, job));
  EXPECT_EQ(state_of(job), JobState::kDone);
}

TEST_F(JobsTest, TheStartFinishesOnlyAJobThatHasNothingLeft) {
  const std::string ended = enqueue({"a"}), cut_off = enqueue({"b"});
  const auto item = claim_next_clio_upload(db, kAnn);
  // Takes "b" of the other job and leaves it in flight.
  claim_next_clio_upload(db, kAnn);
  pause_job(db, ended);
  end_item(db, *item, {});
  // The paused job has no item left and is finished; the other gets "b" back and goes on running.
  requeue_in_flight_uploads(db);
  EXPECT_EQ(state_of(ended), JobState::kDone);
  EXPECT_EQ(state_of(cut_off), JobState::kRunning);
}

TEST_F(JobsTest, TheReasonOfAFailureKeepsItsMeaningAndAnOlderOneItsText) {
  const std::string job = enqueue({"a", "b"});
  const Sentence reason(kNotConfirmed, {{"why", Sentence(kReconnect)}});
  for (int i = 0; i < 2; ++i) end_item(db, *claim_next_clio_upload(db, kAnn), {ItemStatus::kFailed, reason});
  // Leaves "b" with its text alone, so its code comes back empty while the text is the same as
  // that of "a".
  Connection(db).run("UPDATE clio_upload_queue SET error_phrase = NULL WHERE file_path = 'b'");
  const auto items = clio_get_job(db, kAnn, job)->items;
  EXPECT_EQ(json::to_json_string(json::phrase_value(*items[0].error)),
            R"({"code":"clio.not_confirmed","facts":{"why":{"code":"clio.reconnect","facts":{}}}})");
  for (const ClioItemReport& item : items)
    EXPECT_EQ(item.error->text, "upload not confirmed: clio asked for re-authentication");
  EXPECT_EQ(items[1].error->code, "");
}

TEST_F(JobsTest, ABatchIsStoredWholeOrNotAtAll) {
  // FAIL stops at the row for "b" but keeps what was stored before it, so only a transaction
  // around the whole batch can take "a" and the job back.
  Connection(db).batch(
      "CREATE TRIGGER refuse BEFORE INSERT ON clio_upload_queue WHEN new.file_path = 'b'"
      " BEGIN SELECT RAISE(FAIL, 'no'); END");
  EXPECT_THROW(enqueue({"a", "b"}), Error);
  EXPECT_THAT([&] { enqueue({}); }, testing::ThrowsMessage<Error>("no decisions to enqueue"));
  EXPECT_FALSE(latest_active_clio_job(db, kAnn));
  EXPECT_EQ(claim_and_end(), "none");
}

}  // namespace
}  // namespace quorva::clio
