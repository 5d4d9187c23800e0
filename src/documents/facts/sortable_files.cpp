#include "documents/facts/sortable_files.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "base/log.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

struct FoundFile {
  fs::path path;
  FileDetails details;
};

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
      if (file.details.modified <= files_.front().details.modified) return;
      std::ranges::pop_heap(files_, is_newer);
      files_.pop_back();
    }
    files_.push_back(std::move(file));
    std::ranges::push_heap(files_, is_newer);
  }

  bool is_full() const { return files_.size() == most_; }

  std::vector<FoundFile> take() {
    std::ranges::sort_heap(files_, is_newer);
    return std::move(files_);
  }

 private:
  const size_t most_;
  std::vector<FoundFile> files_;
};

const char* name_of(ScanMode mode) {
  if (mode == ScanMode::kAutomation) return "Automation";
  return mode == ScanMode::kAiLocal ? "AiLocal" : "Ai";
}

}  // namespace

FileScanResult get_files_for_sorting(const fs::path& folder, const ScanOptions& options, FileOrder order) {
  FileScanResult result;
  result.cap = options.cap();
  NewestFiles newest(result.cap);
  scan_folder(folder, options, result.walk_errors, [&](const WalkEntry& file) {
    ++result.total_scanned;
    const bool is_full = order == FileOrder::kByName ? result.files.size() == result.cap : newest.is_full();
    result.truncated |= is_full;
    if (is_full && order == FileOrder::kByName) return;
    const auto details = file_details(file.path);
    if (!details) {
      log_metadata_read_failure(result.walk_errors, file.path, last_error().message());
    } else if (order == FileOrder::kByName) {
      result.files.push_back(file_entries_for_sorting(file.path, *details));
    } else {
      newest.add({file.path, *details});
    }
  });
  for (const FoundFile& file : newest.take()) {
    result.files.push_back(file_entries_for_sorting(file.path, file.details));
  }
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
};

}  // namespace quorva
