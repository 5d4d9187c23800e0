/*
 * Decides which files of a folder a sort may take, and either counts them or hands them to a
 * callback. The count is the same scan with a visitor that adds one, so the two can't disagree. A
 * scan first refuses folders that must stay as they are, then filters the chosen folder's own name
 * at depth 0, then filters each entry that the walk shows. Read errors don't end it: they are
 * gathered in a summary that belongs to the caller.
 */
#include "files/read/folder_scan.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/error.h"
#include "base/log.h"
#include "base/paths.h"
#include "files/paths/protected_folders.h"
#include "files/paths/skip_rules.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// Bounds the samples and not the count: after 12 failures a summary has a count of 12 and the
// first 5 errors.
constexpr size_t kMostSamples = 5;

// The package that the folder is or lies in keeps its files together.
std::optional<Phrase> package_explanation(const fs::path& folder) {
  return is_app_library_folder(folder) ? std::optional(kInPackage) : std::nullopt;
}

void check_may_be_sorted(const fs::path& folder) {
  check_folder_exists(folder);
  std::error_code unknown;
  // Checks the path as given and again with links resolved, so a harmless-looking link to a
  // protected folder is refused too. The error code keeps `canonical` from throwing where it can't
  // resolve the path.
  for (const fs::path& place : {folder, fs::canonical(folder, unknown)}) {
    auto reason = classify_protected_folder(place);
    if (!reason) reason = package_explanation(place);
    if (!reason) continue;
    log_warn("Refusing to scan {} — it is {}", folder.native(), reason->fixed.text());
    throw Error(kFolderRefused, {{"folder", folder.native()}, {"reason", *reason}});
  }
}

// Whether the scan goes into the folder. The chosen one, at depth 0, may be called "Recovery" or "build", or
// be a set of duplicates: the person means the files in it.
bool keeps_folder(std::string_view name, uint32_t depth, const ScanOptions& options) {
  if (depth > 0 && (is_protected_system_folder(name) || is_hidden_or_junk_name(name) ||
                    is_reserved_folder_name(name) || is_app_library_name(name))) {
    return false;
  }
  // The patterns hold at depth 0 as well, so a chosen folder whose own name contains one yields
  // nothing. They are plain parts of names and heed letter case: "node" shuts out "node_modules"
  // and "my-node", but not "Node".
  return !options.exclude_patterns || std::ranges::none_of(*options.exclude_patterns, [&](const auto& part) {
    return name.find(part) != std::string_view::npos;
  });
}

// The test for hidden names comes first and spares no depth: a chosen folder ".config" is scanned
// only with `include_hidden`. That option lifts this one test; the junk rules still apply. Links
// and other kinds fall through to the last line, which accepts files only.
bool scan_entry_filter(std::string_view name, FileKind kind, uint32_t depth, const ScanOptions& options) {
  if (name.starts_with('.') && !options.include_hidden.value_or(false)) return false;
  if (kind == FileKind::kFolder) return keeps_folder(name, depth, options);
  return kind == FileKind::kFile && !is_system_junk_file(name) && !is_hidden_or_junk_name(name);
}

void add(WalkErrorSummary& summary, WalkError error) {
  ++summary.count;
  if (summary.samples.size() < kMostSamples) summary.samples.push_back(std::move(error));
}

}  // namespace

// A `file_cap` of 0 counts as none, and one above the mode's limit has no effect: under
// `kAiLocal`, 200 gives 200 and 60,000 gives 50,000. Without a mode the limit is 8,000, as for
// `kAi`.
uint64_t ScanOptions::cap() const {
  uint64_t most = 8'000;
  if (mode == ScanMode::kAiLocal) most = 50'000;
  if (mode == ScanMode::kAutomation) most = 1'000'000;
  return file_cap.value_or(0) == 0 ? most : std::min(*file_cap, most);
}

void log_scan_read_failure(WalkErrorSummary& summary, const fs::path& path, const std::error_code& error) {
  log_warn("Scan could not read {}: {}", path.native(), error.message());
  const bool is_denied = error == std::errc::permission_denied || error == std::errc::operation_not_permitted;
  add(summary, {path.native(), error.message(), error.value(), is_denied});
}

void log_metadata_read_failure(WalkErrorSummary& summary, const fs::path& path, const std::string& message) {
  log_warn("Failed to read metadata for {}: {}", path.native(), message);
  add(summary, {path.native(), message, std::nullopt, false});
}

bool is_scanned_name(std::string_view name, FileKind kind) {
  // Depth 1 brings in the name rules for folders, which depth 0 would leave out.
  return scan_entry_filter(name, kind, 1, {});
}

FileCountResult count_files_fast(const fs::path& folder, const ScanOptions& options) {
  FileCountResult result;
  result.cap = options.cap();
  // The cap doesn't end the count, so `total` may go far beyond it. Exactly as many files as the
  // cap still fit.
  scan_folder(folder, options, result.walk_errors, [&](const WalkEntry&) { ++result.total; });
  result.exceeds_cap = result.total > result.cap;
  return result;
}

void scan_folder(const fs::path& folder, const ScanOptions& options, WalkErrorSummary& errors,
                 const std::function<void(const WalkEntry& file)>& visit,
                 const std::function<void(const WalkEntry& other)>& pass_over) {
  check_may_be_sorted(folder);
  const std::string_view name = last_name(folder.native()).value_or("");
  // Ends without a call to either callback, so a count gives 0 and no error.
  if (!scan_entry_filter(name, FileKind::kFolder, 0, options)) return;
  const uint32_t max_depth = options.max_depth.value_or(1);
  walk(folder, {.max_depth = max_depth}, [&](const WalkEntry& entry) {
    if (entry.error) log_scan_read_failure(errors, entry.path, entry.error);
    // An entry with an error is logged above and then passed over. A folder at the last depth is
    // passed over too, since the walk won't enter it: with a `max_depth` of 1, that is each folder
    // directly inside. `is_checkout` is asked last, only of folders that would be entered.
    const bool is_wanted =
        !entry.error && scan_entry_filter(entry.name(), entry.kind, entry.depth, options) &&
        (entry.kind == FileKind::kFile || (entry.depth < max_depth && !is_checkout(entry.path)));
    if (!is_wanted) {
      pass_over(entry);
      return WalkStep::kSkip;
    }
    // A folder that is entered goes to neither callback; what lies in it follows as entries of its
    // own.
    if (entry.kind == FileKind::kFile) visit(entry);
    return WalkStep::kOn;
  });
}

const json::Record WalkError::record{
    "WalkError",
    json::field("path", &WalkError::path),
    json::field("message", &WalkError::message),
    json::field("os_error", &WalkError::os_error),
    json::field("permission_denied", &WalkError::permission_denied),
};

const json::Record WalkErrorSummary::record{
    "WalkErrorSummary",
    json::field("count", &WalkErrorSummary::count),
    json::field("samples", &WalkErrorSummary::samples),
};

const json::Record FileCountResult::record{
    "FileCountResult",
    json::field("total", &FileCountResult::total),
    json::field("cap", &FileCountResult::cap),
    json::field("exceeds_cap", &FileCountResult::exceeds_cap),
    json::field("walk_errors", &FileCountResult::walk_errors),
};

}  // namespace quorva
