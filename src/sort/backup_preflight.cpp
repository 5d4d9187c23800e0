/*
 * Sums up what the files a plan would move take in a backup and holds the total against the limit
 * from the database. Free space is looked at only when the total is over that limit, since only
 * then does an override come into question.
 */
#include "sort/backup_preflight.h"

#include <set>

#include "files/backups.h"
#include "files/presort_backup.h"
#include "sort/planned_moves.h"

namespace quorva {

BackupPreflight preflight_sort_backup(Database& db, const std::vector<SortingPlan>& plan,
                                      const std::filesystem::path& folder) {
  BackupPreflight answer;
  answer.limit_bytes = backup_size_limit(db);
  FileNameIndex files(folder);
  const auto sources = files_to_move(plan, files);
  // The set lets a path that is listed twice count once in both totals.
  for (const auto& source : std::set(sources.begin(), sources.end())) {
    const auto size = size_in_backup(source);
    if (!size) continue;
    answer.total_bytes += *size;
    ++answer.file_count;
  }
  if (answer.file_count == 0) {
    answer.skip_cause = "nothing_to_back_up";
  } else if (answer.limit_bytes && answer.total_bytes > *answer.limit_bytes) {
    // A total equal to the limit still fits.
    answer.skip_cause = "too_large";
    answer.free_bytes = backup_free_space();
    answer.override_blocked = backup_preflight_verdict(answer.total_bytes, answer.free_bytes);
    answer.can_override = !answer.override_blocked;
  }
  answer.will_back_up = !answer.skip_cause;
  return answer;
}

}  // namespace quorva
