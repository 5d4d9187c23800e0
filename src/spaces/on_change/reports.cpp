/*
 * Turns the outcome of a run into log lines, usage events and events for the pages. A run is
 * counted first and then told to the pages, as a move or as a failure. Until a page has asked for
 * early news, the last move of each Space is also kept for it, and the mutex guards that handover
 * alone.
 */
#include "spaces/on_change/reports.h"

#include <algorithm>

#include "analytics/track.h"
#include "base/log.h"
#include "base/text.h"
#include "spaces/on_change/run_outcome.h"

namespace quorva::spaces {
namespace {

using Facts = json::Value::Object;

constexpr std::chrono::seconds kIsNews{60};

const char* name_of(SkipReason reason) {
  switch (reason) {
    case SkipReason::kSpaceNotOnChange:
      return "space_not_on_change";
    case SkipReason::kNoRules:
      return "no_rules";
    case SkipReason::kSubfoldersOff:
      return "subfolders_off";
    case SkipReason::kReservedFolder:
      return "reserved_folder";
    case SkipReason::kPlacedByQuorva:
      return "placed_by_quorva";
    case SkipReason::kNoEnabledRules:
      return "no_enabled_rules";
  }
  // There is no default case above, so a compiler that checks switches over enums can point out a
  // new reason without a name.
  return "";
}

void track(const Run& run, std::string_view name, Facts facts) {
  facts["source"] = "watcher";
  analytics_track(run, name, std::move(facts));
}

void track_run(const Run& run, std::string_view name, Facts facts) {
  facts["trigger"] = "on_change";
  track(run, name, std::move(facts));
}

}  // namespace

void OnChangeReports::skipped(const Space& space, SkipReason reason, const Run& run) {
  // `second` is false when the pair is already there, so a folder full of skipped files gives one
  // line and one event for as long as this object lives.
  if (!skips_.emplace(space.id, reason).second) return;
  log_info("Watcher: on-change automations skipped for space {} ({})", space.id, name_of(reason));
  track(run, "automation_on_change_skipped", {{"reason", name_of(reason)}});
}

void OnChangeReports::loop_stopped(const Space& space, const std::string& path,
                                   const PlacedFileIdentity& identity, uint32_t passes, const Run& run) {
  log_warn("Watcher: automations have already moved a file {} times in the last hour; leaving it alone",
           passes);
  track_run(run, "automation_loop_stopped",
            {{"reason", "file_keeps_returning"},
             {"passes", passes},
             {"window_minutes", kLoopWindow.count()},
             {"identity", identity.content.empty() ? "metadata" : "content"}});
  // Of the three reports only this one names the file; the log and the usage event do without.
  emit_automation_loop_stopped(events_, space, path);
}

void OnChangeReports::waited(std::chrono::nanoseconds time, const Run& run) {
  track(run, "automation_run_waited",
        {{"duration_ms", std::chrono::floor<std::chrono::milliseconds>(time).count()}});
}

void OnChangeReports::ran(const Space& space, const std::string& path, const rules::RulesRunResult& ran,
                          const Bursts::Burst& burst, Effort effort, const Run& run) {
  // Not an alternative to the next block: a run with both results and an error sends both usage
  // events.
  if (ran.error_message) {
    log_warn("Watcher: a rule errored in space {}", space.id);  // Its reason may name a file.
    track_run(run, "automation_run_failed", {{"error", ran.error_message->text}});
  }
  if (!ran.results.empty()) {
    track_run(run, "automation_run_completed",
              {{"rule_count", ran.rules_run},
               {"files_matched", ran.files.matched},
               {"files_processed", ran.files.processed},
               {"files_failed", ran.files.failed},
               {"files_missing", ran.files.missing},
               {"files_already_processed", ran.files.already_processed},
               {"file_passes", effort.passes},
               {"duration_ms", millis_since(effort.begin)}});
    // Carries the path that the caller gave, even if a rule has moved the file since.
    events_.send(kRulesRan, {path, space.id});
  }
  tell_pages(space, path, ran, burst);
}

std::vector<AutomationRan> OnChangeReports::early_news() {
  const std::lock_guard lock(mutex_);
  // This is never taken back, so from here on nothing more is kept.
  has_page_ = true;
  std::vector<AutomationRan> all;
  for (auto& [id, news] : std::exchange(early_news_, {})) {
    // News of 59 seconds ago is handed over, news of 60 is dropped, and both are gone from the
    // map.
    if (steady_now() - news.first < kIsNews) all.push_back(std::move(news.second));
  }
  return all;
}

void OnChangeReports::tell_pages(const Space& space, const std::string& path,
                                 const rules::RulesRunResult& ran, const Bursts::Burst& burst) {
  std::string now_at;
  for (const rules::RuleRunResult& rule : ran.results) {
    // The last rule with a move wins: after a/x to b/x and then b/x to c/x, this is c/x.
    if (!rule.moves.empty()) now_at = rule.moves.back().to;
  }
  if (!now_at.empty()) {
    std::vector<std::string> sessions = burst.session_ids;
    // Needs a burst to which this run was already added, since back() of an empty list is
    // undefined.
    const std::string last = sessions.back();
    sessions.pop_back();
    const AutomationRan news{space.id,
                             space.name,
                             last,
                             ran.files.processed,
                             ran.rules_run,
                             burst.files,
                             std::move(sessions),
                             to_valid_utf8(now_at),
                             burst.are_only_renamed};
    std::unique_lock lock(mutex_);
    // Kept before it is sent, so a page that asks in between still finds it.
    if (!has_page_) early_news_.insert_or_assign(space.id, std::pair(steady_now(), news));
    // Released before sending, as a listener that calls early_news() on this thread would
    // otherwise lock the mutex twice.
    lock.unlock();
    events_.send(kAutomationRan, news);
  } else if (ran.files.failed > 0 || ran.error_message) {
    emit_automation_failed(events_, space, path, first_failure(ran));
  }
}

}  // namespace quorva::spaces
