// What a backup, or a restore from one, tells people when it fails. `details` says what a log wants to know.
#pragma once

#include "base/phrase.h"

namespace quorva {

// --- Of the backup as a whole ---

inline constexpr Phrase kBackupNotStored{"backup.not_stored", "The backup could not be written: {cause}",
                                         Fixed("{details}: {cause}")};
inline constexpr Phrase kBackupCannotGrow{
    "backup.cannot_grow", "The earlier backup of this sort is damaged, so nothing can be added to it.",
    Fixed("{details}")};
// The person reads of the first failing file and its cause; {errors} stands only in the second
// text.
inline constexpr Phrase kFilesNotCopied{
    "backup.files_not_copied",
    "{copies} of {total} files could not be copied, the first of them {file}: {cause}",
    Fixed("{copies} of {total} files could not be copied ({errors})")};
inline constexpr Phrase kEarlierMovesUnknown{
    "backup.earlier_moves_unknown", "Activity could not be read.",
    Fixed("Could not read earlier moves for this backup: {details}")};
inline constexpr Phrase kArchiveTooLarge{"backup.archive_too_large", "The archive is too large"};

// Thrown by restore_from_backup when neither a folder with a manifest nor a zip has the session's
// name.
inline constexpr Phrase kBackupGone{"backup.gone", "This backup is no longer there.",
                                    Fixed("Backup not found for session {session}")};
// For a backup that can't be opened or read at all. One that opens but makes no sense gets
// kBackupDamaged.
inline constexpr Phrase kBackupUnreadable{"backup.unreadable", "The backup could not be read: {cause}",
                                          Fixed("{details}: {cause}")};
// The person sees one sentence for a missing manifest, one that can't be parsed and a broken zip
// alike; only {details} tells them apart.
inline constexpr Phrase kBackupDamaged{"backup.damaged", "The backup is damaged.", Fixed("{details}")};
// Ends the restore before any file is written. {reason} is what classify_protected_folder answers.
inline constexpr Phrase kRestoreRefused{"backup.restore_refused",
                                        "Quorva doesn’t restore files into {folder}: it is {reason}.",
                                        Fixed("Refusing to restore into {folder}: {reason}")};

// --- Of one file that was not restored ---

inline constexpr Phrase kUnsafeEntry{"backup.unsafe_entry",
                                     "{file} was left out, because its place is outside the folder.",
                                     Fixed("{details}: {file}")};
inline constexpr Phrase kFolderNotMade{"backup.folder_not_made",
                                       "The folder {folder} could not be created: {cause}",
                                       Fixed("Failed to create dir {folder}: {cause}")};
inline constexpr Phrase kFileNotWritten{"backup.file_not_written", "{file} could not be written: {cause}",
                                        Fixed("Failed to write {file}: {cause}")};
// Begins in lower case and names no file, because put_back fills it in as the {cause} of
// kFileNotWritten.
inline constexpr Phrase kFolderInPlace{"backup.folder_in_place",
                                       "a folder occupies the file's original location"};
// This one and kCopyDamaged reach the report as they are, without kFileNotWritten around them, so
// each must name the file itself.
inline constexpr Phrase kCopyUnreadable{"backup.copy_unreadable",
                                        "{file} could not be read from the backup: {cause}",
                                        Fixed("Failed to read {file} from backup: {cause}")};
// {place} is "backup" for a backup folder and "zip" for an archive.
inline constexpr Phrase kCopyDamaged{"backup.copy_damaged", "The copy of {file} in the backup is damaged.",
                                     Fixed("Failed to read {file} from {place}: {details}")};

// Holds each phrase above. A new one has to be added by hand, as the compiler doesn't notice one
// that is left out.
inline constexpr Phrase kBackupPhrases[] = {
    kBackupNotStored, kBackupCannotGrow, kFilesNotCopied, kEarlierMovesUnknown, kArchiveTooLarge,
    kBackupGone,      kBackupUnreadable, kBackupDamaged,  kRestoreRefused,      kUnsafeEntry,
    kFolderNotMade,   kFileNotWritten,   kFolderInPlace,  kCopyUnreadable,      kCopyDamaged};

}  // namespace quorva
