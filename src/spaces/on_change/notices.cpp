/*
 * Decides when the two notices are due, from times kept under two settings keys. The first notice
 * also starts the week of the digest, which the loop then looks for. Database and notification
 * errors that are caught here are logged and go no further.
 */
#include "spaces/on_change/notices.h"

#include "analytics/track.h"
#include "base/clock.h"
#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/ledger/session_history.h"
#include "db/settings.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;
using Facts = json::Value::Object;

constexpr const char* kFirstFireAt = "watcher_first_fire_notified_at";
constexpr const char* kWeeklyAt = "watcher_weekly_notice_at";
constexpr std::chrono::days kWeek{7};

// The name of a file may be any bytes, while the sentence needs valid UTF-8.
std::string shown_name(const std::filesystem::path& path) {
  return to_valid_utf8(search_name(path.native()));
}

}  // namespace

void WatcherNotices::first_fire_notice(const std::filesystem::path& file,
                                       const std::filesystem::path& destination, const Run& run) {
  if (read_setting_if_readable(db_, kFirstFireAt)) return;
  // Noted before it is shown, so a notification that fails isn't tried again with the next file.
  note_time(kFirstFireAt);
  // The first digest thus comes a week after this notice at the earliest.
  note_time(kWeeklyAt);
  const bool shown = show_os_notification(
      kKeptOrganized,
      {kFirstFiled, {{"file", shown_name(file)}, {"folder", shown_name(destination.parent_path())}}});
  analytics_track(run, "watcher_notice_shown", Facts{{"kind", "first_fire"}, {"shown", shown}});
}

void WatcherNotices::weekly_watcher_digest(const Run& run) {
  if (!is_digest_due()) return;
  int64_t files = 0;
  try {
    files = usage_digest_counts(db_, kWeek.count()).automation_moves;
  } catch (const DatabaseError& error) {
    log_warn("Weekly watcher notice: digest query failed: {}", error.what());
  }
  // A failed query leaves the count at 0 and ends here too. As no time is noted, the next look
  // tries again.
  if (files <= 0) return;
  note_time(kWeeklyAt);
  const bool shown = show_os_notification(kThisWeek, {kFiledThisWeek, {{"count", files}}});
  analytics_track(run, "watcher_notice_shown", Facts{{"kind", "weekly"}, {"files", files}, {"shown", shown}});
}

void WatcherNotices::watcher_notices_loop(const Run& run) {
  // The first look comes after two minutes, the later ones an hour apart.
  for (Run::Milliseconds pause = 120s; run.wait_for(pause); pause = 1h) weekly_watcher_digest(run);
}

bool WatcherNotices::is_digest_due() {
  const auto last = parse_time(read_setting_if_readable(db_, kWeeklyAt).value_or(""));
  // A time that can't be parsed counts as due.
  return !last || wall_now() - *last >= kWeek;
}

void WatcherNotices::note_time(const char* key) {
  try {
    write_setting(db_, key, time_text(wall_now()));
  } catch (const DatabaseError& error) {
    log_warn("A watcher notice may come again: {}", error.what());
  }
}

bool WatcherNotices::show_os_notification(const Sentence& title, const Sentence& body) {
  try {
    show_(title, body);
    return true;
  } catch (const Error& error) {
    log_warn("Watcher notice not shown: {}", error.what());
    return false;
  }
}

}  // namespace quorva::spaces
