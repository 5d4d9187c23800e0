// Why there is no update, or it can't be installed. `details` is for logs.
#pragma once

#include "base/phrase.h"

namespace quorva::update {

inline constexpr Phrase kNoUpdate{"update.none", "No update available"};
inline constexpr Phrase kInstallsAlready{"update.installs_already", "An update is being installed already."};
inline constexpr Phrase kNoReleases{"update.no_releases",
                                    "The service that this copy asks offers no releases."};
// Whoever throws this has to fill in {status}, as for kNotDownloaded.
inline constexpr Phrase kNoAnswer{"update.no_answer", "No release was found: {status}"};
inline constexpr Phrase kNotDownloaded{"update.not_downloaded",
                                       "The update could not be downloaded: {status}"};
// The sentence itself leaves {details} out, and just the Fixed text holds it. So the cause has to
// be passed along, though the person reads only the general words.
inline constexpr Phrase kUnusable{"update.unusable", "The update is damaged, or not made for this copy.",
                                  Fixed("{details}")};
inline constexpr Phrase kOtherFilesInFolder{
    "update.other_files",
    "Quorva's folder holds files that are not its own, and an update would delete them."};
inline constexpr Phrase kFolderStays{"update.folder_stays", "Quorva can't replace its own folder."};

// Kept by hand: a phrase that is added above has to be added here too, or whoever goes through
// this list misses it.
inline constexpr Phrase kPhrases[] = {kNoUpdate,      kInstallsAlready, kNoReleases,         kNoAnswer,
                                      kNotDownloaded, kUnusable,        kOtherFilesInFolder, kFolderStays};

}  // namespace quorva::update
