/*
 * Translates errno values into sentences for people. sentence_of() looks the number up in a table
 * and passes the phrase on together with the system's own words; a number without an entry yields
 * those words alone. system_error() in the header builds its Error this way from the current
 * errno, so no other call may come between the failure and it.
 */
#include "os/system_error.h"

#include <algorithm>
#include <utility>

#include "base/meaning.h"

namespace quorva {

namespace {

// A phrase added here also has to go into system_phrases(), which is written by hand.
constexpr Phrase kInUse{"system.in_use", "Another program uses it"};
constexpr Phrase kNameTaken{"system.name_taken", "That name is taken"};
constexpr Phrase kFolderNotEmpty{"system.folder_not_empty", "The folder is not empty"};
constexpr Phrase kTooLarge{"system.too_large", "The file is too large"};
constexpr Phrase kTooManyOpen{"system.too_many_open", "Too many files are open. Try again in a moment."};

// By errno. Those of drives that are gone, or behind a network, say the same as a disk that fails.
constexpr std::pair<int, Phrase> kKnown[] = {
    {ENOSPC, kDiskFull},
    {EDQUOT, kDiskFull},
    {EACCES, kNoPermission},
    {EPERM, kNoPermission},
    {ENOENT, kNotFound},
    {ENOTDIR, kNotAFolder},
    {EROFS, kReadOnlyDisk},
    {EIO, kDiskFailure},
    {ESTALE, kDiskFailure},
    {ENODEV, kDiskFailure},
    {ENXIO, kDiskFailure},
    {ENOTCONN, kDiskFailure},
    {EHOSTDOWN, kDiskFailure},
    {ETIMEDOUT, kDiskFailure},
    {ENAMETOOLONG, kNameTooLong},
    {EBUSY, kInUse},
    {ETXTBSY, kInUse},
    {EEXIST, kNameTaken},
    {ENOTEMPTY, kFolderNotEmpty},
    {EFBIG, kTooLarge},
    {EMFILE, kTooManyOpen},
    {ENFILE, kTooManyOpen},
};

bool is_errno(std::error_code error) {
  // Both categories use errno numbers on Linux. In others, the same number means something else.
  return error.category() == std::system_category() || error.category() == std::generic_category();
}

}  // namespace

Sentence sentence_of(std::error_code error) {
  const auto known = std::ranges::find(kKnown, error.value(), &std::pair<int, Phrase>::first);
  // ENOSPC and EDQUOT both give kDiskFull, while ELOOP is not in the table and falls through to
  // kSystemFailure.
  if (is_errno(error) && known != std::end(kKnown)) return meaning(known->second, error.message());
  return {kSystemFailure, {{"words", error.message()}}};
}

std::vector<Phrase> system_phrases() {
  return {kSystemFailure, kNoRegularFile,  kNoHomeFolder, kProgramFailed, kDiskFull,    kNoPermission,
          kNotFound,      kNotAFolder,     kReadOnlyDisk, kDiskFailure,   kNameTooLong, kInUse,
          kNameTaken,     kFolderNotEmpty, kTooLarge,     kTooManyOpen};
}

}  // namespace quorva
