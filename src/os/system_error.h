// What the system says about a call that failed, as an error that people can read.
#pragma once

#include <cerrno>
#include <system_error>
#include <vector>

#include "base/error.h"

namespace quorva {

inline constexpr Phrase kSystemFailure{"system.failed", "{words}"};  // In the system's own words.
inline constexpr Phrase kDiskFull{"system.disk_full", "No space left on device"};
inline constexpr Phrase kNoPermission{"system.no_permission", "Permission denied"};
inline constexpr Phrase kNotFound{"system.not_found", "No such file or directory"};
inline constexpr Phrase kNotAFolder{"system.not_a_folder", "Not a directory"};
inline constexpr Phrase kReadOnlyDisk{"system.read_only", "Read-only file system"};
inline constexpr Phrase kDiskFailure{"system.disk_failure", "Input/output error"};
inline constexpr Phrase kNameTooLong{"system.name_too_long", "File name too long"};
inline constexpr Phrase kNoRegularFile{"system.no_regular_file", "Not a regular file"};
inline constexpr Phrase kNoHomeFolder{"system.no_home_folder", "Could not determine home directory"};
inline constexpr Phrase kProgramFailed{"system.program_failed", "{program} failed"};

Sentence sentence_of(std::error_code error);
std::vector<Phrase> system_phrases();  // All of them, for the command table.

inline Error system_error(int code = errno) {
  return Error(sentence_of({code, std::generic_category()}));
}

// The same as a value, for callers that go on: compare it with std::errc, read it with message(), say it with
// sentence_of().
inline std::error_code last_error() {
  return {errno, std::generic_category()};
}

}  // namespace quorva
