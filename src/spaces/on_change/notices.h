// The two desktop notifications that tell of work which nobody saw: the first file that was ever filed, and
// the count of a week. When each was given is kept in the settings. Any thread may call; nothing here fails.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva::spaces {

inline constexpr Phrase kKeptOrganized{"notice.kept_organized", "Your folder is being kept organized"};
inline constexpr Phrase kFirstFiled{
    "notice.first_filed",
    "Quorva just filed {file} into {folder}. It will keep doing this as new files arrive."};
inline constexpr Phrase kThisWeek{"notice.this_week", "This week in Quorva"};
inline constexpr Phrase kFiledThisWeek{"notice.filed_this_week",
                                       "Quorva filed {count} file automatically this week.",
                                       "Quorva filed {count} files automatically this week."};

using ShowNotification =
    std::function<void(const Sentence& title, const Sentence& body)>;  // Or throws Error.

class WatcherNotices {
 public:
  WatcherNotices(Database& db, ShowNotification show) : db_(db), show_(std::move(show)) {}

  void first_fire_notice(const std::filesystem::path& file, const std::filesystem::path& destination,
                         const Run& run);
  void weekly_watcher_digest(const Run& run);  // If it is due, and rules have filed something.
  void watcher_notices_loop(const Run& run);   // Looks every hour, until the run is stopped.

 private:
  bool is_digest_due();
  void note_time(const char* key);
  bool show_os_notification(const Sentence& title, const Sentence& body);

  Database& db_;
  const ShowNotification show_;
};

}  // namespace quorva::spaces
