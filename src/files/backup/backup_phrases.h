// What a backup, or a restore from one, tells people when it fails. `details` says what a log wants to know;
// pages leave it out, with the words of ui/text/ownWords.ts.
#pragma once

#include "base/phrase.h"

namespace quorva {

// --- Of the backup as a whole ---

inline constexpr Phrase kBackupNotStored{"backup.not_stored", "{details}: {cause}"};
inline constexpr Phrase kBackupCannotGrow{"backup.cannot_grow", "{details}"};
inline constexpr Phrase kFilesNotCopied{"backup.files_not_copied",
                                        "{copies} of {total} files could not be copied ({errors})"};
inline constexpr Phrase kEarlierMovesUnknown{"backup.earlier_moves_unknown",
                                             "Could not read earlier moves for this backup: {details}"};
inline constexpr Phrase kArchiveTooLarge{"backup.archive_too_large", "The archive is too large"};

inline constexpr Phrase kBackupGone{"backup.gone", "Backup not found for session {session}"};
inline constexpr Phrase kBackupUnreadable{"backup.unreadable", "{details}: {cause}"};
inline constexpr Phrase kBackupDamaged{"backup.damaged", "{details}"};
inline constexpr Phrase kRestoreRefused{"backup.restore_refused",
                                        "Refusing to restore into {folder}: {reason}"};

// --- Of one file that was not restored ---

inline constexpr Phrase kUnsafeEntry{"backup.unsafe_entry", "{details}: {file}"};
inline constexpr Phrase kFolderNotMade{"backup.folder_not_made", "Failed to create dir {folder}: {cause}"};
inline constexpr Phrase kFileNotWritten{"backup.file_not_written", "Failed to write {file}: {cause}"};
inline constexpr Phrase kFolderInPlace{"backup.folder_in_place",
                                       "a folder occupies the file's original location"};
inline constexpr Phrase kCopyUnreadable{"backup.copy_unreadable",
                                        "Failed to read {file} from backup: {cause}"};
inline constexpr Phrase kCopyDamaged{"backup.copy_damaged", "Failed to read {file} from {place}: {details}"};

inline constexpr Phrase kBackupPhrases[] = {
    kBackupNotStored, kBackupCannotGrow, kFilesNotCopied, kEarlierMovesUnknown, kArchiveTooLarge,
    kBackupGone,      kBackupUnreadable, kBackupDamaged,  kRestoreRefused,      kUnsafeEntry,
    kFolderNotMade,   kFileNotWritten,   kFolderInPlace,  kCopyUnreadable,      kCopyDamaged};

}  // namespace quorva
