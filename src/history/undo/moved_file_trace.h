// Where a file is now that a run has moved, so that it can be put back. Usually it lies where the run put it.
// Else History tells where later runs took it, and what a person has moved is recognized by its identity (see
// ledger/identity.h) or its content. Never another file: when in doubt, the file counts as not found.
#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "history/undo/undo_context.h"

namespace quorva {

// Looks everywhere. The context has the lines of the ledger.
TraceOutcome find_moved_file(Database& db, UndoContext& context, int step);

// Where these steps lead, outside the folders that are searched anyway.
void add_search_roots(UndoContext& context, const std::vector<int>& steps);

// The next files are those of these steps. Folders around them may be lost, see below.
[[nodiscard]] bool look_for_files_of(Database& db, UndoContext& context, const std::vector<int>& steps);

// Files whose places others had when a run took these away from there. True when some are elsewhere: then,
// too, the lines must be read anew.
[[nodiscard]] bool find_replaced_files(UndoContext& context, const std::vector<int>& steps);

// The folders that the runs of these steps have made or removed. They go, or come back, with the runs.
std::unordered_set<std::string> folders_of_runs(const FileLines& lines, const std::vector<int>& steps);

// Those that a person has moved elsewhere are looked for when one of them is needed. True when some are
// found: then the lines of the ledger must be read anew.
[[nodiscard]] bool find_lost_folders(Database& db, UndoContext& context,
                                     const std::function<bool(const std::string& folder)>& is_needed);

// From now on the ledger knows the files and folders that have taken the place of others, as copies do.
// Before anything moves. A check doesn't do that, as the person may still get back what they have deleted.
void keep_identities(Database& db, FoundFolders& found);

// The file that this row of the ledger had moved, and no other of that name. Folders are all alike.
bool is_recorded(const FileLines::Step& step, const std::filesystem::path& path);
// Some of the files that lay in the folder when it was moved last. Those that runs have taken out count, too.
// One that was empty may hold what runs have put there, but not only a person's own files.
bool holds_what_it_held(const FileLines& lines, FileLines::Item folder, const std::filesystem::path& place);
bool is_content_of(const FileLines::Step& step, const std::optional<ContentFingerprint>& content);

// Whether a later run has brought it where it is, alone or with a folder above it.
bool was_moved_on(const FileLines& lines, int step);

// By a person, out of the folder that its run had sorted: it stays there, though a later run may have moved
// it on.
bool was_taken_out(const UndoContext& context, int step);
bool may_be_taken_out(const FileLines& lines, FileLines::Item item);  // Tells at once of nearly all files.
// What had brought it to where the person took it from. Others may have moved it elsewhere since.
int step_before_taken_out(const UndoContext& context, int step);

// Of a folder that isn't there: whether a run that still stands has removed it, or one that had made it was
// undone. Else a person has deleted it.
bool is_away_with_run(const FileLines& lines, FileLines::Item folder);
bool was_removed_since(const FileLines& lines, FileLines::Item folder);  // The first of both.

// How many files these operations of one run have moved: one that was merged and then sorted counts once.
size_t count_moved_files(const std::vector<FileOperation>& operations);

// Whether a file, or the folder that was moved, lies there.
bool is_there(const std::filesystem::path& path, bool is_folder);
// Of a file that is found nowhere: whether it was a copy that was set aside. Such copies are there to be
// deleted, so nothing is missing. Where files have no identity, it may still lie anywhere.
bool is_deleted_from_duplicates(const FileLines& lines, int step);

// The folder just below the root of its volume, or that root for what lies directly in it.
std::optional<std::filesystem::path> volume_top_folder(const std::filesystem::path& path);

}  // namespace quorva
