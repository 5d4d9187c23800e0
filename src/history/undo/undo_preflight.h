// What an undo would find on the disk: for each file where it is now, and whether its old place is taken.
// Changes nothing but what History shows about this check.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/undo/folder_now.h"
#include "history/undo/undo_context.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

// What lies where a file should come back to.
struct PathConflict {
  std::string existing_file_path;
  std::optional<uint64_t> existing_file_size;  // Folders have none.
  bool must_stay = false;                      // It can't be replaced.
  static const json::Record record;
};
PathConflict conflict_with(const std::string& path, const FileFacts& facts, bool must_stay);

enum class PreflightStatus { kOk, kModified, kMovedOn, kFound, kMissing, kConflict };
template <>
inline constexpr auto json::names_of<PreflightStatus> = json::names<PreflightStatus>({
    {PreflightStatus::kOk, "ok"},
    {PreflightStatus::kModified, "modified_externally"},
    {PreflightStatus::kMovedOn, "moved_by_later_sort"},
    {PreflightStatus::kFound, "traced_and_found"},
    {PreflightStatus::kMissing, "missing"},
    {PreflightStatus::kConflict, "conflict"},
});

struct PreflightEntry {
  std::string operation_id;
  std::string file_name;
  std::string recorded_target;                      // Of what lies outside the sorted folder, the last one.
  std::optional<std::string> actual_location = {};  // Only when it is another.
  std::string undo_destination;
  PreflightStatus status = PreflightStatus::kOk;
  std::optional<PathConflict> conflict_detail = {};
  // "found_elsewhere", "deleted_from_duplicates", or "must_stay": it is there, and a warning tells why, if it
  // doesn't wait for another.
  std::optional<std::string> missing_reason = {};
  Sentence why_it_stays = {};  // Of what must stay, or wasn't found though something has its place.
  // The operation of its photo or the like. One answer holds for both.
  std::optional<std::string> waits_for = {};
  bool is_folder = false;
  bool is_modified = false;  // Also when it was moved on since.
  static const json::Record record;
};

inline constexpr Phrase kAlreadyUndoneOn{
    "undo.already_undone_on", "This was already undone on {when}.",
    Fixed("This was already undone on {when}. {count} file is back where it was.",
          "This was already undone on {when}. {count} files are back where they were.")};

inline constexpr Phrase kModifiedSince{"undo.modified_since", "{file} was modified since sorting"};
inline constexpr Phrase kMovedOnTo{"undo.moved_on_to", "{file} was moved by a later sort (now at {place})"};
// Its folder goes back, and what stays in it goes along.
inline constexpr Phrase kStaysInFolder{"undo.stays_in_folder",
                                       "{file} can't go back yet. It stays in its folder, and will lie here: "
                                       "{place}"};

struct PreflightResult {
  std::string session_id;
  std::optional<bool> cancelled;  // Not told when there is nothing to undo.
  bool can_proceed = false;
  bool is_top_of_stack = false;  // No later run can still be undone.
  uint64_t total_operations = 0;
  uint64_t others = 0;  // What else goes home: see kGoesHomeToo.
  std::optional<FolderNow> folder_now;
  std::vector<PreflightEntry> operations;
  std::vector<Sentence> blockers;
  std::vector<Sentence> warnings;
  static const json::Record record;
};

// Throws Error when the entry can't be undone at all.
PreflightResult preflight_undo_session(Database& db, const std::string& session_id, UndoContext& context);

}  // namespace quorva
