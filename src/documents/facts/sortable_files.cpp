/*
 * Lists the files of a folder that a sort may move, up to a cap, and counts what had to stay out.
 * The walk comes first and merely picks paths: the first ones by name, or the newest by way of a
 * heap. If there were too many, the choice is then cut to whole groups and the rest is counted
 * folder by folder. Only after that are the chosen files described, on several threads, and
 * sidecars linked to their owners, which needs the described names.
 */
#include "documents/facts/sortable_files.h"

#include <algorithm>
#include <functional>
#include <map>
#include <tuple>
#include <unordered_set>
#include <utility>

#include "base/log.h"
#include "base/thread.h"
#include "files/move/file_groups.h"
#include "files/paths/sidecars.h"
#include "files/paths/skip_rules.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

struct FoundFile {
  fs::path path;
  FileDetails details;
};

// The path decides between files of the same time, so the order doesn't depend on how the walk met
// them.
bool is_newer(const FoundFile& one, const FoundFile& other) {
  return std::tie(one.details.modified, one.path.native()) >
         std::tie(other.details.modified, other.path.native());
}

// Keeps the newest files of all that it is given. The oldest of them lies in front, where it is replaced.
class NewestFiles {
 public:
  explicit NewestFiles(size_t most) : most_(most) {}

  void add(FoundFile file) {
    if (is_full()) {
      // A file as old as the oldest one kept doesn't replace it.
      if (file.details.modified <= files_.front().details.modified) return;
      // Moves the oldest to the back, where it can be removed. As the heap is ordered by is_newer,
      // its front is the file that comes last in that order.
      std::ranges::pop_heap(files_, is_newer);
      files_.pop_back();
    }
    files_.push_back(std::move(file));
    std::ranges::push_heap(files_, is_newer);
  }

  bool is_full() const { return files_.size() == most_; }

  std::vector<FoundFile> take() {
    // Leaves the newest in front. The collection is empty afterwards.
    std::ranges::sort_heap(files_, is_newer);
    return std::move(files_);
  }

 private:
  const size_t most_;
  std::vector<FoundFile> files_;
};

// The first of them, as many as there is room for. A photo and its edits come in together, or not at all.
std::vector<std::string> without_parted(const std::vector<std::string>& files, size_t most) {
  FileGroups groups;
  std::vector<std::string> whole;
  std::unordered_set<std::string> seen;
  for (const std::string& file : files) {
    const fs::path owner = groups.owner_of(file).value_or(file);
    // The group was dealt with when its first member came up.
    if (!seen.insert(owner).second) continue;
    std::vector<fs::path> group = groups.companions_of(owner);
    group.insert(group.begin(), owner);
    // A group that doesn't fit is passed over, but a smaller one after it may still go in. With
    // room for 3 and 2 taken, a photo with one edit stays out and a single file gets the last
    // place.
    if (whole.size() + group.size() <= most) whole.insert(whole.end(), group.begin(), group.end());
  }
  return whole;
}

// Asks the disk about many files side by side: most of a listing's time goes into those calls.
void describe_files(const std::vector<std::string>& paths, FileScanResult& result) {
  constexpr size_t kFilesAtOnce = 64;
  std::vector<FileMetadata> files(paths.size());
  // Each file counts as failed until it has been described.
  std::vector<std::error_code> errors(paths.size(), std::make_error_code(std::errc::io_error));
  const auto describe_some = [&](size_t part) {
    for (size_t i = part * kFilesAtOnce; i < std::min(paths.size(), (part + 1) * kFilesAtOnce); ++i) {
      const fs::path path = paths[i];
      const auto details = file_details(path);
      // Taken at once, before another call can overwrite the system's error.
      const std::error_code error = details ? std::error_code() : last_error();
      if (details) files[i] = file_entries_for_sorting(path, *details);
      errors[i] = error;
    }
  };
  // Rounded up, so that the last few files get a part too: 130 paths make 3 parts, the last with 2
  // files. Each part writes to its own places in the two lists and needs no lock; the shared error
  // summary is left until all are done.
  share_work("listing", (paths.size() + kFilesAtOnce - 1) / kFilesAtOnce, describe_some);

  for (size_t i = 0; i < paths.size(); ++i) {
    if (errors[i]) log_metadata_read_failure(result.walk_errors, paths[i], errors[i].message());
  }
  // An empty path marks a file that couldn't be described. The others keep their order.
  std::erase_if(files, [](const FileMetadata& file) { return file.path.empty(); });
  result.files = std::move(files);
}

void find_owners(std::vector<FileMetadata>& files) {
  FileGroups groups;
  for (FileMetadata& file : files) {
    if (sidecar_of(file.name)) file.belongs_to = groups.owner_of(file.path);
  }
}

const char* name_of(ScanMode mode) {
  if (mode == ScanMode::kAutomation) return "Automation";
  return mode == ScanMode::kAiLocal ? "AiLocal" : "Ai";
}

}  // namespace

FileScanResult get_files_for_sorting(const fs::path& folder, const ScanOptions& options, FileOrder order) {
  FileScanResult result;
  result.cap = options.cap();
  NewestFiles newest(result.cap);
  std::vector<std::string> chosen;  // As texts: a path is much dearer to copy.
  std::map<std::string, uint64_t, std::less<>> in_folders;
  const auto visit = [&](const WalkEntry& file) {
    ++result.total_scanned;
    if (file.depth > 1) ++in_folders[file.path.parent_path()];
    // Asked before this file is added, so a folder with exactly as many files as the cap isn't
    // truncated; the next one makes it so.
    result.truncated |= chosen.size() == result.cap || newest.is_full();
    if (order == FileOrder::kByName) {
      if (!result.truncated) chosen.push_back(file.path.native());
    } else if (const auto details = file_details(file.path)) {
      newest.add({file.path, *details});
    } else {
      log_metadata_read_failure(result.walk_errors, file.path, last_error().message());
    }
  };
  scan_folder(folder, options, result.walk_errors, visit, [&](const WalkEntry& other) {
    // Junk by name but not hidden by a dot is what counts as an unfinished download.
    if (other.kind == FileKind::kFile && is_hidden_or_junk_name(other.name()) &&
        !other.name().starts_with('.'))
      ++result.unfinished;
    const std::string folder = other.path.parent_path();
    // Comparing with the last entry alone is enough to leave out repeats that follow one another.
    if (other.depth > 1 && (result.never_empty.empty() || result.never_empty.back() != folder))
      result.never_empty.push_back(folder);
  });
  // Adds nothing when ordered by name, since the heap was never filled.
  for (const FoundFile& file : newest.take()) chosen.push_back(file.path.native());
  if (result.truncated) {
    chosen = without_parted(chosen, result.cap);
    for (const std::string& file : chosen) {
      // Files directly in the scanned folder have no count here, hence the check for end(). With 5
      // files in a subfolder and 3 of them chosen, 2 are left; they stay behind, so that folder
      // won't become empty.
      const auto around = in_folders.find(std::string_view(file).substr(0, file.rfind('/')));
      if (around != in_folders.end()) --around->second;
    }
    for (const auto& [folder, left] : in_folders) {
      result.beyond_cap_in_folders += left;
      if (left > 0) result.never_empty.push_back(folder);
    }
  }
  describe_files(chosen, result);
  find_owners(result.files);
  log_info("Found {} files for sorting in {} (mode={}, cap={}, scanned={}, truncated={}, walk_errors={})",
           result.files.size(), folder.native(), name_of(options.mode.value_or(ScanMode::kAi)), result.cap,
           result.total_scanned, result.truncated, result.walk_errors.count);
  return result;
}

const json::Record FileScanResult::record{
    "FileScanResult",
    json::field("files", &FileScanResult::files),
    json::field("total_scanned", &FileScanResult::total_scanned),
    json::field("truncated", &FileScanResult::truncated),
    json::field("cap", &FileScanResult::cap),
    json::field("walk_errors", &FileScanResult::walk_errors),
    json::field("never_empty", &FileScanResult::never_empty).omit_empty(),
    json::field("beyond_cap_in_folders", &FileScanResult::beyond_cap_in_folders).omit_empty(),
    json::field("unfinished", &FileScanResult::unfinished),
};

}  // namespace quorva
