// What people read when the database fails. Logs have the engine's own words.
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kDatabaseHeld{
    "database.held",
    "Quorva’s database is busy, perhaps with another Quorva that still runs. Try again in a moment."};
// The key is derived from the machine's identity, so a file from elsewhere can't be decrypted
// here, which looks much like damage to the engine.
inline constexpr Phrase kDatabaseDamaged{
    "database.damaged",
    "Quorva’s database is damaged, or was encrypted on another computer. "
    "Quit Quorva and start it again to see what can be done."};
inline constexpr Phrase kDatabaseClosed{
    "database.closed",
    "Quorva may not read or write its database. Check the rights of that file and its folder."};
inline constexpr Phrase kDatabaseFailed{"database.failed", "Quorva’s database failed: {words}"};

// Thrown when the exclusive lock is refused as busy, before anything is exported.
inline constexpr Phrase kDatabaseInUse{"database.in_use",
                                       "Another program has the database open. Close it and try again."};
inline constexpr Phrase kNotEncrypted{"database.not_encrypted", "Encryption export failed: {cause}"};
// The copy was complete by then, but the rename failed, so the plain file is still at its path.
inline constexpr Phrase kNotReplaced{"database.not_replaced",
                                     "Failed to replace DB with encrypted copy: {cause}"};

// Holds each phrase above; a new one isn't included by itself.
inline constexpr Phrase kDatabasePhrases[] = {
    kDatabaseHeld,  kDatabaseDamaged, kDatabaseClosed, kDatabaseFailed,
    kDatabaseInUse, kNotEncrypted,    kNotReplaced,
};

}  // namespace quorva
