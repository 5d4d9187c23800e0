// What the system says about a call that failed, as an error that people can read.
#pragma once

#include <cerrno>
#include <system_error>
#include <vector>

#include "base/error.h"

namespace quorva {

inline constexpr Phrase kSystemFailure{"system.failed", "{words}"};  // In the system's own words.
inline constexpr Phrase kDiskFull{"system.disk_full", "The disk is full"};
inline constexpr Phrase kNoPermission{"system.no_permission", "Quorva has no permission for that"};
inline constexpr Phrase kNotFound{"system.not_found", "There is no such file or folder"};
inline constexpr Phrase kNotAFolder{"system.not_a_folder", "That is not a folder"};
inline constexpr Phrase kReadOnlyDisk{"system.read_only", "Nothing can be written to this disk"};
inline constexpr Phrase kDiskFailure{"system.disk_failure",
                                     "The disk could not be read or written. Check that it is connected."};
inline constexpr Phrase kNameTooLong{"system.name_too_long", "The name is too long"};
inline constexpr Phrase kNoRegularFile{"system.no_regular_file", "Not a regular file"};
inline constexpr Phrase kNoHomeFolder{"system.no_home_folder", "Could not determine home directory"};
inline constexpr Phrase kProgramFailed{"system.program_failed", "{program} failed"};

Sentence sentence_of(std::error_code error);  // Its text is the system's own, as in logs of other programs.
std::vector<Phrase> system_phrases();         // All of them, for the command table.

inline Error system_error(int code = errno) {
  return Error(sentence_of({code, std::generic_category()}));
}

// The same as a value, for callers that go on: compare it with std::errc, read it with message(), say it with
// sentence_of().
inline std::error_code last_error() {
  return {errno, std::generic_category()};
}

}  // namespace quorva
