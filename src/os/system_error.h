// What the system says about a call that failed, as an error that people can read.
#pragma once

#include <cerrno>
#include <system_error>

#include "base/error.h"

namespace quorva {

inline Error system_error(int code = errno) {
  return Error(std::generic_category().message(code));
}

// The same as a value, for callers that go on: compare it with std::errc, read it with message().
inline std::error_code last_error() {
  return {errno, std::generic_category()};
}

}  // namespace quorva
