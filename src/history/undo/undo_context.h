// What one undo, one restore of everything or the check before them carries with it: how it tells that it
// goes on, and what it has found out about the person's folders.
#pragma once

#include <chrono>
#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "base/task.h"
#include "files/move/running_operations.h"
#include "files/paths/watched_folders.h"
#include "files/read/fingerprint.h"
#include "history/ledger/file_lines.h"
#include "history/undo/file_locator.h"
#include "os/file_facts.h"

namespace quorva {

struct TraceOutcome {
  enum class Kind {
    kAtTarget,     // Where the run put it.
    kMovedOn,      // Where a later run put it.
    kFound,        // In the sorted folder or a Space, by its content.
    kAlreadyHome,  // Where it came from.
    kOutside,      // By its content, but only elsewhere in the home folder: that may be a copy, so it stays.
    kNotFound,
  };
  Kind kind = Kind::kNotFound;
  std::filesystem::path path;  // Of what is not found, where the last run had put it, if that is known.
  bool is_modified = false;    // Since the program last moved it.
};

// What an undo does with one file or folder, or will do.
struct WayBack {
  enum class End {
    kNotReached,  // The undo was stopped before it.
    kBack,
    kStays,
    kDeleted,  // A copy, from _Duplicates.
    kFailed,
    kGone,  // An empty folder of no more use. It goes, or has gone.
  };
  End end = End::kNotReached;
  std::string operation_id;        // The newest of the run.
  int first = 0;                   // The first step that goes. Those before it stand.
  TraceOutcome found;              // Where it lay before.
  std::string home;                // Where it goes.
  std::string then;                // Where it will lie, if it stays in a folder that goes.
  std::optional<FileFacts> taken;  // What lies there, if it isn't free.
  bool is_kept = false;            // That can't be replaced.
  std::string waits_for = {};      // The row of the photo or the like whose place is taken.
  Sentence reason;                 // Why it stays or is gone, or what becomes of its new name.
  bool has_moved = false;

  bool leads_home() const { return end == End::kBack && found.kind != TraceOutcome::Kind::kAlreadyHome; }
  bool was_put_back() const { return end == End::kBack && has_moved; }  // Not there already.
  bool stays() const { return end == End::kStays || end == End::kFailed; }
  bool is_settled() const { return end == End::kBack || end == End::kGone || end == End::kDeleted; }
  bool is_told() const { return end != End::kNotReached && !reason.empty(); }
};

struct UndoContext {
  Run run;
  std::shared_ptr<RunningUndoState> running;  // None for checks, and for what is put back after a stop.
  std::chrono::milliseconds pause_between_reports{150};

  std::optional<FileLines> lines;                     // Read once, and kept up to date while files go back.
  std::unordered_map<FileLines::Item, WayBack> ways;  // What has become of each file and folder.
  std::unordered_set<std::string> settled_runs;       // Of which at least one file is back.
  struct Others {
    std::vector<Sentence> told = {};
    uint64_t folders = 0;  // Of these.
  };
  Others others;                          // What else goes home, or has gone: see kGoesHomeToo.
  std::optional<std::string> others_in;   // Only what lies or belongs in that folder.
  std::optional<std::string> run_folder;  // Or near what is undone in it.

  // By its path, what each file holds that was read to know it. Nothing for what can't be read.
  std::unordered_map<std::string, std::optional<ContentFingerprint>> contents;
  // Of folders in which another file lay in the place of one of theirs.
  std::unordered_map<std::string, std::multimap<int64_t, std::filesystem::path>> files_by_size;

  // By its path, to whom each belongs that was found: equal ones go to their homes one to one.
  std::unordered_map<std::string, FileLines::Item> given;

  // By its identity, what lies where the ledger has ever put a file, or taken one from.
  std::optional<std::unordered_map<std::string, std::string>> known_places;

  // By size and fingerprint, the files that runs have moved.
  std::optional<std::multimap<std::pair<int64_t, std::string>, FileLines::Item>> known_contents;

  // By its content, the first row of each file that has no identity.
  std::optional<std::unordered_multimap<std::string, int>> first_rows;

  // Where files are looked for that a person has moved; see moved_file_trace.h.
  bool looks_far = true;                              // Else only where the ledger has ever put one.
  std::vector<std::filesystem::path> standing_roots;  // The home folder, then Spaces that lie elsewhere.
  std::vector<std::filesystem::path> extra_roots;
  FileLocator locator;
  FoundFolders found_folders;                      // For the lines of the ledger.
  std::set<std::string> gone_folders;              // The identities of those that weren't found.
  std::optional<std::set<std::string>> told_gone;  // See gone_files.h.
  bool knows_more_files = false;                   // Of the found ones above: the lines have to be read anew.
  bool has_searched = false;
  bool has_read_set_aside = false;
  // Sizes and fingerprints of all copies that the duplicate finder has set aside. None if it can't be read.
  std::optional<std::set<std::pair<int64_t, std::string>>> set_aside;
};

// Side by side, as each has to be opened.
void read_contents_of(UndoContext& context, const std::vector<int>& steps);

UndoContext undo_search_roots(const Run& run, const WatchedFolders& spaces);

// The pages and the running undo hear about it.
void emit_undo_progress(UndoContext& context, std::string_view phase, uint64_t processed, uint64_t total);

}  // namespace quorva
