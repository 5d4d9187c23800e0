#include "spaces/on_change/unfinished_files.h"

#include "os/read_lease.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

bool is_still(const std::string& path, const FileFacts& before) {
  const auto now = file_facts(path);
  return now && is_unchanged(before, *now);
}

bool was_just_written(const FileFacts& facts) {
  const auto age = wall_now() - facts.modified;
  return age >= 0s && age < 1s;
}

bool file_unchanged_after_pause(const std::string& path, const FileFacts& before, const Run& run) {
  return run.wait_for(750ms) && is_still(path, before);
}

}  // namespace

bool is_unchanged(const FileFacts& before, const FileFacts& now) {
  return now.is_same_file(before) && now.size == before.size && now.modified == before.modified;
}

bool UnfinishedFiles::is_unfinished(const std::string& path, const FileFacts& facts, const Run& run) {
  if (facts.size == 0 && is_placeholder(path)) return true;
  const Writers writers = look_for_writers(path);
  if (writers == Writers::kSome || !is_still(path, facts)) return true;
  return writers == Writers::kUnknown && was_just_written(facts) &&
         !file_unchanged_after_pause(path, facts, run);
}

// A burst of empty files shares one listing of its folder. A file that gets here is two seconds old, so a
// listing of the last second shows its download.
bool UnfinishedFiles::is_placeholder(const std::string& path) {
  if (steady_now() - downloads_since_ >= 1s) {
    downloads_ = {};
    downloads_since_ = steady_now();
  }
  return downloads_.is_placeholder(path);
}

}  // namespace quorva::spaces
