// Puts back what one run has moved: newest first, each file from where it is now. The undo has an entry of
// its own in History. What can't be put back stays where it is and can be undone later.
#pragma once

#include <string>
#include <vector>

#include "db/engine/database.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/undo_context.h"
#include "history/undo/undo_records.h"

namespace quorva {

inline constexpr Phrase kNoSuchEntry{"undo.no_such_entry", "Activity has no such entry.",
                                     Fixed("History has no such entry.")};
inline constexpr Phrase kNothingRecorded{"undo.nothing_recorded", "Nothing is recorded for this entry.",
                                         Fixed("No operations found for this session.")};
inline constexpr Phrase kAlreadyUndone{"undo.already_undone", "This was already undone.",
                                       Fixed("This session has already been undone.")};
inline constexpr Phrase kSortStillRuns{"undo.sort_still_runs",
                                       "This sort is still running. Wait for it to finish, then undo it."};
inline constexpr Phrase kIsAnUndo{"undo.is_an_undo",
                                  "This entry is the undo itself, so there is nothing to undo about it. "
                                  "Undoing it would move the files back "
                                  "out to where the sort had put them. Open the sort it reversed instead."};

inline constexpr Phrase kWaitsForFolder{"undo.waits_for_folder",
                                        "Its old place lies in {folder} itself now. First take the folder "
                                        "around that place out of there, or undo "
                                        "the move that put it there."};

inline constexpr Phrase kComesBackLater{
    "undo.comes_back_later",
    "A later sort has removed the folder {folder}. It comes back when you undo that sort."};

// These throw Error when nothing can be undone; then nothing has moved.
UndoResult undo_session(Database& db, const std::string& session_id,
                        const std::vector<ConflictResolution>& resolutions, UndoContext& context);
// Those that never came to their end: the next one finishes them.
void close_earlier_undos(Database& db, const std::string& session_id);

// For a run that was stopped: puts back what it had moved, silently, under the stopped run's own place in
// files/move/running_operations.h. The run's entry is closed first.
UndoResult rollback_session_via_undo(Database& db, const std::string& session_id);

// Throws Error if this entry is one.
void refuse_undo_of_undo(Database& db, const std::string& session_id);

// Reads the ledger, and answers the steps of a run, oldest first. A person may have taken files back to their
// sorted places: then exactly the moves stand again that had led there, whichever runs they belong to.
std::vector<int> read_steps_of(Database& db, const std::string& session_id, UndoContext& context);

// Whether anything is left to undo of them.
bool has_standing_moves(Database& db, const FileLines& lines, const std::vector<int>& steps);

}  // namespace quorva
