#include "app/launch.h"

#include <algorithm>
#include <system_error>

namespace quorva {

Launch Launch::from(int argc, char** argv) {
  std::error_code gone;  // The folder may have been deleted.
  return {{argv + std::min(argc, 1), argv + argc}, std::filesystem::current_path(gone)};
}

bool Launch::at_login() const {
  return std::ranges::find(arguments, "--hidden") != arguments.end();
}

}  // namespace quorva
