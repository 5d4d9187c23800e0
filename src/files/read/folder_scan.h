// The files of a folder that a person may want sorted: counted, or shown one by one to whoever lists them.
// Both go the same way and leave out the same: what systems, tools and apps keep for themselves, hidden
// files, links, downloads that aren't finished, and checkouts of code below the chosen folder.
//
//   WalkErrorSummary errors;
//   scan_folder(folder, options, errors, [&](const WalkEntry& file) { ... });
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <system_error>
#include <vector>

#include "base/phrase.h"
#include "files/read/walk.h"
#include "json/record.h"

namespace quorva {

// What the files are wanted for. A model can't plan as many as a rule can move.
enum class ScanMode { kAi, kAiLocal, kAutomation };
template <>
inline constexpr auto json::names_of<ScanMode> = json::names<ScanMode>(
    {{ScanMode::kAi, "ai"}, {ScanMode::kAiLocal, "aiLocal"}, {ScanMode::kAutomation, "automation"}});

struct ScanOptions {
  std::optional<uint32_t> max_depth;  // Without one, only files that lie directly in the folder.
  std::optional<std::vector<std::string>> exclude_patterns;  // Parts of names of folders.
  std::optional<bool> include_hidden;
  std::optional<ScanMode> mode;
  std::optional<uint64_t> file_cap;  // Lowers the limit of the mode.

  uint64_t cap() const;
};

struct WalkError {
  std::string path;
  std::string message;
  std::optional<int32_t> os_error;
  bool permission_denied = false;
  static const json::Record record;
};

struct WalkErrorSummary {
  uint64_t count = 0;
  std::vector<WalkError> samples;  // The first few.
  static const json::Record record;
};
void log_scan_read_failure(WalkErrorSummary& summary, const std::filesystem::path& path,
                           const std::error_code& error);
// Of a file that was seen but tells nothing about itself.
void log_metadata_read_failure(WalkErrorSummary& summary, const std::filesystem::path& path,
                               const std::string& message);

struct FileCountResult {
  uint64_t total = 0;
  uint64_t cap = 0;
  bool exceeds_cap = false;
  WalkErrorSummary walk_errors;
  static const json::Record record;
};

// Whether a scan without options lists a file of that name, or enters a folder of it that is no checkout.
bool is_scanned_name(std::string_view name, FileKind kind);

inline constexpr Phrase kFolderRefused{
    "folder.refused",
    "Quorva doesn’t organize {folder}: it is {reason}. Choose an ordinary folder, such as Downloads, "
    "Documents, or one for a project.",
    Fixed("Refusing to organize {folder} — it is {reason}. Choose a regular folder like Downloads, "
          "Documents, or a project folder.")};
inline constexpr Phrase kInPackage{
    "protected.in_package",
    "a package or library that an app keeps as a single item (such as a Photos "
    "library), or inside one"};

// These throw Error when there is no such folder, or kFolderRefused when it is one that must stay as it is.
FileCountResult count_files_fast(const std::filesystem::path& folder, const ScanOptions& options);
// `pass_over` gets whatever else lies there.
void scan_folder(
    const std::filesystem::path& folder, const ScanOptions& options, WalkErrorSummary& errors,
    const std::function<void(const WalkEntry& file)>& visit,
    const std::function<void(const WalkEntry& other)>& pass_over = [](const WalkEntry&) {});

}  // namespace quorva
