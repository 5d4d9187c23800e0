// What the system says about a call that failed, as an error that people can read.
#pragma once

#include <cerrno>
#include <system_error>

#include "base/error.h"

namespace quorva {

inline Error system_error(int code = errno) {
  return Error(std::generic_category().message(code));
}

}  // namespace quorva
