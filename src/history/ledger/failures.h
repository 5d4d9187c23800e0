// Why History can't be read or written, why a file can't go back to where it was, and what a person hears
// before that. Why one move failed is told by ledger/ledger_run.h.
#pragma once

#include <string_view>
#include <utility>

#include "db/or_throw.h"
#include "history/ledger/ledger_run.h"

namespace quorva {

// The first text is for the person. The one in Fixed is for logs and other programs, and begins
// with `details`, which read_history fills in.
inline constexpr Phrase kHistoryUnreadable{"history.unreadable", "Activity could not be read: {cause}",
                                           Fixed("{details}: {cause}")};
// Fits only before the first move, because it promises the person that nothing was moved.
inline constexpr Phrase kUndoNotRecorded{
    "undo.not_recorded", "This could not be recorded in Activity, so nothing was moved: {cause}",
    Fixed("{details}: {cause}")};  // Nothing has moved.
// For a failure after the moves: the files are back, while the ledger still has their rows as not
// undone. It takes no facts, so neither text tells a cause.
inline constexpr Phrase kNotMarkedUndone{"undo.not_marked",
                                         "The files are back, but Activity could not record that.",
                                         Fixed("Failed to mark the files that are back as undone")};

// Of one file or folder. What failed is the `cause` of the first.
inline constexpr Phrase kNotPutBack{"undo.not_put_back", "{file} could not be put back: {cause}",
                                    Fixed("Failed to restore {file}: {cause}")};
// The person gets the bare cause, because this sentence may itself become the `cause` in
// kNotPutBack, which names the file already. Only the fixed text names the file and the place
// here.
inline constexpr Phrase kMoveBackFailed{"undo.move_failed", "{cause}",
                                        Fixed("Failed to move {file} -> {place}: {cause}")};
// reason_of_failed_move picks this for file_exists alone. It needs no `cause`, as the place says
// enough.
inline constexpr Phrase kPlaceTaken{"undo.place_taken", "Another file is at {place}",
                                    Fixed("Refusing to move {file} onto an existing file at {place}")};
// Only the person's text tells the cause; the fixed one leaves it out.
inline constexpr Phrase kOldFolderNotMade{"undo.folder_not_made",
                                          "The folder {folder} could not be created: {cause}",
                                          Fixed("Cannot create directory: {folder}")};
// Here `place` is where the match was found, not where the file was to go, as it is in
// kPlaceTaken.
inline constexpr Phrase kOnlyOutside{
    "undo.only_outside", "Not moved: {file} (a matching file is at {place}, outside the sorted folder)"};
// Says outright that the person has moved the folder, where the phrase for files speaks only of a
// match.
inline constexpr Phrase kFolderOutside{
    "undo.folder_outside", "Not moved: {folder} (you have moved it to {place}, outside the sorted folder)"};
// Here `place` is the spot that is taken, and the file keeps the one it has now.
inline constexpr Phrase kStaysBesideOther{"undo.stays_beside_other",
                                          "{file} stays there, because something else is at {place}"};
inline constexpr Phrase kUnclear{"undo.unclear",
                                 "Not moved: {file} (Quorva can’t tell for sure where it belongs)"};
inline constexpr Phrase kFolderNotFound{"undo.folder_gone",
                                        "Folder not found: {folder}"};  // Of a file kFileGone.
// Needs both paths: `file` is where it was expected first, `place` where the trace through later
// sorts ended.
inline constexpr Phrase kTracedButGone{
    "undo.traced_but_gone", "{file} was not found, not even at {place}, where a later sort had put it.",
    Fixed("File not found: {file} (traced to {place}, also missing)")};
// These three say that nothing lies there. This one is told if something does.
inline constexpr Phrase kOtherInPlace{
    "undo.other_in_place", "{file} was not found. What is at {place} now seems to be another one."};

// Why there is nothing to undo.
inline constexpr Phrase kNoSuchSession{"undo.no_such_session", "Activity has no such entry.",
                                       Fixed("Session {session} not found")};
// Unlike kNoSuchSession, the sort is known here, but there are no rows to take back.
inline constexpr Phrase kNoMovesRecorded{
    "undo.no_moves_recorded", "Activity has no record of the files of this sort, so it can’t be undone.",
    Fixed("No file operations were recorded for this sort session. This may be a sort that was applied "
          "before history tracking was enabled.")};
// Here an earlier undo has already taken everything back, so there is nothing left to move.
inline constexpr Phrase kFullyReversed{"undo.fully_reversed", "This sort was already undone.",
                                       Fixed("This sort has already been fully reversed. All files were "
                                             "moved back to their original locations by a previous undo.")};

// Of one file that a person moves back.
inline constexpr Phrase kNotAtCurrentPath{"revert.file_gone", "The file is no longer there.",
                                          Fixed("File does not exist at the current path")};
// `before` and `now` are sizes in bytes, such as 120 then and 95 now.
inline constexpr Phrase kHasOtherSize{
    "revert.other_size",
    "This is not the file Quorva last put here: it was {before} bytes then and is {now} bytes now, so it may "
    "have been edited or replaced. Quorva will not move it. Move it by hand if it is the file you want."};
// Takes no facts, as a change of contents has no figure that would help a person.
inline constexpr Phrase kHasOtherContents{
    "revert.other_contents",
    "This is not the file Quorva last put here: its contents have changed since, so it may have been edited "
    "or replaced. Quorva will not move it. Move it by hand if it is the file you want."};
// A notice ahead of the move rather than a failure, though it is listed in kHistoryFailures as
// well.
inline constexpr Phrase kMakesFolder{"revert.makes_folder", "The folder {folder} will be created.",
                                     Fixed("Directory {folder} will be created")};
// Unlike kOldFolderNotMade, this tells the cause in both texts.
inline constexpr Phrase kFolderNotMadeAgain{"revert.folder_not_made",
                                            "The folder {folder} could not be created: {cause}",
                                            Fixed("Failed to create directory {folder}: {cause}")};

// Holds each phrase defined above, 22 in all. Nothing derives it from them, so a new phrase must
// be added by hand.
inline constexpr Phrase kHistoryFailures[] = {
    kStaysBesideOther, kUnclear,           kHistoryUnreadable, kUndoNotRecorded,  kNotMarkedUndone,
    kNotPutBack,       kMoveBackFailed,    kPlaceTaken,        kOldFolderNotMade, kOnlyOutside,
    kFolderOutside,    kTracedButGone,     kOtherInPlace,      kFolderNotFound,   kNoSuchSession,
    kNoMovesRecorded,  kFullyReversed,     kNotAtCurrentPath,  kHasOtherSize,     kHasOtherContents,
    kMakesFolder,      kFolderNotMadeAgain};

// Of a move back that the system refused.
Sentence reason_of_failed_move(const LedgerMove& move, const LedgerMoveResult& result);

// `details` tells logs and other programs what it was needed for.
template <class Ask>
auto read_history(std::string_view details, Ask ask) {
  // Hands over only `details`, so the `{cause}` in the phrase has to come from or_throw. The plain
  // `auto` returns the answer by value, even if `ask` gives a reference.
  return or_throw(kHistoryUnreadable, {{"details", details}}, std::move(ask));
}

}  // namespace quorva
