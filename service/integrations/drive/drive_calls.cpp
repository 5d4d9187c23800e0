/*
 * Answers the web calls for sorting a Google Drive folder: picking it, previewing a plan,
 * applying, stopping and undoing that plan, and listing past sorts. A preview is stored as a job
 * whose id goes to the page; the page sends the id back with the rows to apply them, and later
 * needs the id alone to undo them. Apply and undo both go through take_turn, which waits for the
 * job's turn and registers a run that the stop call can reach. The routes share one DriveCalls
 * object, so a stop finds runs that other requests have started.
 */
#include <fmt/ranges.h>

#include <map>
#include <memory>
#include <mutex>
#include <ranges>
#include <set>

#include "base/text.h"
#include "json/sentence.h"
#include "service/http/page.h"
#include "service/integrations/drive/calls.h"
#include "service/integrations/drive/moves.h"
#include "service/integrations/drive/preview.h"

namespace quorva::service::integrations {
namespace {

using Object = json::Value::Object;
using Array = json::Value::Array;

constexpr const char* kPicker = "/api/integrations/google-drive/picker";
constexpr size_t kLargestPlan = 4 << 20;  // In bytes: 2,000 files with long names.
constexpr int kUndoRecoveryVersion =
    1;  // Tells pages that an undo looks where each file is, and can be repeated.

// The rows come back under "sortingPlan", the key that reply_of wrote them under, so the page can
// return them in the form it got them.
struct SentPlan {
  std::vector<PlanRow> rows;
  static const json::Record record;
};
const json::Record SentPlan::record{"SentPlan", json::field("sortingPlan", &SentPlan::rows)};

// The body of both apply and undo: {"job_id": "...", "plan": {"sortingPlan": [...]}}. The plan is
// defaulted because undo works from the stored files and needs no rows.
struct JobWish {
  std::string job_id;
  SentPlan plan;
  static const json::Record record;
};
const json::Record JobWish::record{"JobWish", json::field("job_id", &JobWish::job_id),
                                   json::field("plan", &JobWish::plan).defaulted()};

struct JobNamed {
  std::string job_id;
  static const json::Record record;
};
const json::Record JobNamed::record{"JobNamed", json::field("job_id", &JobNamed::job_id)};

// The jobs that are at work, or wait for their turn, so that a person can stop them. Any thread may ask.
class Stops {
 public:
  // Stopped with its job, for as long as somebody holds it.
  std::shared_ptr<const Run> start(const std::string& job) {
    const std::lock_guard hold(lock_);
    // Ended runs are cleared out here and nowhere else, so an entry can outlive its run until the
    // next start. Its weak pointer no longer locks by then, and stop() passes over it.
    std::erase_if(runs_, [](const auto& known) { return known.second.expired(); });
    auto run = std::make_shared<const Run>();
    // A multimap, because an apply and an undo of one job can wait at the same time and a stop has
    // to reach both. The pointer is weak so that the run lives just as long as the Turn that holds
    // it.
    runs_.emplace(job, run);
    return run;
  }

  void stop(const std::string& job) {
    const std::lock_guard hold(lock_);
    const auto [first, last] = runs_.equal_range(job);
    for (const auto& known : std::ranges::subrange(first, last)) {
      if (const auto run = known.second.lock()) run->stop("by the person");
    }
  }

 private:
  std::mutex lock_;
  std::multimap<std::string, std::weak_ptr<const Run>> runs_;
};

// Shows one folder with links to its subfolders and its first parent. The links repeat the nonce,
// since that is what tells picker_page whose Drive to open. Without a "folder" in the query it
// starts at the top, "root".
Reply folders_page(Drive& drive, const std::string& nonce, const Request& request) {
  const auto address = [&](const std::string& id) {
    return fmt::format("{}?{}", kPicker, write_query({{"nonce", nonce}, {"folder", id}}));
  };
  const std::string chosen = value_of(request.query, "folder");
  const DriveFile folder = drive.folder(chosen.empty() ? "root" : chosen);
  std::vector<Fields> below;
  for (const DriveFile& child : drive.subfolders(folder.id)) {
    below.push_back({{"name", child.name}, {"address", address(child.id)}});
  }
  return page_reply(request.language(), "drive_folders",
                    {{"name", folder.name},
                     {"up", folder.parents.empty() ? "" : address(folder.parents.front())},
                     {"is_last", flag(below.empty())},
                     {"link", link_to_quorva("google-drive/sort",
                                             {{"folder_id", folder.id}, {"folder_name", folder.name}})}},
                    200, {{"folders", below}});
}

// The new folders are the rows' targets less those already present: targets "Bills", "Bills" and
// "Taxes" with "." and "Bills" present leave "Taxes". The set drops the repeats.
Object reply_of(const std::string& job_id, const Preview& preview) {
  std::set<std::string> folders;
  Array ids, staying;
  for (const PlanRow& row : preview.rows) {
    // An empty target means that the file keeps its folder, so there is none to make.
    if (!row.target_folder.empty()) folders.insert(row.target_folder);
    ids.emplace_back(row.file_id);
  }
  for (const std::string& present : preview.present_folders) folders.erase(present);
  for (const auto& [name, reason] : preview.staying) {
    staying.emplace_back(
        Object{{"file", name}, {"reason", reason.text}, {"reasonPhrase", json::phrase_value(reason)}});
  }
  Object reply{{"job_id", job_id},
               {"sortingPlan", json::to_json_value(preview.rows)},
               {"newFolders", Array(folders.begin(), folders.end())},
               {"presentFolders", json::to_json_value(preview.present_folders)},
               {"staying", std::move(staying)},
               {"subfolders_skipped", json::to_json_value(preview.subfolders_skipped)},
               {"drive", Object{{"file_ids", std::move(ids)}}}};
  // The two warning keys are added just when there is something to warn of; a page has to allow
  // for their absence. One holds the joined text, the other the same warnings as phrases.
  if (preview.warnings.empty()) return reply;
  std::vector<std::string> warnings;
  Array phrases;
  for (const Sentence& warning : preview.warnings) {
    warnings.push_back(warning.text);
    phrases.push_back(json::phrase_value(warning));
  }
  reply["warning"] = fmt::format("{}", fmt::join(warnings, " "));
  reply["warningPhrases"] = std::move(phrases);
  return reply;
}

class DriveCalls {
 public:
  // db_ is bound through the member desk_, because the parameter has been moved from by then. So
  // desk_ must stay declared before db_.
  DriveCalls(Server& server, std::shared_ptr<Desk> desk, Models& models)
      : server_(server), desk_(std::move(desk)), db_(*desk_->office.database), models_(models) {}

  Reply start_picker(const Request& request, const Run& run) {
    const Grant grant = desk_->grant_of_caller(request, kDrive);
    Drive(*desk_, grant, run).folder("root");  // An ended grant is told in Quorva, where "Reconnect" is.
    // picker_page asks for no caller, so the nonce alone ties the page to this account.
    const std::string query = write_query({{"nonce", pickers_.issue(grant.account)}});
    return json_reply(Object{{"picker_url", fmt::format("{}{}?{}", desk_->address, kPicker, query)}});
  }

  Reply picker_page(const Request& request, const Run& run) {
    // The caller here expects a page, so a refusal is caught and shown as one, too.
    try {
      const std::string nonce = value_of(request.query, "nonce");
      const std::optional<std::string> account = pickers_.look_at(nonce);
      if (!account) throw Refusal(404, refusals::kPickerTooOld);
      Drive drive(*desk_, desk_->grants.active(*account, kDrive), run);
      return folders_page(drive, nonce, request);
    } catch (const Refusal& refusal) {
      return refusal_page(request.language(), "noFolders", refusal);
    }
  }

  Reply preview(const Request& request, const Run& run) {
    const Grant grant = desk_->grant_of_caller(request, kDrive);
    const auto wish = request.read<PreviewWish>();
    if (trim(wish.prompt).empty()) throw Refusal(400, refusals::kTellHowToSort);
    const auto awake = server_.stay_up();
    Drive drive(*desk_, grant, run);
    const DriveFile folder = drive.folder(wish.folder_id);
    const Preview preview = preview_folder(drive, models_, folder, wish, run);
    // The job is stored after the planning, so a preview that throws leaves none behind. It gets
    // the files that have a row; those that stay are not in it, and apply_job would count a row
    // for one of them as a stranger.
    return json_reply(reply_of(add_job(db_, grant, folder, preview.files), preview));
  }

  Reply apply(const Request& request, const Run& run) {
    Turn turn = take_turn(request, run);
    const Applied applied = apply_job(db_, turn.drive, turn.job, turn.wish.plan.rows, *turn.until_stopped);
    // "failed" can exceed the number of names in "failed_files": a row whose file is not in the
    // job counts as failed, but has no stored name to show.
    return json_reply(Object{
        {"job_id", turn.job.id},
        {"moved", applied.moved},
        {"skipped", applied.skipped},
        {"failed", applied.failed},
        {"failed_files", json::to_json_value(applied.failed_files)},
        {"stopped", applied.was_stopped},
        {"undo_recovery_version", kUndoRecoveryVersion},
        {"drive_folder_web_view_link", "https://drive.google.com/drive/folders/" + turn.job.folder_id}});
  }

  // Answers at once; the apply or undo then answers what it has moved.
  Reply stop(const Request& request) {
    // find_job throws 404 unless the job is the caller's, so nobody stops the job of another
    // account. No turn is taken, as that would mean waiting for the very run that is to end.
    const std::string account = desk_->office.caller(request).id;
    stops_.stop(find_job(db_, account, request.read<JobNamed>().job_id).id);
    return json_reply(Object{});
  }

  Reply undo(const Request& request, const Run& run) {
    Turn turn = take_turn(request, run);
    const Undone undone = undo_job(db_, turn.drive, turn.job, *turn.until_stopped);
    // The status is worked out from what this run returned, because turn.job was read before the
    // undo and still has the earlier status.
    const bool is_whole = undone.failed_files.empty() && !undone.was_stopped;
    return json_reply(Object{{"restored", undone.restored},
                             {"restored_total", undone.restored_total},
                             {"failed", undone.failed_files.size()},
                             {"failed_files", json::to_json_value(undone.failed_files)},
                             {"stopped", undone.was_stopped},
                             {"folders_retained", has_made_folders(db_, turn.job)},
                             {"status", word_for(is_whole ? JobStatus::kUndone : JobStatus::kUndoPartial)}});
  }

  Reply jobs(const Request& request) {
    constexpr int kUsual = 5, kMost = 50;
    // Without a grant the answer is an empty list, not a refusal.
    const std::optional<Grant> grant = desk_->grants.find(desk_->office.caller(request).id, kDrive);
    Array jobs;
    if (grant) {
      for (const DriveJob& job : applied_jobs(db_, *grant, limit_of(request, kUsual, kMost))) {
        jobs.emplace_back(summary_of(job));
      }
    }
    return json_reply(Object{{"results", std::move(jobs)}});
  }

 private:
  // Members are destroyed in reverse order, so the job's turn is given up before the hold from
  // stay_up. take_turn fills them by position: a new order here needs the same order there.
  struct Turn {
    std::shared_ptr<void> awake, held;
    std::shared_ptr<const Run> until_stopped;  // By the person.
    JobWish wish;
    DriveJob job;  // As the turn before has left it.
    Drive drive;   // With a run of its own: the work goes on when the caller hangs up.
  };

  Turn take_turn(const Request& request, const Run& caller) {
    const std::string account = desk_->office.caller(request).id;
    JobWish wish = request.read<JobWish>();
    auto awake = server_.stay_up();
    find_job(db_, account, wish.job_id);  // A stranger waits for no turn.
    // Registered before the wait, so that a stop also reaches a job that has not had its turn. The
    // run then ends at its first check, before a file is moved.
    auto until_stopped = stops_.start(wish.job_id);
    auto held = desk_->jobs.take(wish.job_id, caller);
    // Read again, because the run before may have changed the status during the wait. An apply
    // that waited behind an undo has to see the undone status to be refused.
    DriveJob job = find_job(db_, account, wish.job_id);
    const Grant grant = desk_->grants.active(account, kDrive);
    // The account may have connected another Google user since the preview, while the stored file
    // ids were read from the first user's Drive.
    if (grant.user != job.user) {
      throw Refusal(409, refusals::kOtherDrive, {{"user", job.user}});
    }
    return {std::move(awake), std::move(held), std::move(until_stopped),
            std::move(wish),  std::move(job),  Drive(*desk_, grant, Run())};
  }

  // "moved" counts the files that reached their new place, even if they have gone back since. With
  // 10 moved, of which an undo has restored 3 and is returning 1, it is 6 + 1 + 3 = 10. A file
  // that undo finds already back becomes kSkipped and drops out.
  Object summary_of(const DriveJob& job) const {
    const auto count = [&](Fate fate) { return count_files(db_, job, fate); };
    return {{"job_id", job.id},
            {"folder_name", job.folder_name},
            {"moved", count(Fate::kMoved) + count(Fate::kReturning) + count(Fate::kRestored)},
            {"status", word_for(job.status)},
            {"undo_retryable", job.status == JobStatus::kUndoPartial},
            {"undo_recovery_version", kUndoRecoveryVersion},
            {"created_at", job.created_at},
            {"applied_at", json::to_json_value(job.applied_at)},
            {"undone_at", json::to_json_value(job.undone_at)}};
  }

  Server& server_;
  const std::shared_ptr<Desk> desk_;
  Database& db_;
  Models& models_;
  Tickets<std::string> pickers_;  // For an account.
  Stops stops_;
};

}  // namespace

void add_drive_calls(Server& server, const std::shared_ptr<Desk>& desk, Models& models) {
  // Comes before the routes, so that no call meets a database without the tables.
  create_job_tables(desk->office.database);
  const auto calls = std::make_shared<DriveCalls>(server, desk, models);
  server.post_waiting("/api/integrations/google-drive/picker-nonce",
                      handler(calls, &DriveCalls::start_picker));
  server.get_waiting(kPicker, handler(calls, &DriveCalls::picker_page));
  server.post_for_model("/api/integrations/google-drive/sort/preview", handler(calls, &DriveCalls::preview));
  // The whole plan comes back in the body, so this route gets a limit of its own: 4 << 20 is
  // 4,194,304 bytes, about 2,097 for each of 2,000 rows.
  server.post_waiting("/api/integrations/google-drive/sort/apply", handler(calls, &DriveCalls::apply),
                      kLargestPlan);
  // Takes no turn and asks nothing of Drive, so it can answer while an apply is at work.
  server.post("/api/integrations/google-drive/sort/stop", handler(calls, &DriveCalls::stop));
  server.post_waiting("/api/integrations/google-drive/sort/undo", handler(calls, &DriveCalls::undo));
  server.get("/api/integrations/google-drive/sort/jobs", handler(calls, &DriveCalls::jobs));
}

}  // namespace quorva::service::integrations
