#include "knowledge/reading/known_names.h"

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/engine/quick_commits.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"

namespace quorva {

namespace {
constexpr size_t kStoredTogether = 1000;
}

void KnownNames::add(const std::string& path) {
  const std::string_view name = search_name(path);
  if (name.starts_with('.') || is_system_junk_file(name) || to_valid_utf8(path) != path) return;
  paths_.push_back(path);
  if (paths_.size() == kStoredTogether) store();
}

void KnownNames::store() {
  if (paths_.empty()) return;
  const Connection db(database_);
  const QuickCommits quick(db);
  db.transaction([&] {
    for (const std::string& path : paths_) {
      const auto added =
          db.try_run("INSERT OR IGNORE INTO file_search (path, name) VALUES (?, ?)", path, search_name(path));
      if (new_paths_ && added.value_or(0) > 0) new_paths_->push_back(path);
    }
  });
  paths_.clear();
}

std::vector<std::string> learn_names_below(Database& database, const std::string& folder, const Run& run) {
  std::vector<std::string> new_paths;
  KnownNames names(database, &new_paths);
  try {
    walk(folder, {}, [&](const WalkEntry& entry) {
      if (run.stopped()) return WalkStep::kStop;
      if (entry.error || entry.name().starts_with('.')) return WalkStep::kSkip;
      if (entry.kind == FileKind::kFile) names.add(entry.path.native());
      return WalkStep::kOn;
    });
    names.store();
  } catch (const DatabaseError& error) {
    log_warn("[search-index] some names are not known yet: {}", error.what());
  }
  return new_paths;
}

}  // namespace quorva
