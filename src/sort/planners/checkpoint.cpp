/*
 * Keeps a sort's progress in one JSON file, named by a SHA-256 over what makes up the sort, and
 * reads it back. Loading clears out old files first, then checks version, key, counts and age; a
 * file that fails a check or can't be parsed is deleted, and the caller gets nothing. The writer
 * keeps finished rows as JSON text between saves, so a save converts just the new rows but still
 * writes the whole file.
 */
#include "sort/planners/checkpoint.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

constexpr uint64_t kResumeWindow = 24 * 60 * 60;  // Seconds.

// The file. What its first version did not have stands at the end, and only when there is any.
struct SortCheckpoint {
  uint32_t version = 1;
  std::string key;
  uint64_t total_files = 0;
  uint64_t files_done = 0;
  uint64_t batches_done = 0;
  std::vector<SortingPlan> plan;
  std::vector<std::string> new_folders;
  std::string app_version;
  uint64_t created_at_unix = 0;
  std::vector<LeftInPlaceItem> left_in_place;
  uint64_t skipped = 0;
  static const json::Record record;
};
// The order matters to save(), which looks for the first "plan":[ in the text: a field with free
// text must not move in front of it. That field must also be written when it is empty, so it can't
// take omit_empty().
const json::Record SortCheckpoint::record{
    "SortCheckpoint",
    json::field("version", &SortCheckpoint::version),
    json::field("key", &SortCheckpoint::key),
    json::field("total_files", &SortCheckpoint::total_files),
    json::field("files_done", &SortCheckpoint::files_done),
    json::field("batches_done", &SortCheckpoint::batches_done),
    json::field("plan", &SortCheckpoint::plan),
    json::field("new_folders", &SortCheckpoint::new_folders),
    json::field("app_version", &SortCheckpoint::app_version),
    json::field("created_at_unix", &SortCheckpoint::created_at_unix).defaulted(),
    json::field("left_in_place", &SortCheckpoint::left_in_place).defaulted().omit_empty(),
    json::field("skipped", &SortCheckpoint::skipped).defaulted().omit_empty(),
};

fs::path sort_checkpoint_path(const std::string& key) {
  return private_folder() / "sort_checkpoints" / (key + ".json");
}

// A creation time in the future gives age 0 instead of wrapping round to a huge number: with now
// 100 and created 130 it is 100 - min(100, 130) = 0.
uint64_t age_of(const SortCheckpoint& checkpoint) {
  const uint64_t now = std::max<int64_t>(unix_seconds(), 0);
  return now - std::min(now, checkpoint.created_at_unix);
}

// Whether the file belongs to this sort and can still be used.
bool is_usable(const SortCheckpoint& checkpoint, const std::string& key, uint64_t total_files) {
  if (checkpoint.version != 1 || checkpoint.key != key) return false;
  if (checkpoint.total_files != total_files || checkpoint.files_done > total_files) {
    log_warn("sort_checkpoint: inconsistent counts (files_done={}, total={}, expected total={}); discarding",
             checkpoint.files_done, checkpoint.total_files, total_files);
    return false;
  }
  if (const uint64_t age = age_of(checkpoint); age > kResumeWindow) {
    log_info("sort_checkpoint: {}s old, past the resume window; discarding", age);
    return false;
  }
  return true;
}

void remove_old_checkpoints() {
  const auto oldest = fs::file_time_type::clock::now() - std::chrono::seconds(kResumeWindow);
  try {
    for (const fs::directory_entry& file : fs::directory_iterator(private_folder() / "sort_checkpoints")) {
      std::error_code gone;
      // On failure last_write_time returns the smallest time there is, which would pass as old; so
      // the error is looked at after the call, and such a file is left alone.
      if (file.last_write_time(gone) < oldest && !gone) fs::remove(file, gone);
    }
  } catch (const std::exception&) {
    // There is no such folder before the first one, and no home folder in some places.
  }
}

}  // namespace

std::string sort_checkpoint_key(std::string_view prompt, bool rename,
                                std::span<const std::string> allowed_folders,
                                std::span<const std::string> file_paths,
                                std::span<const std::string> circumstances) {
  std::string sort;
  // The zero byte ends each part, so that "ab", "c" and "a", "bc" give different texts, and with
  // them different keys.
  const auto add = [&sort](std::string_view text) { sort.append(text).push_back('\0'); };
  add("v1");
  add(prompt);
  add(rename ? "rename" : "norename");
  std::ranges::for_each(allowed_folders, add);
  add("");
  add("files");
  std::ranges::for_each(file_paths, add);
  if (!circumstances.empty()) add("");
  std::ranges::for_each(circumstances, add);
  return hex(sha256(sort));
}

std::optional<PreviewRunState> load_sort_checkpoint(const std::string& key, uint64_t total_files) {
  remove_old_checkpoints();
  std::optional<std::string> text;
  try {
    text = read_file(sort_checkpoint_path(key));
  } catch (const Error&) {
    return std::nullopt;
  }
  if (!text) return std::nullopt;
  try {
    auto checkpoint = json::from_json<SortCheckpoint>(*text);
    if (is_usable(checkpoint, key, total_files)) {
      // Without a planned row nothing is resumed, even if files were left in place. The file stays
      // on disk then, as it did pass the checks.
      if (checkpoint.files_done == 0 || checkpoint.plan.empty()) return std::nullopt;
      return PreviewRunState{std::move(checkpoint.plan), std::move(checkpoint.left_in_place),
                             checkpoint.files_done,      checkpoint.batches_done,
                             checkpoint.skipped,         std::nullopt};
    }
  } catch (const json::ReadError& error) {
    log_warn("sort_checkpoint: corrupt file ({}); discarding", error.what());
  }
  // Reached by files that is_usable refuses and by those that can't be parsed.
  delete_sort_checkpoint(key);
  return std::nullopt;
}

void delete_sort_checkpoint(const std::string& key) {
  try {
    std::error_code ignored;
    fs::remove(sort_checkpoint_path(key), ignored);
  } catch (const Error&) {
    // There is no home folder, so there is no file.
  }
}

SortCheckpointWriter::SortCheckpointWriter(std::string key, uint64_t total_files)
    : key_(std::move(key)), total_files_(total_files) {}

void SortCheckpointWriter::save(const PreviewRunState& state) {
  if (state.message) return;
  // Needs at least as many rows as at the last save, in the same order. With 40 written and 55
  // now, it converts rows 40 to 54. After a resume the new writer starts at 0, so its first save
  // takes in the loaded rows and their folders too.
  for (const SortingPlan& row : std::span(state.rows).subspan(rows_written_)) {
    if (!rows_.empty()) rows_ += ',';
    rows_ += json::to_json_string(with_plain_reason(row));
    folders_.insert(row.target_folder);
  }
  rows_written_ = state.rows.size();

  // Unlike the rows, this list is converted anew at each save, so it may change freely in between.
  std::vector<LeftInPlaceItem> left_in_place;
  std::ranges::transform(state.left_in_place, std::back_inserter(left_in_place),
                         with_plain_reason<LeftInPlaceItem>);
  const SortCheckpoint without_rows{
      .key = key_,
      .total_files = total_files_,
      .files_done = state.files_done,
      .batches_done = state.batches_done,
      .plan = {},
      .new_folders = {folders_.begin(), folders_.end()},
      .app_version = QUORVA_VERSION,
      .created_at_unix = static_cast<uint64_t>(std::max<int64_t>(unix_seconds(), 0)),
      .left_in_place = std::move(left_in_place),
      .skipped = state.skipped,
  };
  std::string text = json::to_json_string(without_rows);
  constexpr std::string_view kPlan = R"("plan":[)";  // No text stands before it that could say the same.
  // The plan in without_rows is empty, so the text holds "plan":[] and the rows go between the
  // brackets.
  text.insert(text.find(kPlan) + kPlan.size(), rows_);
  try {
    write_file(sort_checkpoint_path(key_), text);
  } catch (const Error& error) {
    log_warn("sort_checkpoint: write failed: {}", error.what());
  }
}

}  // namespace quorva
