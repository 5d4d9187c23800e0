/*
 * Keeps the facts of files in two generations, so that old ones can go without a record of their
 * age.
 */
#include "spaces/on_change/memos.h"

#include "spaces/on_change/unfinished_files.h"

namespace quorva::spaces {
namespace {

constexpr size_t kFilesInOneHalf = 50'000;

// A path can't hold a zero byte, so the two parts can't run into each other.
std::string key_of(const std::string& space_id, const std::string& path) {
  return path + '\0' + space_id;
}

}  // namespace

bool RulesRanMemo::rules_already_ran(const std::string& space_id, const std::string& path,
                                     const FileFacts& facts) const {
  const std::string key = key_of(space_id, path);
  // Newer first, because the older half may still hold outdated facts of the same path.
  for (const Files* files : {&newer_, &older_}) {
    if (const auto seen = files->find(key); seen != files->end()) return is_unchanged(seen->second, facts);
  }
  return false;
}

void RulesRanMemo::note(const std::string& space_id, const std::string& path, const FileFacts& facts) {
  if (newer_.size() == kFilesInOneHalf) older_ = std::exchange(newer_, {});
  newer_.insert_or_assign(key_of(space_id, path), facts);
}

}  // namespace quorva::spaces
