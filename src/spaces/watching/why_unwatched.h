// Why a Space that should be watched is not, or only in part.
#pragma once

#include "base/phrase.h"

namespace quorva::spaces {

// The first text has no placeholder, but the Fixed one needs {folder}, so the folder has to be
// given even though the first doesn't show it.
inline constexpr Phrase kFolderAway{
    "unwatched.folder_away", "The folder was moved or deleted, or its drive is not connected.",
    Fixed("Failed to watch {folder}: it was moved or deleted, or its drive is not connected")};
inline constexpr Phrase kDriveSilent{"unwatched.drive_silent", "Its drive does not answer.",
                                     Fixed("Failed to watch {folder}: its drive does not answer")};
// On Linux, inotify watches single directories and not whole trees, so a Space with 300 subfolders
// takes about 301 watches from a limit that all programs of the user share. {reason} stands in the
// Fixed text alone.
inline constexpr Phrase kTooManyFolders{
    "unwatched.too_many_folders",
    "This computer allows no more watched folders (raise fs.inotify.max_user_watches).",
    Fixed("Failed to watch {folder}: {reason}")};
inline constexpr Phrase kNoFullPath{"unwatched.no_full_path",
                                    "Quorva can’t watch {folder}, because that is not a full path.",
                                    Fixed("Failed to watch {folder}: it is not a full path")};
inline constexpr Phrase kFolderUnreadable{"unwatched.unreadable", "Quorva can’t read this folder: {cause}",
                                          Fixed("Failed to watch {folder}: {cause}")};
// {reason} follows "it is" in both texts, so it must be words that complete that sentence, such as
// "a system folder", and not a sentence of its own.
inline constexpr Phrase kWatchRefused{"unwatched.refused",
                                      "Quorva does not watch this folder: it is {reason}.",
                                      Fixed("Refusing to watch a protected folder — it is {reason}.")};
// Names no folder, since what failed is the watcher itself.
inline constexpr Phrase kNoWatcher{"unwatched.no_watcher",
                                   "Quorva can’t watch folders at the moment: {cause}",
                                   Fixed("Failed to create watcher: {cause}")};

// The list is kept by hand: a new phrase above must be added here too, or whoever walks the list
// misses it.
inline constexpr Phrase kWhyUnwatched[] = {kFolderAway,       kDriveSilent,  kTooManyFolders, kNoFullPath,
                                           kFolderUnreadable, kWatchRefused, kNoWatcher};

}  // namespace quorva::spaces
