// Errors whose text a person may read.
#pragma once

#include <stdexcept>
#include <string>

namespace quorva {

// What a command throws to refuse or to report a failure: the text reaches the page as it stands.
// Anything else that is thrown out of a command or a thread is a fault of the program (see base/panic.h).
class Error : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

}  // namespace quorva
